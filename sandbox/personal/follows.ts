import type { Hono } from 'hono'
import { market } from '../world/market'
import { SELLERS } from '../world/sellers'
import { ok, signedIn, type World } from '../world/world'

/** Companies whose stores somebody follows, by his user id, the latest first. */
export const followedStores = () => new Map<number, number[]>()

/** Followed when it was still there. */
const GONE = { goods: 29_999, store: 2199 }

/** The goods and stores that somebody follows. */
export function follows(app: Hono, world: World): void {
  const { goods, favourites } = world.part(market)
  const buyer = world.person('buyer').user.id
  const marked = goods.filter(({ id, state_goods }) => state_goods === 4 && id % 23 === 0).map(({ id }) => id)
  favourites.set(buyer, new Set([...marked.slice(0, 2), GONE.goods, ...marked.slice(2, 27)]))
  const stores = SELLERS.map(({ company_id }) => company_id)
  world.part(followedStores).set(buyer, [...stores.slice(0, 3), GONE.store, ...stores.slice(3, 24)])

  app.get('/ic/store/list', (c) =>
    signedIn(c, world, ({ user }) => {
      const all = [...(favourites.get(user.id) ?? [])]
      const [page, size] = [Number(c.req.query('pageIndex') ?? 1), Number(c.req.query('pageSize') ?? 10)]
      const list = all.slice((page - 1) * size, page * size).map((id_goods) => ({ id_goods }))
      return ok(c, { list, totalPage: Math.ceil(all.length / size), totalCount: all.length })
    }),
  )
  app.get('/icshop/attention/list', (c) =>
    signedIn(c, world, ({ user }) =>
      ok(
        c,
        world
          .part(followedStores)
          .get(user.id)
          ?.map((id_ic_shop) => ({ id_ic_shop, ltm_update: world.now() })),
      ),
    ),
  )
}
