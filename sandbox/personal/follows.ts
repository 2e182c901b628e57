import type { Hono } from 'hono'
import { market } from '../world/market'
import { ok, withSignedIn, type World } from '../world/world'

/** Id of a listing that doesn't exist. It shows testers how the app lists a followed listing that was deleted. */
const GONE = 29_999

/** Lets users load the listings that they follow. The test user "buyer" follows some from the start. */
export function goodsFollowRoutes(app: Hono, world: World): void {
  const { goods, favourites } = world.data(market)
  const buyer = world.person('buyer').user.id
  const marked = goods.filter(({ id, state_goods }) => state_goods === 4 && id % 23 === 0).map(({ id }) => id)
  favourites.set(buyer, new Set([...marked.slice(0, 2), GONE, ...marked.slice(2, 27)]))

  app.get('/ic/store/list', (c) =>
    withSignedIn(c, world, ({ user }) => {
      const all = [...(favourites.get(user.id) ?? [])]
      const [page, size] = [Number(c.req.query('pageIndex') ?? 1), Number(c.req.query('pageSize') ?? 10)]
      const list = all.slice((page - 1) * size, page * size).map((id_goods) => ({ id_goods }))
      return ok(c, { list, totalPage: Math.ceil(all.length / size), totalCount: all.length })
    }),
  )
}
