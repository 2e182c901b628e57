import type { CartRecord } from '../../src/order/cart/item'
import { piecesPerUnit, wholePackageTier } from '../../src/trade/quotation/price_tiers'
import { addEnquiry, enquiries } from './enquiries'
import { answerEnquiry } from './enquiry_answers'
import { market } from './market'
import { DAY } from './orders'
import { parseTable } from './sellers'
import type { World } from './world'

/**
 * Initial items of the carts. Columns: buyer, seller, part number, pieces, terms of the quotation (index in `QUOTATION_STYLES`),
 * and a mark if the quotation can't be used. Sellers 2136 and 2140 have the same name, to test that the cart keeps them apart.
 */
const INITIAL_CARTS = parseTable(`
2101 | 2102 | STM32F103C8T6      | 3000   | 0 |
2101 | 2102 | LM358DR            | 5000   | 1 |
2101 | 2111 | TPS5430DDAR        | 2500   | 0 | expired
2101 | 2111 | LM358DR            | 8000   | 1 | recalled
2101 | 2136 | NE555DR            | 2000   | 1 |
2101 | 2140 | SS34               | 6000   | 0 |
2101 | 2126 | GRM188R71H104KA93D | 400000 | 4 |
2101 | 2117 | W25Q64JVSSIQ       | 6000   | 0 | unreadable
2112 | 2102 | STM32F103C8T6      | 300    | 0 |
2112 | 2111 | TPS5430DDAR        | 2000   | 1 |
`)

/** All carts, keyed by the id of the buyer's company, or by his user id if he has none. The newest items come first. */
export function carts(world: World) {
  const all = new Map<number, CartRecord[]>()
  for (const [buyer, seller, code = '', pieces, style, mark] of INITIAL_CARTS) {
    const cart = all.get(Number(buyer)) ?? []
    all.set(Number(buyer), [...cart, pastItem(world, Number(seller), code, Number(pieces), Number(style), mark)])
  }
  return all
}

/** Returns a cart item, and creates the enquiry and quotation that it refers to. No list shows this enquiry, as it has no buyer. */
function pastItem(world: World, seller: number, code: string, count: number, style: number, mark?: string): CartRecord {
  const at = world.now() - (mark === 'expired' ? 30 * DAY : 3_600_000)
  const { brand = '', pack = '' } = world.data(market).parts.find((part) => part.code === code) ?? {}
  const line = {
    code,
    brand,
    goods_package: pack,
    batch_no: '2024+',
    count,
    ltm_delivery: at + 10 * DAY,
    flag_replace: 0,
  }
  const written = {
    uid: 0,
    desc_goods: '全新原装正品',
    id_division: '440305',
    has_tax: 1,
    is_showip: 0,
    hour_expired: 72,
  }
  answerEnquiry(world, addEnquiry(world, { ...written, details: [line] }, [], at), seller, style, at)

  const quotation = world.data(enquiries).quotations.find((one) => one.id_company === seller && one.code === code)!
  if (mark === 'recalled') quotation.flag_recall = 1
  const { id, id_goods, qty_unit } = quotation
  return {
    id: mark === 'unreadable' ? world.newId() : id,
    id_goods,
    id_company_saller: seller,
    quantity: count / piecesPerUnit(qty_unit),
  }
}

/** Puts a quotation into a cart, or changes its quantity there. Returns an error text if that fails. */
export function putIntoCart(world: World, buyer: number, id: number, quantity: number): string {
  const quotation = world.data(enquiries).quotations.find((one) => one.id === id)
  if (!quotation) return '报价单不存在'
  if (quotation.flag_recall || quotation.ltm_expired <= world.now()) return '该报价已失效'
  if (!(quantity > 0) || !wholePackageTier(quotation, quantity)) return '购买量需在梯度数量区间内'
  const listing = world.data(market).goods.find((one) => one.id === quotation.id_goods)
  const stock = listing ? listing.stock - listing.stock_withhold : 0
  if (quantity * piecesPerUnit(quotation.qty_unit) > stock) return `库存不足，当前库存为${stock}`

  const { id_goods, id_company: id_company_saller } = quotation
  const item = { id, id_goods, id_company_saller, quantity }
  const cart = world.data(carts).get(buyer) ?? []
  const isInCart = cart.some((one) => one.id === id)
  world.data(carts).set(buyer, isInCart ? cart.map((one) => (one.id === id ? item : one)) : [item, ...cart])
  return ''
}
