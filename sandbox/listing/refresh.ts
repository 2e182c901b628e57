import type { Hono } from 'hono'
import { asOwner } from '../shop/stores'
import { changeCoins } from '../world/coins'
import { type Goods, market } from '../world/market'
import { purseOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { pageOf } from './listings'

/** Price of refreshing one listing, in 1/1,000 yuan. */
const PRICE = 20

/** Paid refreshes: a refreshed listing comes first in the search results. */
export function listingRefreshRoutes(app: Hono, world: World): void {
  const { goods } = world.data(market)
  const onSale = (id_company: number) => goods.filter((one) => one.id_company === id_company && one.state_goods === 4)

  app.post('/ic/refresh/page', async (c) => {
    const query = await requestFieldsOf(c)
    const code = String(query.code ?? '').toUpperCase()
    return asOwner(c, world, (id_company) => {
      // Without `flag_refresh`, all listings match, whether or not they are on the company's refresh list.
      const wanted = (one: Goods) =>
        [undefined, Number(!!one.in_refresh)].includes(query.flag_refresh as number) &&
        one.code_goods.toUpperCase().includes(code)
      return ok(c, pageOf(onSale(id_company).filter(wanted), query))
    })
  })

  /** Adds a route that takes listing ids. If they are all on sale, `run` is called; its text is an error message. */
  const addListingsRoute = (path: string, run: (listings: Goods[], id_company: number) => string | void) =>
    app.post(path, async (c) => {
      const ids: unknown = await requestFieldsOf(c)
      return asOwner(c, world, (id_company) => {
        const listings = Array.isArray(ids) ? onSale(id_company).filter(({ id }) => ids.includes(id)) : []
        if (!listings.length) return refuseWith(c, '请选择型号')
        if (listings.length !== (ids as unknown[]).length) return refuseWith(c, '部分商品已下架，请刷新后重试')
        const fault = run(listings, id_company)
        return fault ? refuseWith(c, fault) : ok(c)
      })
    })

  addListingsRoute('/ic/refresh/add', (listings) => {
    for (const one of listings) one.in_refresh = true
  })
  addListingsRoute('/ic/refresh/del', (listings) => {
    for (const one of listings) one.in_refresh = false
  })
  addListingsRoute('/ic/refresh/pay/fresh', (listings, id_company) => {
    const why = { desc: `刷新${listings.length}个型号`, val_desc: 5 }
    if (!changeCoins(world, purseOf(world, id_company).coins, -PRICE * listings.length, why))
      return 'Kalvo币余额不足，请充值'
    for (const one of listings) one.ltm_refresh = world.now()
  })
}
