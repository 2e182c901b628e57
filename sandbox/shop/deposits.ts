/*
 * Serves a store owner's deposit requests from the top-ups and cuts kept per company. One test,
 * `isRefundable`, both builds the list on offer and checks the ids sent back.
 */
import type { Hono } from 'hono'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { depositOf, type KeptTopUp, refund } from './deposit_data'
import { asOwner } from './stores'

/** Routes for a store's deposit: its balance, its top-ups and deductions, and refunds. */
export function storeDepositRoutes(app: Hono, world: World): void {
  const isRefundable = (topUp: KeptTopUp) => {
    const day = new Date(topUp.ltm_create)
    // `setMonth` returns the new timestamp and rolls over short months: a top-up from 31 August
    // qualifies in early March.
    return day.setMonth(day.getMonth() + 6) <= world.now() && topUp.balance > 0 && !topUp.asked
  }

  app.get('/icshop/deposit', (c) =>
    asOwner(c, world, (id) => {
      const { topUps } = depositOf(world, id)
      if (!topUps.length) return ok(c)
      const money = topUps.reduce((sum, { balance }) => sum + balance, 0)
      // `asked` stays set after the payout, so only a remaining balance marks a refund as in
      // progress.
      return ok(c, { money, state: topUps.some(({ asked, balance }) => asked && balance) ? 2 : 1 })
    }),
  )
  app.get('/icshop/deposit/cut', (c) => asOwner(c, world, (id) => ok(c, depositOf(world, id).cuts)))
  app.get('/icshop/deposit/logs', (c) =>
    asOwner(c, world, (id) =>
      ok(
        c,
        depositOf(world, id).topUps.map(({ id_payment, money, ltm_create }) => ({ id_payment, money, ltm_create })),
      ),
    ),
  )
  app.get('/icshop/can/refund', (c) =>
    asOwner(c, world, (id) => ok(c, depositOf(world, id).topUps.filter(isRefundable))),
  )
  app.post('/icshop/apply/refund', async (c) => {
    // Read first, because the callback of `asOwner` must return its response synchronously.
    const ids: unknown = await requestFieldsOf(c)
    return asOwner(c, world, (id) => {
      if (!Array.isArray(ids) || !ids.length) return refuseWith(c, '请选择退款')
      const wanted = depositOf(world, id).topUps.filter((topUp) => ids.includes(topUp.id) && isRefundable(topUp))
      // One unknown, ineligible or repeated id refuses the whole request: [7, 7] matches one
      // top-up, and 1 !== 2.
      if (wanted.length !== ids.length) return refuseWith(c, '所选保证金已申请退回，请勿重复申请')
      refund(world, id, wanted, 60_000)
      return ok(c)
    })
  })
}
