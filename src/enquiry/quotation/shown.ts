import { reactive } from 'vue'
import { askListing, type Listing } from '../../mall/offers/listing'
import { askCompanyName } from '../../mall/store'
import type { Screen } from '../../shell/navigation'
import { type Answer, listOf } from '../../shell/server'
import type { Quotation } from '../record'

/** A quotation with what it doesn't carry itself. Both stay open until they are known. */
export interface ShownQuotation extends Quotation {
  company_name?: string
  /** The listing that it is bound to: its stock is what can be ordered. */
  listing?: Listing
}

export function showQuotation(screen: Screen, given: Quotation): ShownQuotation {
  const quotation = reactive<ShownQuotation>({ ...given, list: listOf(given.list) })
  lookUp(screen, quotation)
  return quotation
}

/** Asks for what is still missing: once more when somebody looks closer. */
export function lookUp(screen: Screen, quotation: ShownQuotation): void {
  const { company_name, listing, id_company, id_goods } = quotation
  const take = <T>(asked: Promise<Answer<T> | undefined>, run: (data: T | undefined) => void) =>
    void asked.then((answer) => {
      if (answer?.res === 's') run(answer.data)
      if (answer?.res === 'f') screen.banner(answer.msg)
    })
  if (!company_name) take(askCompanyName(id_company), (data) => (quotation.company_name = data?.company_name))
  if (!listing) take(askListing(id_goods), (data) => (quotation.listing = data))
}

/** Which orders pay for their freight. In yuan, as it comes. */
export const freightText = ({ limit_freepost }: Pick<Quotation, 'limit_freepost'>, sign = ''): string =>
  Number(limit_freepost) ? `总额低于${sign}${limit_freepost}不包邮` : '包邮'
