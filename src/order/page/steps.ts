import type { Order } from '../record'
import type { Side } from '../state'

export const number_name_buyer = ['确认下单', '等待发货', '等待收货', '交易结束']
export const number_name_seller = ['等待发货', '等待收货', '交易结束']
/** Of a return. */
export const return_goods_number = ['待同意', '待退货', '待收货', '退货结束']
export const return_goods_number_buyer = ['待卖家同意', '待退货', '待收货', '退货结束']

/** The steps of a trade as one side sees them. One that began with a bargain has the same on both. */
export function stepNames(side: Side, { bargain }: Pick<Order, 'bargain'>): string[] {
  if (bargain) return ['待同意议价', ...number_name_buyer]
  return side === 'buyer' ? number_name_buyer : number_name_seller
}
