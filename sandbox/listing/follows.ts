import type { Context, Hono } from 'hono'
import { market } from '../world/market'
import { DAY } from '../world/orders'
import { SELLERS } from '../world/sellers'
import { ok, refuseWith, withSignedIn, type World } from '../world/world'

interface Follow {
  /** The company that follows a store. */
  id_company: number
  /** The followed store. A store has the same id as its company. */
  id_ic_shop: number
  since: number
}

/** Id of a store that doesn't exist. It shows testers how the app lists a followed store that has closed. */
const GONE = 2199

/** Creates sample follows, newest first: many for the test users "buyer" and "seller", so that their lists get long. */
function storeFollows(world: World): Follow[] {
  const [buyer, seller] = [2101, 2102]
  const stores = SELLERS.map(({ company_id }) => company_id)
  const ago = (days: number) => world.now() - days * DAY
  const follow = (id_company: number, id_ic_shop: number, since: number): Follow => ({ id_company, id_ic_shop, since })
  return [
    ...[...stores.slice(0, 3), GONE, ...stores.slice(3, 24)].map((store, n) => follow(buyer, store, ago(n * 0.6))),
    ...stores.slice(1).map((fan, n) => follow(fan, seller, ago(1 + n * 9))),
    ...stores.slice(3, 10).map((store, n) => follow(seller, store, ago(n * 3))),
    ...stores.flatMap((fan, n) =>
      (fan === seller ? [] : stores)
        .filter((store) => store !== seller && store !== fan && (store * 7 + n * 5) % 11 < 4)
        .map((store) => follow(fan, store, ago(20 + n))),
    ),
  ]
}

/** Lets companies follow stores. Everybody can see a store's followers; a company sees only its own followed stores. */
export function storeFollowRoutes(app: Hono, world: World): void {
  const all = () => world.data(storeFollows)
  const idOf = (c: Context) => Number(c.req.param('id'))
  const fansOf = (store: number) => all().filter(({ id_ic_shop }) => id_ic_shop === store)
  const followedBy = (company: number | undefined) => all().filter(({ id_company }) => id_company === company)

  app.get('/icshop/attention/list', (c) =>
    withSignedIn(c, world, ({ company }) =>
      ok(
        c,
        followedBy(company?.company_id).map(({ id_ic_shop, since }) => ({ id_ic_shop, ltm_update: since })),
      ),
    ),
  )
  app.get('/anon/icshop/attentioned/list/:id', (c) =>
    ok(
      c,
      fansOf(idOf(c)).map(({ id_company, since }) => ({ id_company, ltm_create: since })),
    ),
  )
  app.get('/anon/icshop/attention/count/:id', (c) => ok(c, followedBy(idOf(c)).length))
  app.get('/anon/icshop/attentioned/count/:id', (c) => ok(c, fansOf(idOf(c)).length))

  /**
   * Deletes the company's earlier follow of this store, if there is one, and then calls `run`. So a company that
   * follows a store twice isn't listed twice. Refuses users without a company.
   */
  const asCompany = (c: Context, run: (id_company: number, store: number) => Response) => {
    const person = world.personOf(c)
    if (!person) return c.json({ response_status: 'UN_LOGIN', message: '请先登录' })
    if (!person.company) return c.json({ response_status: 'NO_ROLE', message: '请先完成企业实名认证' })
    const { company_id } = person.company
    const before = all().findIndex((one) => one.id_company === company_id && one.id_ic_shop === idOf(c))
    if (before >= 0) all().splice(before, 1)
    return run(company_id, idOf(c))
  }
  app.post('/icshop/attention/:id', (c) =>
    asCompany(c, (id_company, id_ic_shop) => {
      if (id_company === id_ic_shop) return refuseWith(c, '不可以关注自己的店铺')
      if (!world.data(market).stores.has(id_ic_shop)) return refuseWith(c, '店铺不存在')
      all().unshift({ id_company, id_ic_shop, since: world.now() })
      return ok(c)
    }),
  )
  app.post('/icshop/unattention/:id', (c) => asCompany(c, () => ok(c)))
}
