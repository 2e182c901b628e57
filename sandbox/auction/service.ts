import type { Hono } from 'hono'
import type { ServiceOrder } from '../../src/auction/service/order'
import { fieldsOf, no, ok, signedIn, type World } from '../world/world'

/** Orders of the platform's services at a lot, and what they cost in 1/1,000 yuan. */
export interface KeptService extends ServiceOrder {
  id_serv_order: number
  company: number
  order_ref: number
  amount: number
  ltm_update: number
  id_contact: number
}
export const services = () => new Map<number, KeptService>()
const PRICES: Record<number, number> = { 2: 300_000, 3: 500_000, 4: 400_000 }

export function onSite(app: Hono, world: World): void {
  const all = () => world.part(services)
  const add = (given: Pick<KeptService, 'company' | 'order_ref' | 'id_serv' | 'id_contact' | 'pay_flag'>) => {
    const id_serv_order = world.id()
    const made = {
      ...given,
      id_serv_order,
      amount: PRICES[given.id_serv] ?? 0,
      ltm_update: world.now(),
      state_order: 1,
    }
    all().set(id_serv_order, made)
    return made
  }

  app.get('/serv/order/:lot{7\\d{4}}', (c) =>
    signedIn(c, world, ({ company }) =>
      ok(
        c,
        [...all().values()].filter(
          (one) => one.company === company?.company_id && one.order_ref === Number(c.req.param('lot')),
        ),
      ),
    ),
  )
  app.get('/contact/default', (c) => signedIn(c, world, ({ user }) => ok(c, { id_contact: user.id })))
  app.post('/serv/order/add', async (c) => {
    const { id_serv, order_ref, id_contact } = await fieldsOf(c)
    return signedIn(c, world, ({ company }) => {
      if (!company || !PRICES[Number(id_serv)]) return no(c, '无法购买该服务')
      const given = { id_serv: Number(id_serv), order_ref: Number(order_ref), id_contact: Number(id_contact) }
      return ok(c, add({ ...given, company: company.company_id, pay_flag: 1 }))
    })
  })
  app.post('/serv/order/:id/:kind/change', (c) =>
    signedIn(c, world, ({ company }) => {
      const former = all().get(Number(c.req.param('id')))
      if (!company || former?.company !== company.company_id) return no(c, '服务订单不存在')
      former.state_order = 4
      return ok(c, add({ ...former, id_serv: Number(c.req.param('kind')), pay_flag: 1 }))
    }),
  )
}
