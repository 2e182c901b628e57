import type { Contact } from '../../src/auction/service/contact'
import { ACCOMPANIED_VIEWING, PICK_UP, VIEWING } from '../../src/auction/service/kinds'
import type { ServiceOrder } from '../../src/auction/service/order'
import { settings } from '../../src/settings'
import { addBill } from '../world/bills'
import { notify } from '../world/notices'
import { DAY } from '../world/orders'
import { holderOf } from '../world/purses'
import { parseTable } from '../world/sellers'
import type { Person, World } from '../world/world'
import { type KeptLot, lotOf, lots } from './lots'
import { auctionOrders } from './order_data'

export interface KeptService extends Required<Omit<ServiceOrder, 'order_ref_str' | 'url_pic'>> {
  id_serv_order: number
  buyer: Person
  lot: KeptLot
  /** Id of the payment. Undefined until the service is paid. */
  id_payment?: number
  /** True if the buyer has deleted the service from his list. */
  gone?: true
}

/** Prices of viewings, in 1/1,000 yuan. */
const PRICES: Record<number, number> = { [ACCOMPANIED_VIEWING]: 68_000, [VIEWING]: 98_000 }
/** Fees for collecting a lot, in yuan. Each `fee` applies to lots that were sold for at least `from` yuan. */
const PICK_UP_FEES: [from: number, fee: number][] = [
  [500_000, 4_998],
  [300_000, 3_998],
  [220_000, 2_598],
  [160_000, 1_898],
  [120_000, 1_298],
  [80_000, 998],
  [50_000, 598],
  [30_000, 398],
  [10_000, 298],
  [5_000, 198],
  [0, 98],
]
export function priceOf(world: World, kind: number, lot: KeptLot): number {
  if (kind !== PICK_UP) return PRICES[kind]!
  const { money_order = 0, money_unit = 0 } = world.data(auctionOrders).get(lot.id_order ?? 0) ?? {}
  const deal = (money_order / 1_000) * settings.exchangeRates[Math.max(0, money_unit - 1)]!
  return PICK_UP_FEES.find(([from]) => deal >= from)![1] * 1_000
}

/**
 * Services that the test user "buyer" has ordered, in all states. Columns: id of the lot, kind (a key of
 * `SERVICE_KINDS`), payment (1 unpaid, 2 paid, 3 refunded), state (`state_order`), age in days, "changed" if the
 * service replaces the one in the next row.
 */
const ORDERED = parseTable(`
70016 | 2 | 1 | 1  | 0.1 |
70003 | 2 | 2 | 1  | 0.6 |
70005 | 3 | 1 | 1  | 0.9 | changed
70005 | 2 | 2 | 4  | 1.2 |
70006 | 4 | 2 | 2  | 1.5 |
70001 | 3 | 2 | 3  | 2   |
70004 | 3 | 3 | 1  | 2.5 |
70007 | 2 | 1 | -1 | 7.2 |
70110 | 3 | 3 | -1 | 12  |
`)

/** Creates the services that the test user "buyer" has ordered, newest first. */
export function services(world: World): KeptService[] {
  const buyer = world.person('buyer')
  const [{ id_contact }] = contactsOf(world, buyer) as [Contact]
  const kept = (lot: KeptLot, id_serv: number, pay_flag: number, state_order: number, ltm_create: number) => ({
    id_serv_order: world.newId(),
    buyer,
    lot,
    id_serv,
    pay_flag,
    state_order,
    id_contact,
    type_pay: 2,
    order_ref: lot.id_goods_revision,
    id_order_chg: '0',
    amount: priceOf(world, id_serv, lot),
    ltm_create,
    ltm_update: ltm_create,
    id_payment: pay_flag > 1 ? world.newId() : undefined,
  })
  const first = ORDERED.map(([lot, kind, pay, state, ago, changed]): KeptService => {
    const at = world.now() - Number(ago) * DAY
    const made = kept(lotOf(world, lot)!, Number(kind), Number(pay), Number(state), at)
    return changed ? { ...made, amount: made.amount - PRICES[ACCOMPANIED_VIEWING]! } : made
  })
  for (const [n, [, , , , , changed]] of ORDERED.entries())
    if (changed) first[n]!.id_order_chg = String(first[n + 1]!.id_serv_order)
  // Each lot that was sold in a past auction gets a viewing, and every fourth lot also a pick-up.
  const former = [...world.data(lots).values()].filter((lot) => lot.id_goods_revision > 70_110 && lot.state_goods === 8)
  const done = former.flatMap((lot, n) => {
    if (lot.id_goods_revision > 71_000) return []
    const seen = kept(lot, n % 3 ? VIEWING : ACCOMPANIED_VIEWING, 2, 3, lot.ltm_auction_start - DAY)
    return n % 4 ? [seen] : [kept(lot, PICK_UP, 2, 3, lot.ltm_auction_end + DAY), seen]
  })
  const all = [...first, ...done].sort((a, b) => b.ltm_create - a.ltm_create)
  for (const service of all) if (service.pay_flag < 2) billService(world, service)
  return all
}

