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

/** A line of the cart, as the server stores it. */
export interface CartRecord {
  /** Id of the quotation. */
  id: number
  id_goods: number
  id_company_saller: number
  quantity: number
}

export interface Seller {
  company_name: string
  /** 1: enterprise, 2: individual business. */
  org_type: number
  /** Level of the seller's store. The highest level, gold, is 40. */
  level: number
  /** Address of the store's logo; undefined while it loads, or if the store has none. */
  logo?: string
}

/** A line of the cart with its quotation and stock. */
export interface CartItem extends Quotation {
  id_company_saller: number
  /** The quantity that is stored on the server. */
  quantity: number
  /** Stock of the listing, in pieces. `stock_withhold` of them are reserved for open orders. */
  stock: number
  stock_withhold: number
  /** Whether the quotation is still valid. */
  usable: boolean
}

type Lookup<T> = Promise<ApiResponse<T | null> | undefined>

/** Returns the data of two requests; `null` if one was refused or found nothing, undefined if a response was lost. */
async function both<A, B>(one: Lookup<A>, other: Lookup<B>): Promise<[A, B] | null | undefined> {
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

/**
 * Returns a function that loads the seller of a cart line. A seller with several lines is loaded only once; if that
 * fails, his next line tries again.
 */
export function useSellers(lookUp: Retry) {
  const sellers = new Map<number, ReturnType<typeof readSeller>>()
  return (id: number): ReturnType<typeof readSeller> => {
    const before = sellers.get(id) ?? Promise.resolve(undefined)
    const loading = before.then((seller) => seller ?? readSeller(id, lookUp))
    sellers.set(id, loading)
    return loading
  }
}

/**
 * Loads the quotation and the listing of a cart line. Returns `null` if one of them doesn't exist any more, and
 * undefined if a response was lost. `onListing` is called with the response about the listing, so that the caller can
 * show why the server refused it.
 */
export async function readItem(
  line: CartRecord,
  lookUp: Retry,
  onListing: (response: ApiResponse) => unknown,
): Promise<CartItem | null | undefined> {
  const listing = lookUp(() => askListing(line.id_goods))
  void listing.then((response) => response && onListing(response))
  const known = await both(
    lookUp(() => askQuotation(line.id)),
    listing,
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

/** Returns the unit price for a quantity, in 1/10,000 yuan; 0 if no price tier includes the quantity. */
export const unitPrice = ({ list }: Pick<Quotation, 'list'>, quantity: number): number =>
  tierFor(list, quantity)?.price ?? 0

/** Returns the total price for a quantity, in fen. */
export const itemTotal = (item: Pick<Quotation, 'list'>, quantity: number): number =>
  lineCost({ price: unitPrice(item, quantity), quantity })

type Checked = Pick<CartItem, 'list' | 'stock' | 'stock_withhold' | 'qty_unit' | 'min_buy' | 'min_unit'>

/**
 * Returns the error text for a quantity, or undefined if the quantity is valid. NaN stands for input that isn't a
 * number, and gets the last error text, because all comparisons with `<` and `>` are false for NaN.
 */
export function numberChange(item: Checked, quantity: number): string | undefined {
  const [least, most] = [Number(item.list[0]?.min_qty), Number(item.list.at(-1)?.max_qty)]
  const left = orderableStock(item, item.qty_unit)
  if (quantity < least) return `您的购买数量不能少于${least}`
  if (quantity > left) return `该商品最大库存数量${left}`
  if (quantity > most) return `您的购买数量不能多于${most}`
  if (quantity < Number(item.min_buy)) return '您的购买数量必须大于等于最小订单数'
  if (quantity % Number(item.min_unit) !== 0) return '您的购买数量必须是最小包装的倍数'
}
