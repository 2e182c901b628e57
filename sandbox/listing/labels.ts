import type { Hono } from 'hono'
import type { Category } from '../../src/trade/listing/category'
import { asOwner, isStoreOpen } from '../shop/stores'
import { changeCoins } from '../world/coins'
import { market } from '../world/market'
import { DAY } from '../world/orders'
import { purseOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, type World } from '../world/world'

/**
 * Yearly price of a label, in 1/1,000 yuan, keyed by the level of the label's category. A label is a paid tag: stores
 * with the label of a category appear in the search by this category.
 */
const PRICES = { 1: 1_500_000, 2: 1_000_000, 3: 500_000 }

interface Label {
  id_company: number
  category: Category
  /** Id of the order for this label; undefined until the order is created. */
  id?: number
  /** End of the paid year; undefined until the label is paid. */
  ltm_expire?: number
}

const labels = (world: World): Map<number, Label> => {
  const category = world.data(market).categories.find(({ name_catelog }) => name_catelog === '传感器')!
  return new Map([[1, { id_company: 2102, category, id: 1, ltm_expire: world.now() - 20 * DAY }]])
}

/** Returns the categories for which a store has a valid label. The sample labels in `market` never expire. */
export function labelsOf(world: World, id_company: number): Category[] {
  const held = [...world.data(labels).values()].filter(
    (label) => label.id_company === id_company && (label.ltm_expire ?? 0) > world.now(),
  )
  return [...(world.data(market).labels.get(id_company) ?? []), ...held.map(({ category }) => category)]
}

/** Routes for selling labels to stores, in three requests: create the label, create its order, pay the order. */
export function labelRoutes(app: Hono, world: World): void {
  const { categories, stores } = world.data(market)
  const all = () => world.data(labels)
  const categoryOf = (id: unknown) => categories.find(({ id_catelog }) => id_catelog === Number(id))

  app.get('/shoplabel/price/:id', (c) => {
    const category = categoryOf(c.req.param('id'))
    return category ? ok(c, PRICES[category.level]) : refuseWith(c, '分类不存在')
  })
  app.post('/shoplabel/add', async (c) => {
    const category = categoryOf((await requestFieldsOf(c)).id_category)
    return asOwner(c, world, (id_company) => {
      if (!category) return refuseWith(c, '分类不存在')
      if (!isStoreOpen(stores.get(id_company), world)) return refuseWith(c, '请先开通店铺')
      const id_label = world.newId()
      all().set(id_label, { id_company, category })
      return ok(c, { id_label })
    })
  })
  app.post('/shoplabel/create/order/:id', (c) =>
    asOwner(c, world, (id_company) => {
      const label = all().get(Number(c.req.param('id')))
      if (label?.id_company !== id_company) return refuseWith(c, '标签不存在')
      label.id ??= world.newId()
      return ok(c, { id: label.id })
    }),
  )
  app.post('/shoplabel/pay/:id/byBalance', (c) =>
    asOwner(c, world, (id_company) => {
      const label = [...all().values()].find(({ id }) => id === Number(c.req.param('id')))
      if (label?.id_company !== id_company) return refuseWith(c, '订单不存在')
      const { category } = label
      if (labelsOf(world, id_company).includes(category)) return refuseWith(c, '您已购买过当前标签')
      const why = { desc: `购买标签：${category.name_catelog}`, val_desc: 7 }
      if (!changeCoins(world, purseOf(world, id_company).coins, -PRICES[category.level], why))
        return refuseWith(c, 'Kalvo币余额不足，请充值')
      label.ltm_expire = world.now() + 365 * DAY
      return ok(c)
    }),
  )
}
