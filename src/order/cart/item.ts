import { shallowReactive } from 'vue'
import type { Retry } from '../../shell/retry'
import { type ApiResponse, listOf } from '../../shell/server'
import { askListing } from '../../trade/listing/api'
import { askQuotation } from '../../trade/order/api'
import { lineCost } from '../../trade/order/record'
import { orderableStock, tierFor } from '../../trade/quotation/price_tiers'
import type { Quotation } from '../../trade/quotation/record'
import { isValid } from '../../trade/quotation/validity'
import { askStoreOf, askStorePictures } from '../../trade/store/api'
import { firstPicture } from '../../trade/store/store'
import { askSeller } from '../api'

/** What the server keeps of it. */
export interface CartRecord {
  /** The quotation. */
  id: number
  id_goods: number
  id_company_saller: number
  quantity: number
}

export interface Seller {
  company_name: string
  /** 2: an individual business. */
  org_type: number
  /** Of his store, which may have no logo. */
  level: number
  logo?: string
}

/** A quotation that a buyer has put aside, with all that tells whether and how it can be ordered. */
export interface CartItem extends Quotation {
  id_company_saller: number
  /** As it is saved. */
  quantity: number
  /** Of the listing, in pieces; open orders hold back a part of it. */
  stock: number
  stock_withhold: number
  /** The quotation still stands. */
  usable: boolean
}

type Look<T> = Promise<ApiResponse<T | null> | undefined>

/** What two look-ups have found; `null` when there is no such thing, nothing as long as one of them has no answer. */
async function both<A, B>(one: Look<A>, other: Look<B>): Promise<[A, B] | null | undefined> {
  const [a, b] = await Promise.all([one, other])
  if (a?.data && b?.data && a.res === 's' && b.res === 's') return [a.data, b.data]
  return a && b ? null : undefined
}

async function readSeller(id: number, lookUp: Retry): Promise<Seller | null | undefined> {
  const known = await both(
    lookUp(() => askSeller(id)),
    lookUp(() => askStoreOf(id)),
  )
  if (!known) return known
  const [{ company_name, org_type }, { level }] = known
  const seller = shallowReactive<Seller>({ company_name: company_name ?? '', org_type, level })
  void lookUp(() => askStorePictures(id)).then((response) => (seller.logo = firstPicture(response?.data)))
  return seller
}

/** For one load of the cart: a seller who has been found serves all his lines, and one who hasn't is looked for again. */
export function useSellers(lookUp: Retry) {
  const asked = new Map<number, ReturnType<typeof readSeller>>()
  return (id: number): ReturnType<typeof readSeller> => {
    const before = asked.get(id) ?? Promise.resolve(undefined)
    const mine = before.then((seller) => seller ?? readSeller(id, lookUp))
    asked.set(id, mine)
    return mine
  }
}

/** What is sold there. `judge` says why a listing can't be seen any more. */
export async function readItem(
  line: CartRecord,
  lookUp: Retry,
  judge: (listed: ApiResponse) => unknown,
): Promise<CartItem | null | undefined> {
  const listed = lookUp(() => askListing(line.id_goods))
  void listed.then((response) => response && judge(response))
  const known = await both(
    lookUp(() => askQuotation(line.id)),
    listed,
  )
  if (!known) return known
  const [quotation, { stock, stock_withhold }] = known
  return {
    ...quotation,
    id_company_saller: line.id_company_saller,
    list: listOf(quotation.list),
    stock: Number(stock),
    stock_withhold: Number(stock_withhold) || 0,
    quantity: Number(line.quantity),
    usable: isValid(quotation, Date.now()),
  }
}

/** The price of one at this quantity, in 1/10,000 yuan; 0 where the ladder has no step for it. */
export const unitPrice = ({ list }: Pick<Quotation, 'list'>, quantity: number): number =>
  tierFor(list, quantity)?.price ?? 0

/** In fen. */
export const itemTotal = (item: Pick<Quotation, 'list'>, quantity: number): number =>
  lineCost({ price: unitPrice(item, quantity), quantity })

type Checked = Pick<CartItem, 'list' | 'stock' | 'stock_withhold' | 'qty_unit' | 'min_buy' | 'min_unit'>

/** What is wrong with a quantity. One that is no number passes all but the last test. */
export function numberChange(item: Checked, quantity: number): string | undefined {
  const [least, most] = [Number(item.list[0]?.min_qty), Number(item.list.at(-1)?.max_qty)]
  const left = orderableStock(item, item.qty_unit)
  if (quantity < least) return `您的购买数量不能少于${least}`
  if (quantity > left) return `该商品最大库存数量${left}`
  if (quantity > most) return `您的购买数量不能多于${most}`
  if (quantity < Number(item.min_buy)) return '您的购买数量必须大于等于最小订单数'
  if (quantity % Number(item.min_unit) !== 0) return '您的购买数量必须是最小包装的倍数'
}
