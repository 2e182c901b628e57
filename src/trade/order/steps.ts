import type { Order } from './record'
import type { Side } from './state'

export const number_name_buyer = ['确认下单', '等待发货', '等待收货', '交易结束']
export const number_name_seller = ['等待发货', '等待收货', '交易结束']
/** Names of the steps of a return, for the seller and (`…_buyer`) for the buyer. */
export const return_goods_number = ['待同意', '待退货', '待收货', '退货结束']
export const return_goods_number_buyer = ['待卖家同意', '待退货', '待收货', '退货结束']

/** Returns the step names of a trade for one side. After a counter-offer (`bargain`), both sides see the same names. */
export function stepNames(side: Side, { bargain }: Pick<Order, 'bargain'>): string[] {
  if (bargain) return ['待同意议价', ...number_name_buyer]
  return side === 'buyer' ? number_name_buyer : number_name_seller
}

/** Texts that explain the steps of a price negotiation to the user. "|" marks where a line may break. */
export const BARGAIN_STEPS = [
  { name: '创建议价订单', text: '修改议价信息，|注意型号、品牌、封装、|批号不可修改' },
  { name: '等待卖家确认', text: '买家发出议价单可在 |我的订单议价订单中|查看订单状态' },
  { name: '确认议价单信息', text: '卖方同意买方议价,买方需确认订单信息,无误后再确认付款' },
  { name: '线上交易', text: '担保交易，安全有保障' },
]
