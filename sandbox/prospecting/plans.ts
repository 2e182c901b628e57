import type { Hono } from 'hono'
import type { Plan } from '../../src/prospecting/plans/plans'
import { addBill } from '../world/bills'
import { DAY } from '../world/orders'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

const PRICE_PLANS: Plan[] = [{ id: 901, money: 198_000, price: 198_000, memo: '查价套餐（年）' }]
const PROSPECTING_PLANS: Plan[] = [{ id: 911, money: 3_980_000, price: 3_980_000, memo: '大数据拓客套餐（年）' }]
/** Number of part numbers whose price a user without a plan may look up per day. */
const FREE = 3

/** When the paid plan for unlimited price look-ups ends, keyed by user id. */
const pricePlans = (world: World) =>
  new Map(['buyer', 'seller'].map((as) => [world.person(as).user.id, world.now() + 200 * DAY]))
/** Part numbers looked up without a plan, keyed by user id and day. Test user "admin" has used up today's look-ups. */
const lookedUp = (world: World) =>
  new Map([[`${world.person('admin').user.id} ${dayOf(world)}`, new Set(['NE555DR', 'LM358DR', 'AMS1117-3.3'])]])
const requests = () => new Map<number, { state: number }[]>()

const dayOf = (world: World) => Math.floor((world.now() + 8 * 3_600_000) / DAY)

/** Counts a price look-up, and returns whether it is allowed: always with a plan, else for three part numbers a day. */
export function mayLookUpPrice(world: World, { user }: Person, code: string): boolean {
  if ((world.data(pricePlans).get(user.id) ?? 0) > world.now()) return true
  const today = `${user.id} ${dayOf(world)}`
  const codes = world.data(lookedUp).get(today) ?? new Set()
  world.data(lookedUp).set(today, codes)
  if (!codes.has(code) && codes.size >= FREE) return false
  codes.add(code)
  return true
}

/** Routes for buying the yearly plans for price look-ups and for prospecting, and for requesting a customised plan. */
export function planRoutes(app: Hono, world: World): void {
  app.get('/icpq/order/metas', (c) => ok(c, PRICE_PLANS))
  app.get('/epcorder/prices', (c) => ok(c, PROSPECTING_PLANS))

  // The request body is the id of the plan as plain text.
  app.post('/icpq/order/create', async (c) => {
    const id_plan = await c.req.text()
    const plan = PRICE_PLANS.find(({ id }) => String(id) === id_plan)
    return withSignedIn(c, world, (buyer) => {
      if (!plan) return refuseWith(c, '该套餐已下架')
      const known = world.data(pricePlans)
      const paid = () => {
        const { id } = buyer.user
        known.set(id, Math.max(known.get(id) ?? 0, world.now()) + 365 * DAY)
      }
      return ok(c, { id_order: addBill(world, { buyer, kind: 'icquery', money: plan.money, paid }) })
    })
  })
  app.post('/epcorder/create/:plan', (c) =>
    withSignedIn(c, world, (buyer) => {
      const plan = PROSPECTING_PLANS.find(({ id }) => String(id) === c.req.param('plan'))
      if (!plan) return refuseWith(c, '该套餐已下架')
      const paid = () => {
        if (!buyer.roles.includes(10)) buyer.roles.push(10)
      }
      return ok(c, { id_order: addBill(world, { buyer, kind: 'epcorder', money: plan.money, paid }) })
    }),
  )

  app.post('/epcorder/customizes', (c) =>
    withSignedIn(c, world, ({ user }) => ok(c, world.data(requests).get(user.id) ?? [])),
  )
  app.post('/epcorder/add/customize', async (c) => {
    const { members, years, name_company, name, phone } = await requestFieldsOf(c)
    return withSignedIn(c, world, ({ user }) => {
      const mine = world.data(requests).get(user.id) ?? []
      if (mine.at(-1)?.state === 1) return refuseWith(c, '您的定制正在处理中，请勿重复提交')
      if (![members, years, name_company, name, phone].every(Boolean)) return refuseWith(c, '请填写完整的定制内容')
      const request = { state: 1 }
      world.data(requests).set(user.id, [...mine, request])
      world.after(2 * DAY, () => (request.state = 2)) // customer service has handled the request
      return ok(c)
    })
  })
}
