import type { Hono } from 'hono'
import type { CartRecord } from '../../src/order/cart/item'
import { carts, putIntoCart } from '../world/carts'
import { holderOf } from '../world/purses'
import { ok, refuseWith, withSignedIn, type World } from '../world/world'

export function cartRoutes(app: Hono, world: World): void {
  app.get('/icbuyer/shoppingcart', (c) =>
    withSignedIn(c, world, (person) => ok(c, world.data(carts).get(holderOf(person)) ?? [])),
  )
  app.post('/icbuyer/addic', async (c) => {
    const lines = await c.req.json<CartRecord[]>()
    return withSignedIn(c, world, (person) => {
      const why = lines.map(({ id, quantity }) => putIntoCart(world, holderOf(person), id, Number(quantity)))
      const refused = why.find(Boolean)
      return refused ? refuseWith(c, refused) : ok(c)
    })
  })
  app.post('/icbuyer/delic', async (c) => {
    const gone = new Set((await c.req.json<CartRecord[]>()).map(({ id }) => id))
    return withSignedIn(c, world, (person) => {
      const own = world.data(carts).get(holderOf(person)) ?? []
      world.data(carts).set(
        holderOf(person),
        own.filter(({ id }) => !gone.has(id)),
      )
      return ok(c)
    })
  })
  app.get('/company/get/info/:id', (c) =>
    withSignedIn(c, world, () => {
      const company = world.companies.get(Number(c.req.param('id')))
      return company ? ok(c, company) : refuseWith(c, '公司不存在')
    }),
  )
}
