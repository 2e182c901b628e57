import { reactive, ref } from 'vue'
import { type Rules, useForm } from '../../common/form'
import { useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'

/** What stands on an invoice about the company that gets it. */
interface Company {
  name_company: string
  bank: string
  bank_no: string
  tel: string
  tax_no: string
  id_division: string
  address_desc: string
}

/**
 * Asks for an invoice: the fields of `ticket_form.vue` under a screen's own rules, and what it sends beside them. Where an
 * invoice must not be asked for twice, `arrived` tells whether a request did whose answer got lost.
 */
export function useTicket(rules: Rules<Company>, beside: object, arrived?: () => Promise<boolean>) {
  const screen = useScreen()
  const tax_form = reactive<Company>({
    name_company: '',
    bank: '',
    bank_no: '',
    tel: '',
    tax_no: '',
    id_division: '',
    address_desc: '',
  })
  /** The region in words. */
  const addr_t = ref('')
  const form = useForm(tax_form, rules, { firstOnly: true, tell: (words) => screen.banner(words) })

  function addr_sure(place: { id_division: string; addr_t: string }): void {
    tax_form.id_division = place.id_division
    addr_t.value = place.addr_t
  }

  const updateTaxTicket = form.send(async () => {
    const { name_company, bank, bank_no, tel, tax_no, address_desc } = tax_form
    const addr_company = addr_t.value + address_desc
    const record = { name_company, bank, bank_no, tel, tax_no, addr_company, money: '', ...beside }
    const answer = await server.post('/icorder/tax/create/detail', record)
    if (!screen.took(answer ?? ((await arrived?.()) ? { res: 's' } : undefined))) return
    screen.banner('申请服务费发票成功', 1)
    await screen.wait(1_600)
    screen.back()
  })
  return reactive({ tax_form, addr_t, addr_sure, form, updateTaxTicket })
}
export type Ticket = ReturnType<typeof useTicket>
