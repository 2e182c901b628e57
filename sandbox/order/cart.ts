import type { Hono } from 'hono'
import type { CartLine } from '../../src/order/cart/item'
import { carts, putIntoCart } from '../world/carts'
import { holderOf } from '../world/purses'
import { no, ok, signedIn, type World } from '../world/world'

export function cart(app: Hono, world: World): void {
  app.get('/icbuyer/shoppingcart', (c) =>
    signedIn(c, world, (person) => ok(c, world.part(carts).get(holderOf(person)) ?? [])),
  )
  app.post('/icbuyer/addic', async (c) => {
    const lines = await c.req.json<CartLine[]>()
    return signedIn(c, world, (person) => {
      const why = lines.map(({ id, quantity }) => putIntoCart(world, holderOf(person), id, Number(quantity)))
      const refused = why.find(Boolean)
      return refused ? no(c, refused) : ok(c)
    })
  })
  app.post('/icbuyer/delic', async (c) => {
    const gone = new Set((await c.req.json<CartLine[]>()).map(({ id }) => id))
    return signedIn(c, world, (person) => {
      const own = world.part(carts).get(holderOf(person)) ?? []
      world.part(carts).set(
        holderOf(person),
        own.filter(({ id }) => !gone.has(id)),
      )
      return ok(c)
    })
  })
  /** What kind of company a seller is. */
  app.get('/company/get/info/:id', (c) =>
    signedIn(c, world, () => {
      const company = world.companies.get(Number(c.req.param('id')))
      return company ? ok(c, company) : no(c, '公司不存在')
    }),
  )
}
