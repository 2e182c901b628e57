import { reactive } from 'vue'
import { useRetry } from '../../shell/retry'
import { listOf } from '../../shell/server'
import { askListing } from '../listing/api'
import type { Listing } from '../listing/listing'
import { askCompanyName } from '../store/api'
import type { Quotation } from './record'

/** A quotation with its seller's name and its listing, which are loaded separately. Both are undefined until loaded. */
export interface ShownQuotation extends Quotation {
  company_name?: string
  /** The listing that the quotation offers; its stock limits what can be ordered. */
  listing?: Listing
}

/** Prepares quotations for display: `show` makes a quotation reactive and loads its seller's name and its listing. */
export function useShownQuotations() {
  const ask = useRetry('aloud')

  /**
   * Loads the seller's name and the listing, if they are missing. Screens call this again when the user opens a
   * quotation, in case the first attempt failed.
   */
  function loadMissing(quotation: ShownQuotation): void {
    const { company_name, listing, id_company, id_goods } = quotation
    if (!company_name)
      void ask(() => askCompanyName(id_company)).then(
        (response) => (quotation.company_name ??= response?.data?.company_name),
      )
    if (!listing) void ask(() => askListing(id_goods)).then((response) => (quotation.listing ??= response?.data))
  }

  function show(given: Quotation): ShownQuotation {
    const quotation = reactive<ShownQuotation>({ ...given, list: listOf(given.list) })
    loadMissing(quotation)
    return quotation
  }
  return { show, loadMissing }
}

/** Returns the text that says whether a negotiated price includes tax. Empty until `has_tax` is loaded. */
export const taxText = (has_tax: number | undefined): string =>
  has_tax === undefined ? '' : has_tax ? '开税票,交易价为含13%的增值税' : '不需要税票'

/** Returns the text on shipping costs: always free, or free from a total of `limit_freepost` yuan. */
export const shippingText = ({ limit_freepost }: Pick<Quotation, 'limit_freepost'>, sign = ''): string =>
  Number(limit_freepost) ? `总额低于${sign}${limit_freepost}不包邮` : '包邮'
