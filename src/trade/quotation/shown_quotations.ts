import { reactive } from 'vue'
import { useRetry } from '../../shell/retry'
import { listOf } from '../../shell/server'
import { askListing } from '../listing/api'
import type { Listing } from '../listing/listing'
import { askCompanyName } from '../store/api'
import type { Quotation } from './record'

/** A quotation with what it doesn't carry itself. Both stay open until they are known. */
export interface ShownQuotation extends Quotation {
  company_name?: string
  /** The listing that it is bound to: its stock is what can be ordered. */
  listing?: Listing
}

/** Quotations as they are shown. What they lack is looked up. */
export function useShownQuotations() {
  const ask = useRetry('aloud')

  /** Asks for what is still missing: once more when somebody looks closer. */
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

/** Whether a bargained price includes tax; nothing as long as that is not known. */
export const taxText = (has_tax: number | undefined): string =>
  has_tax === undefined ? '' : has_tax ? '开税票,交易价为含13%的增值税' : '不需要税票'

/** Which orders pay for their freight. In yuan, as it comes. */
export const shippingText = ({ limit_freepost }: Pick<Quotation, 'limit_freepost'>, sign = ''): string =>
  Number(limit_freepost) ? `总额低于${sign}${limit_freepost}不包邮` : '包邮'