/**
 * Returns the services that a user has ordered. First cancels viewings that didn't take place before the end of the
 * auction, and refunds those that were paid.
 */
export function servicesOf(world: World, person: Person | undefined): KeptService[] {
  const own = world.data(services).filter(({ buyer }) => buyer === person)
  for (const service of own) {
    if (service.id_serv === PICK_UP || service.lot.ltm_auction_end > world.now()) continue
    const paid = service.pay_flag === 2 && service.state_order === 1
    if (paid || isPayable(service)) service.state_order = -1
    if (paid) service.pay_flag = 3
  }
  return own
}

export const isPayable = ({ pay_flag, state_order, gone }: KeptService): boolean =>
  pay_flag < 2 && state_order > 0 && !gone

export function addService(
  world: World,
  given: Pick<KeptService, 'buyer' | 'lot' | 'id_serv' | 'id_contact'>,
  { former, paid = 0 }: { former?: KeptService; paid?: number } = {},
): KeptService {
  const [now, price] = [world.now(), priceOf(world, given.id_serv, given.lot)]
  const made: KeptService = {
    ...given,
    id_serv_order: world.newId(),
    order_ref: given.lot.id_goods_revision,
    type_pay: 2,
    pay_flag: 1,
    state_order: 1,
    id_order_chg: String(former?.id_serv_order ?? 0),
    amount: price - paid,
    ltm_create: now,
    ltm_update: now,
  }
  world.data(services).unshift(made)
  billService(world, made)
  return made
}

/**
 * Creates the bill for a service. When the bill is paid, the platform starts the service after 15 s and completes it
 * after 40 s.
 */
export function billService(world: World, service: KeptService): void {
  const { buyer, id_serv_order, amount } = service
  const step = (state_order: number) => Object.assign(service, { state_order, ltm_update: world.now() })
  const bill = {
    buyer,
    kind: 'serv',
    money: amount,
    open: () => isPayable(service),
    paid: ({ id_payment }: { id_payment: number | string }) => {
      Object.assign(service, { pay_flag: 2, ltm_update: world.now(), id_payment })
      world.after(15_000, () => service.state_order === 1 && step(2))
      world.after(40_000, () => {
        if (service.state_order !== 2) return
        step(3)
        const id_ref = String(id_serv_order)
        notify(world, holderOf(buyer), { type_msg: 23, id_ref, content_msg: '', text: '服务已完成' })
      })
    },
  }
  addBill(world, bill, id_serv_order)
}

/** People whom the platform calls about a user's services, keyed by user id. The first contact is the user himself. */
const contacts = () => new Map<number, Contact[]>()

export function contactsOf(world: World, { as, user }: Person): Contact[] {
  const all = world.data(contacts)
  const known = all.get(user.id)
  if (known) return known
  const contact = (name: string, sex: number, phone: string, email: string) => ({
    id_contact: world.newId(),
    name,
    sex,
    phone,
    email,
    is_default: '' as Contact['is_default'],
  })
  const own = [{ ...contact(user.uname || '本人', 1, user.uphone ?? '', user.uemail ?? ''), is_default: 1 as const }]
  const others = [
    contact('沈予安', 2, '13800005168', 'shen.yuan@kalvo.test'),
    contact('苏州分厂仓库', 0, '0512-66006271 转 802', 'warehouse.suzhou@kalvo.test'),
  ]
  const made: Contact[] = as === 'buyer' ? [...own, ...others] : own
  all.set(user.id, made)
  return made
}
