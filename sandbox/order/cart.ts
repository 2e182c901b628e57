import type { Hono } from 'hono'
import { type CartLine, carts, putIntoCart } from '../world/carts'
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
}
