import type { Hono } from 'hono'
import { asOwner } from '../shop/stores'
import { changeCoins } from '../world/coins'
import { type Goods, market } from '../world/market'
import { purseOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'
import { pageOf } from './listings'

/** Price for refreshing one listing (moving it up in the search results), in 1/1,000 yuan. */
const PRICE = 20

/** Routes for refreshing listings, a paid service that moves them up in the search results. */
export function listingRefreshRoutes(app: Hono, world: World): void {
  const { goods } = world.data(market)
  const onSale = (id_company: number) => goods.filter((one) => one.id_company === id_company && one.state_goods === 4)

  app.post('/ic/refresh/page', async (c) => {
    const query = await requestFieldsOf(c)
    const code = String(query.code ?? '').toUpperCase()
    return asOwner(c, world, (id_company) => {
      // `flag_refresh`: 1 finds the listings on the company's refresh list, 0 the others. Without it, all match.
      const wanted = (one: Goods) =>
        [undefined, Number(!!one.in_refresh)].includes(query.flag_refresh as number) &&
        one.code_goods.toUpperCase().includes(code)
      return ok(c, pageOf(onSale(id_company).filter(wanted), query))
    })
  })

  /** Adds a route that takes listing ids. Calls `run` if all of them are on sale; `run` may return an error message. */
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
