import type { Rule } from '../../common/form'
import { visitStorage } from '../../common/screen_storage'
import type { Listing, PriceTier } from '../../trade/listing/listing'

/** Validation rule for a stock: a positive whole number of up to eight digits. */
export const STOCK_RULE: Rule = {
  hint: '请输入库存',
  missing: '请输入8位以内的正整数',
  fits: /^[1-9]\d{0,7}$/,
  wrong: '请输入8位以内的正整数',
}

/** The listing that a store chose for one part number of an enquiry, and the quotation that the server created then. */
export interface StockBinding {
  id_goods: number
  /** Id of the quotation. */
  id: number
  goods_data: Listing & { priceList?: PriceTier[] }
}

/**
 * Passes the listing that the user chose on the stock screen back to the quotation form. `index`: position, in the
 * enquiry, of the part number for which he chose the listing. `applied`: true once the form has copied the listing.
 */
export const boundStock = { ...visitStorage<StockBinding & { index: string }>('havestock_linshi_data'), applied: false }
