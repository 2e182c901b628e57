import type { Hono } from 'hono'
import type { Coupon, CouponKind } from '../../src/shop/coupons/coupon'
import { changeCoins } from '../world/coins'
import { purseOf } from '../world/purses'
import { ok, refuseWith, type World } from '../world/world'
import { asOwner } from './stores'

/**
 * Kinds of coupons that pay for a store's membership. `worth`: the coins that a store gets if it exchanges the coupon,
 * in 1/1,000 yuan.
 */
const KINDS: (CouponKind & { worth: number })[] = [
  { id: 601, name: '普通店铺年度会员', num_month: 12, desc_ticket: '免一年会员费，开通普通店铺', worth: 380_000 },
  { id: 602, name: '普通店铺季度会员', num_month: 3, desc_ticket: '免三个月会员费，开通普通店铺', worth: 100_000 },
]
const kindOf = ({ id_meta_ticket }: Coupon) => KINDS.find(({ id }) => id === id_meta_ticket)!

/** Coupons, keyed by company id. */
export const coupons = () => new Map<number, Coupon[]>()

const usable = (world: World, { state_ticket, ltm_expire }: Coupon) => state_ticket === 2 && ltm_expire > world.now()

/**
 * Returns a coupon with which a company can open its store for free. Returns undefined if the company has none, or has
 * ever used or exchanged one.
 */
export function couponFor(world: World, id_company: number) {
  const own = world.data(coupons).get(id_company) ?? []
  const coupon = own.some(({ state_ticket }) => state_ticket === 3) ? undefined : own.find((one) => usable(world, one))
  return coupon && { months: kindOf(coupon).num_month, use: () => (coupon.state_ticket = 3) }
}

export function couponRoutes(app: Hono, world: World): void {
  const couponsOf = (id_company: number) => world.data(coupons).get(id_company) ?? []

  app.get('/anon/icticket/meta/list', (c) => ok(c, KINDS))
  app.get('/icticket/list', (c) => asOwner(c, world, (id) => ok(c, couponsOf(id))))
  app.post('/icticket/change/money/:id', (c) =>
    asOwner(c, world, (id_company) => {
      const coupon = couponsOf(id_company).find(({ id }) => String(id) === c.req.param('id'))
      if (!coupon || !usable(world, coupon)) return refuseWith(c, '该券已使用或已过期')
      coupon.state_ticket = 3
      const { name, worth } = kindOf(coupon)
      changeCoins(world, purseOf(world, id_company).coins, worth, { desc: `会员券转换：${name}`, val_desc: 99 })
      return ok(c)
    }),
  )
}
