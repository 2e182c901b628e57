import type { Hono } from 'hono'
import type { StoreFee } from '../../src/shop/opening/packages'
import type { StoreFeePayment } from '../../src/trade/payment/api'
import { addBill, wechatPayments } from '../world/bills'
import { market } from '../world/market'
import { ok, refuseWith, type World } from '../world/world'
import { couponFor } from './coupons'
import { addTopUp } from './deposit_data'
import { asOwner, isStoreOpen } from './stores'

const DEPOSIT = 3
const MEMBERSHIPS: StoreFee[] = [
  { id: 501, id_use: 1, price: 980_000, price_desc: '有效期一年' },
  { id: 502, id_use: 2, price: 3_000_000, price_desc: '有效期一年' },
  { id: 503, id_use: 40, price: 9_800_000, price_desc: '有效期一年' },
]
const DEPOSITS: StoreFee[] = [3_000_000, 5_000_000, 10_000_000].map((price, n) => ({
  id: 511 + n,
  id_use: DEPOSIT,
  price,
}))

/**
 * Level that a store gets with a membership, keyed by the membership's `id_use`. Only stores from level 30 on can sell
 * online.
 */
const LEVELS: Record<number, number> = { 1: 1, 2: 30, 40: 40 }

/**
 * Opens a store or extends its membership, and returns the new end. If the new membership is smaller than the current
 * one, the store keeps its level until the current membership ends.
 */
function openStore(world: World, id_company: number, id_use: number, months: number): number {
  const store = world.data(market).stores.get(id_company)!
  const level = LEVELS[id_use]!
  const applyLevel = () => void Object.assign(store, { level, num_star: { 1: 3, 40: 5 }[level] ?? 4 })
  if (isStoreOpen(store, world) && level < store.level) world.after(store.ltm_expire - world.now(), applyLevel)
  else applyLevel()
  const end = new Date(Math.max(store.ltm_expire, world.now()))
  end.setMonth(end.getMonth() + months)
  Object.assign(store, { state: 2, ltm_expire: end.getTime() })
  return store.ltm_expire
}

/**
 * Routes for paying a store's membership or deposit, and for updating the roles of its users after the store was
 * opened.
 */
export function storeFeeRoutes(app: Hono, world: World): void {
  const storeOf = (id_company: number) => world.data(market).stores.get(id_company)

  app.get('/icshop/fees/shop', (c) => ok(c, MEMBERSHIPS))
  app.get('/icshop/fees/deposit', (c) => ok(c, DEPOSITS))

  app.get('/icshop/create/payment/:fee', (c) =>
    asOwner(c, world, (id_company, buyer) => {
      const fee = [...MEMBERSHIPS, ...DEPOSITS].find(({ id }) => String(id) === c.req.param('fee'))
      const store = storeOf(id_company)
      if (!fee) return refuseWith(c, '该套餐已下架')
      const { id_use, price: money } = fee
      if (!store || (id_use === DEPOSIT && !isStoreOpen(store, world))) return refuseWith(c, '请先开通店铺')

      const coupon = id_use === 1 && !isStoreOpen(store, world) ? couponFor(world, id_company) : undefined
      if (coupon) {
        openStore(world, id_company, id_use, coupon.months)
        coupon.use()
        return ok<StoreFeePayment>(c, { id_payment: world.newId(), id_use, pay_no: 1, ltm_pay: world.now() })
      }
      const id_payment = addBill(world, {
        buyer,
        kind: 'icshop',
        money,
        also: { id_use },
        paid: (payment) => {
          if (id_use === DEPOSIT) addTopUp(world, id_company, money, world.now(), Number(payment.id_payment))
          else payment.ltm_expire = openStore(world, id_company, id_use, 12)
        },
      })
      return ok<StoreFeePayment>(c, { id_payment, id_use })
    }),
  )

  /**
   * Returns the latest payment for the company's store that was completed or, if there is none, the latest unpaid one.
   * Leaves out payments whose receipt the app has already loaded (`read`).
   */
  app.get('/anon/icshop/last/panyment/:id', (c) => {
    const who = world.personOf(c)
    const own = [...world.data(wechatPayments).values()].filter(
      ({ bill, read }) => bill.kind === 'icshop' && bill.buyer === who && !read,
    )
    const last = own.findLast(({ payment }) => payment.state_pay === 2) ?? own.at(-1)
    return ok(c, String(who?.company?.company_id) === c.req.param('id') ? (last?.payment ?? null) : null)
  })

  app.get('/icshop/flushrole', (c) =>
    asOwner(c, world, (id_company) => {
      const open = isStoreOpen(storeOf(id_company), world)
      for (const person of world.people) {
        if (person.company?.company_id !== id_company) continue
        person.roles = [...person.roles.filter((role) => role !== 9), ...(open ? [9] : [])]
      }
      return ok(c)
    }),
  )
}
