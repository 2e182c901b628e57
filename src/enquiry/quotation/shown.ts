import { reactive } from 'vue'
import { askListing, type Listing } from '../../mall/offers/listing'
import { askCompanyName } from '../../mall/stores/store'
import type { Screen } from '../../shell/navigation'
import { listOf } from '../../shell/server'
import type { Quotation } from '../record'

/** A quotation with what it doesn't carry itself. Both stay open until they are known. */
export interface ShownQuotation extends Quotation {
  company_name?: string
  /** The listing that it is bound to: its stock is what can be ordered. */
  listing?: Listing
}

export function showQuotation(screen: Screen, given: Quotation): ShownQuotation {
  const quotation = reactive<ShownQuotation>({ ...given, list: listOf(given.list) })
  void askCompanyName(given.id_company).then((answer) => {
    if (answer?.res === 's') quotation.company_name = answer.data?.company_name
    if (answer?.res === 'f') screen.banner(answer.msg)
  })
  void askListing(given.id_goods).then((answer) => {
    if (answer?.res === 's') quotation.listing = answer.data
    if (answer?.res === 'f') screen.banner(answer.msg)
  })
  return quotation
}

/** Which orders pay for their freight. In yuan, as it comes. */
export const freightText = ({ limit_freepost }: Pick<Quotation, 'limit_freepost'>, sign = ''): string =>
  Number(limit_freepost) ? `总额低于${sign}${limit_freepost}不包邮` : '包邮'
