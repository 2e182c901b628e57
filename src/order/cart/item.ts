import { askListing } from '../../trade/listing/api'
import { askStoreOf } from '../../trade/store/api'
import { askQuotation } from '../../trade/order/api'
import { piecesOf, tierFor } from '../../trade/quotation/ladder'
import type { Quotation } from '../../trade/quotation/record'
import { isValid } from '../../trade/quotation/validity'
import type { Screen } from '../../shell/navigation'
import { type Answer, listOf, server } from '../../shell/server'
import { costOf } from '../../trade/order/record'

/** What the server keeps of it. */
export interface CartLine {
  /** The quotation. */
  id: number
  id_goods: number
  id_company_saller: number
  quantity: number
}

/** A quotation that a buyer has put aside, with all that tells whether and how it can be ordered. */
export interface CartItem extends Quotation {
  id_company_saller: number
  company_name: string
  /** 2: an individual business. */
  org_type: number
  /** Of its store; the logo comes later, if there is one. */
  level: number
  logo?: string
  /** As it is saved. */
  quantity: number
  /** Of the listing, in pieces; open orders hold back a part of it. */
  stock: number
  stock_withhold: number
  /** The quotation still stands. */
  usable: boolean
}

const LOST = Symbol('lost')

/** Nothing for a line that the servers refuse to explain; `LOST` when they gave no answer. */
export async function readItem(screen: Screen, line: CartLine): Promise<CartItem | undefined | typeof LOST> {
  const seller = line.id_company_saller
  const [company, quotation, listing, store] = await Promise.all([
    server.get<{ company_name: string; org_type: number }>(`/company/get/info/${seller}`),
    askQuotation(line.id),
    askListing(line.id_goods),
    askStoreOf(seller),
  ])
  if (listing?.res === 'f') screen.banner(listing.msg)
  if (!company || !quotation || !listing || !store) return LOST
  if (!has(company) || !has(quotation) || !has(listing) || !has(store)) return undefined
  const { company_name, org_type } = company.data
  const { stock, stock_withhold } = listing.data
  return {
    ...quotation.data,
    list: listOf(quotation.data.list),
    ...{
      company_name: company_name ?? '',
      org_type: Number(org_type),
      level: store.data.level,
      id_company_saller: seller,
    },
    ...{ stock: Number(stock), stock_withhold: Number(stock_withhold) || 0, quantity: Number(line.quantity) },
    usable: isValid(quotation.data, Date.now()),
  }
}
export const isLost = (read: unknown): read is typeof LOST => read === LOST

const has = <T>(answer: Answer<T | null>): answer is Answer & { data: T } => answer.res === 's' && !!answer.data

/** The price of one at this quantity, in 1/10,000 yuan; 0 where the ladder has no step for it. */
export const unitPrice = ({ list }: Pick<Quotation, 'list'>, quantity: number): number =>
  tierFor(list, quantity)?.price ?? 0

/** In fen. */
export const totalOf = (item: Pick<Quotation, 'list'>, quantity: number): number =>
  costOf({ price: unitPrice(item, quantity), quantity })

type Checked = Pick<CartItem, 'list' | 'stock' | 'stock_withhold' | 'qty_unit' | 'min_buy' | 'min_unit'>

/** What is wrong with a quantity. One that is no number passes all but the last test. */
export function numberChange(item: Checked, quantity: number): string | undefined {
  const [least, most] = [Number(item.list[0]?.min_qty), Number(item.list.at(-1)?.max_qty)]
  const left = Math.floor((item.stock - item.stock_withhold) / piecesOf(item.qty_unit))
  if (quantity < least) return `您的购买数量不能少于${least}`
  if (quantity > left) return `该商品最大库存数量${left}`
  if (quantity > most) return `您的购买数量不能多于${most}`
  if (quantity < Number(item.min_buy)) return '您的购买数量必须大于等于最小订单数'
  if (quantity % Number(item.min_unit) !== 0) return '您的购买数量必须是最小包装的倍数'
}
