import type { QuotationTier } from '../../src/trade/quotation/record'
import {
  addDraftListing,
  addEnquiry,
  enquiries,
  type KeptEnquiry,
  type NewEnquiry,
  quote,
  tellBuyer,
  tellStores,
} from './enquiries'
import { market } from './market'
import { holderOf } from './purses'
import type { World } from './world'

/** Sends an enquiry to stores. After some seconds, the sandbox sends quotations on behalf of stores where nobody is active. */
export function sendEnquiry(world: World, written: NewEnquiry, companies: number[]): KeptEnquiry {
  const enquiry = addEnquiry(world, written, companies)
  tellStores(world, enquiry)
  const buyer = holderOf(world.people.find(({ user }) => user.id === enquiry.uid)!)
  const { quotations } = world.data(enquiries)
  for (const [n, asked] of enquiry.asked.entries()) {
    const { id_company } = asked
    const answered = () => quotations.some((one) => one.id_enquiry === enquiry.id && one.id_company === id_company)
    const open = () => enquiry.ltm_expired > world.now() && !asked.ignored && !answered()
    world.actWhenInactive(id_company, buyer, 4_000 + n * 3_000, open, () => {
      answerEnquiry(world, enquiry, id_company, n)
      tellBuyer(world, enquiry)
    })
  }
  return enquiry
}

/**
 * Terms of the quotations that the sandbox sends on behalf of stores, used in turn. `undefined`: no quotation. `percent`: price in
 * % of the usual price. `short`: the store has too few pieces. `thousands`: for large quantities, the unit is 1,000 pieces.
 */
const QUOTATION_STYLES = [
  { percent: 100, days: 3, hours: 72, freepost: 500 },
  { percent: 104, days: 1, hours: 24, freepost: 0 },
  { percent: 96, days: 5, hours: 120, freepost: 1_000, short: true },
  { percent: 91, days: 15, hours: 168, freepost: 500, batch: '2021+' },
  { percent: 98, days: 2, hours: 48, freepost: 0, thousands: true },
  undefined,
]
const DESCRIPTIONS = ['', '原装正品，整盘未拆封', '现货，今天下单明天发货', '可提供原厂标签照片与出货证明']

/** Adds a store's quotations for the part numbers of an enquiry. `n` selects their terms from `QUOTATION_STYLES`. */
export function answerEnquiry(
  world: World,
  enquiry: KeptEnquiry,
  id_company: number,
  n: number,
  at = world.now(),
): void {
  const style = QUOTATION_STYLES[n % QUOTATION_STYLES.length]
  if (!style) return
  const { goods, parts } = world.data(market)
  const uid = world.people.find(({ company }) => company?.company_id === id_company)?.user.id ?? id_company * 10
  for (const line of enquiry.details) {
    const code = line.code.toUpperCase()
    const own = goods.find((one) => one.id_company === id_company && one.code_goods.toUpperCase() === code)
    if (!own && line.flag_replace) continue
    const wanted = Number(line.count)
    const stock = Math.ceil(wanted * (style.short ? 0.6 : 2 + n * 1.5))
    const enough = own && own.stock >= wanted && !style.short
    const listing = enough
      ? own
      : Object.assign(addDraftListing(world, id_company, { ...line, stock }), { ltm_create: at })

    const pieces = style.thousands && wanted >= 100_000 ? 1_000 : 1
    const price = parts.find((part) => part.code.toUpperCase() === code)?.price ?? 20_000
    const list = quotationTiersFor(wanted / pieces, (price * pieces * style.percent) / 100, listing.stock / pieces)
    const min_buy = Number(list[0]!.min_qty)
    quote(
      world,
      enquiry,
      line,
      { id_company, uid },
      {
        id: world.newId(),
        id_goods: listing.id,
        code: line.code,
        brand: line.brand,
        goods_package: line.goods_package,
        batch_no: style.batch ?? line.batch_no,
        day_delivery: style.days,
        qty_unit: pieces === 1 ? 1 : 2,
        min_unit: 10 ** Math.floor(Math.log10(min_buy)),
        min_buy,
        list,
        limit_freepost: style.freepost,
        desc_goods: DESCRIPTIONS[n % DESCRIPTIONS.length] || enquiry.desc_goods,
        hour_expired: style.hours,
      },
      at,
    )
  }
}

/** Returns up to three price tiers around the wanted quantity. The last tier ends at the quantity in stock. */
function quotationTiersFor(wanted: number, price: number, stock: number): QuotationTier[] {
  const rounded = (value: number, digits: number) => Math.max(1, Number(value.toPrecision(digits)))
  const starts = [...new Set([wanted / 5, wanted / 2, wanted * 1.6].map((from) => rounded(from, 1)))]
  const last = Math.max(starts[0]!, Math.floor(stock))
  const steps = starts.filter((from) => from <= last)
  return steps.map((min_qty, n) => ({
    min_qty,
    max_qty: (steps[n + 1] ?? last + 1) - 1,
    price: Math.round(rounded(price * [1.08, 1, 0.94][n]!, 3)),
  }))
}
