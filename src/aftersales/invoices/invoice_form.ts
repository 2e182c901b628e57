import { reactive, ref } from 'vue'
import { type Rules, useForm } from '../../common/form'
import { useScreen } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import type { InvoiceApplicant } from '../api'

/** The values of the form. The company's address has two fields: the region, and the rest of the address. */
type Fields = Omit<InvoiceApplicant, 'addr_company'> & { id_division: string; address_desc: string }

/**
 * Returns the state and actions of the form for requesting an invoice; `invoice_fields.vue` shows its fields. Each
 * screen passes its own `rules` for the input, and the `request` that sends the form.
 */
export function useInvoiceForm(
  rules: Rules<Fields>,
  request: (applicant: InvoiceApplicant) => Promise<ApiResponse | undefined>,
) {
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
  /** Name of the region whose code is in `tax_form.id_division`. */
  const addr_t = ref('')
  const form = useForm(tax_form, rules, { stopAtFirstError: true, showError: (text) => screen.showBanner(text) })

  function addr_sure(place: { id_division: string; addr_t: string }): void {
    tax_form.id_division = place.id_division
    addr_t.value = place.addr_t
  }

  const updateTaxTicket = form.handleSubmit(async () => {
    const { name_company, bank, bank_no, tel, tax_no, address_desc } = tax_form
    const applicant = { name_company, bank, bank_no, tel, tax_no, addr_company: addr_t.value + address_desc }
    if (!screen.checkSuccess(await request(applicant))) return
    screen.showBanner('申请服务费发票成功', 1)
    await screen.pauseOnSuccess(1_600)
    screen.back()
  })
  return reactive({ tax_form, addr_t, addr_sure, form, updateTaxTicket })
}
export type InvoiceForm = ReturnType<typeof useInvoiceForm>
