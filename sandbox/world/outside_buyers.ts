import { isUnpaid } from '../../src/trade/order/state'
import { piecesPerUnit } from '../../src/trade/quotation/price_tiers'
import { addEnquiry, type KeptEnquiry, type KeptQuotation, type NewEnquiry, tellStores } from './enquiries'
import type { Goods } from './market'
import { confirmPayment, createOrder, purchaseOf } from './order_transitions'
import { DAY } from './orders'
import { addPastPayment } from './payments'
import { parseTable } from './sellers'
import type { Person, World } from './world'

/** Simulated buyers. Columns: name, phone, region as text and as code, kind (1 factory, 2 trader, 0 unknown). */
const BUYERS = parseTable(`
沈予安 | 13800005168 | 江苏苏州 | 320505 | 1
罗嘉禾 | 13900006271 | 浙江宁波 | 330212 | 2
唐屿川 | 13700007382 | 广东东莞 | 441900 | 0
白若溪 | 13600008493 | 四川成都 | 510104 | 1
`)
/** User id of the first buyer in `BUYERS`. The following buyers have the next ids. */
const FIRST_ID = 6_201

export const outsideBuyers = (): Map<number, Person> =>
  new Map(
    BUYERS.map(([uname = '', uphone = ''], n) => [
      FIRST_ID + n,
      { user: { id: FIRST_ID + n, uname, uphone }, password: '', roles: [] },
    ]),
  )

/** Returns the fields of an enquiry that describe its buyer. `n` selects one of the `BUYERS`. */
export function buyerFieldsOf(n: number): Pick<NewEnquiry, 'uid' | 'ip' | 'id_division' | 'type_buyer'> {
  const index = n % BUYERS.length
  const [, , ip, id_division = '', type_buyer] = BUYERS[index]!
  return { uid: FIRST_ID + index, ip, id_division, type_buyer: Number(type_buyer) }
}

/** Sends a store an enquiry about one of its listings, as if a simulated buyer had just found the listing. */
export function enquireAbout(world: World, { id, id_company, ...listing }: Goods): void {
  const details = [
    {
      code: listing.code_goods,
      brand: listing.brand_goods,
      goods_package: listing.package_goods,
      batch_no: listing.batch_no,
      flag_replace: 0,
      ltm_delivery: world.now() + 10 * DAY,
      count: Math.max(listing.min_buy, Math.floor((listing.stock - listing.stock_withhold) / 10), 1),
    },
  ]
  const fields = { details, desc_goods: '全新原装正品', has_tax: 0, is_showip: 1, hour_expired: 72 }
  tellStores(world, addEnquiry(world, { ...buyerFieldsOf(id), ...fields }, [id_company]))
}

/** Lets a simulated buyer accept a quotation: he orders after ten seconds, and pays six seconds later. */
export function acceptQuotation(world: World, enquiry: KeptEnquiry, quotation: KeptQuotation): void {
  const buyer = world.data(outsideBuyers).get(enquiry.uid)
  const { list, min_unit, qty_unit } = quotation
  const wanted = Number(enquiry.details.find(({ id }) => id === quotation.id_enquiry_detail)?.count)
  if (!buyer || !wanted) return
  const orderable = Math.min(
    Math.max(wanted / piecesPerUnit(qty_unit), Number(list[0]!.min_qty)),
    Number(list.at(-1)!.max_qty),
  )
  const quantity = Math.ceil(orderable / Number(min_unit)) * Number(min_unit)
  const { uname, uphone = '' } = buyer.user
  const to = { uname, phone: uphone, address: '科技园二路 8 号仓库', id_division: enquiry.id_division }
  world.after(10_000, () => {
    const trade = createOrder(world, { buyer, quotation, quantity, to })
    if (typeof trade === 'string') return // the quotation was withdrawn, or the goods are sold out
    world.after(6_000, () => {
      if (!isUnpaid(trade.order)) return
      addPastPayment(world, purchaseOf(trade), '10', world.now())
      confirmPayment(world, trade)
    })
  })
}

/** Returns the name and phone of a buyer: a test user or a simulated buyer. */
export const contactOf = (world: World, uid: number): Person['user'] | undefined =>
  (world.people.find(({ user }) => user.id === uid) ?? world.data(outsideBuyers).get(uid))?.user
