import { orderable, piecesOf } from '../../src/enquiry/ladder'
import { enquiries } from './enquiries'
import { market } from './market'
import type { World } from './world'

export interface CartLine {
  /** The quotation. */
  id: number
  id_goods: number
  id_company_saller: number
  quantity: number
}

/** What each buyer has put aside, by `holderOf` him, the newest first. */
export const carts = () => new Map<number, CartLine[]>()

/** Puts a quotation into a cart, or changes its quantity there. A text says why not. */
export function putIntoCart(world: World, buyer: number, id: number, quantity: number): string {
  const quotation = world.part(enquiries).quotations.find((one) => one.id === id)
  if (!quotation) return '报价单不存在'
  if (quotation.flag_recall || quotation.ltm_expired <= world.now()) return '该报价已失效'
  if (!(quantity > 0) || !orderable(quotation, quantity)) return '购买量需在梯度数量区间内'
  const listing = world.part(market).goods.find((one) => one.id === quotation.id_goods)
  const stock = listing ? listing.stock - listing.stock_withhold : 0
  if (quantity * piecesOf(quotation.qty_unit) > stock) return `库存不足，当前库存为${stock}`

  const { id_goods, id_company: id_company_saller } = quotation
  const others = (world.part(carts).get(buyer) ?? []).filter((line) => line.id !== id)
  world.part(carts).set(buyer, [{ id, id_goods, id_company_saller, quantity }, ...others])
  return ''
}
