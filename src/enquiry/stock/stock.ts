import type { Rule } from '../../common/form'
import { visitStorage } from '../../common/screen_storage'
import type { Listing, PriceTier } from '../../trade/listing/listing'

/** A stock of up to eight digits. */
export const STOCK_RULE: Rule = {
  hint: '请输入库存',
  missing: '请输入8位以内的正整数',
  fits: /^[1-9]\d{0,7}$/,
  wrong: '请输入8位以内的正整数',
}

/** What answers a line of an enquiry: one of the store's listings, and the quotation that was begun with it. */
export interface StockBinding {
  id_goods: number
  /** The quotation's. */
  id: number
  goods_data: Listing & { priceList?: PriceTier[] }
}

/** For the visit of the shelf that was made for the quotation's line `index`; `applied` once that has it. */
export const boundStock = { ...visitStorage<StockBinding & { index: string }>('havestock_linshi_data'), applied: false }
