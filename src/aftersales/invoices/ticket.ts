import { reactive, ref } from 'vue'
import { type Rules, useForm } from '../../common/form'
import { useScreen } from '../../shell/navigation'
import type { Answer } from '../../shell/server'
import type { Applicant } from '../api'

/** What its fields hold: the address is typed in two halves. */
type Fields = Omit<Applicant, 'addr_company'> & { id_division: string; address_desc: string }

/**
 * Asks for an invoice: the fields of `ticket_form.vue` under a screen's own rules, and the request that takes them.
 */
export function useTicket(rules: Rules<Fields>, request: (applicant: Applicant) => Promise<Answer | undefined>) {
  const screen = useScreen()
  const tax_form = reactive<Fields>({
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
    const applicant = { name_company, bank, bank_no, tel, tax_no, addr_company: addr_t.value + address_desc }
    if (!screen.took(await request(applicant))) return
    screen.banner('申请服务费发票成功', 1)
    await screen.done(1_600)
    screen.back()
  })
  return reactive({ tax_form, addr_t, addr_sure, form, updateTaxTicket })
}
export type Ticket = ReturnType<typeof useTicket>
