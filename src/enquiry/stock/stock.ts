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

/** A listing that a store has bound to a part number of an enquiry, and the quotation that the servers created for it. */
export interface StockBinding {
  id_goods: number
  /** Id of the quotation. */
  id: number
  goods_data: Listing & { priceList?: PriceTier[] }
}

/**
 * Passes the bound listing from the stock screen back to the quotation form. `index`: which part number of the enquiry it is
 * for. `applied`: the form has already taken the listing over.
 */
export const boundStock = { ...visitStorage<StockBinding & { index: string }>('havestock_linshi_data'), applied: false }
