import type { Context, Hono } from 'hono'
import type { CoinPlan } from '../../src/wallet/coins/coins'
import { addBill } from '../world/bills'
import { changeCoins, type Coins } from '../world/coins'
import { holderOf, purseOf } from '../world/purses'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Amounts of coins on sale for companies, which pay `price` and get `money`. Both are in 1/1,000 yuan. */
const COMPANY_PLANS: CoinPlan[] = [
  { id: 11, money: 100_000, price: 100_000 },
  { id: 12, money: 520_000, price: 500_000 },
  { id: 13, money: 1_080_000, price: 1_000_000 },
  { id: 14, money: 3_300_000, price: 3_000_000 },
  { id: 15, money: 5_600_000, price: 5_000_000 },
]
const OWN_PLANS: CoinPlan[] = [50_000, 100_000, 500_000, 1_000_000].map((money, n) => ({ id: 21 + n, money }))

/**
 * Routes for the coins (Kalvo币) of companies and users: balance, log, top-ups, and moving a user's coins to his
 * company.
 */
export function coinRoutes(app: Hono, world: World): void {
  const ownOf = ({ user }: Person) => purseOf(world, user.id).coins
  const companysOf = (person: Person) => (person.company ? purseOf(world, holderOf(person)).coins : undefined)
  const balanceOf = ({ money, state }: Coins) => ({ money, state })

  app.get('/company/balance/check', (c) =>
    withSignedIn(c, world, (person) => {
      const known = companysOf(person)
      return known ? ok(c, balanceOf(known)) : refuseWith(c, '请先完成实名认证')
    }),
  )
  app.get('/user/balance/get', (c) => withSignedIn(c, world, (person) => ok(c, balanceOf(ownOf(person)))))
  app.post('/company/balance/logs', async (c) => {
    const query = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => logs(c, companysOf(person), query))
  })
  app.post('/user/balance/logs', async (c) => {
    const query = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => logs(c, ownOf(person), query))
  })
  app.put('/user/balance/combine', (c) =>
    withSignedIn(c, world, (person) => {
      const [own, companys] = [ownOf(person), companysOf(person)]
      if (!companys) return refuseWith(c, '请先完成实名认证')
      if (own.state === 1) return refuseWith(c, '余额提现处理中，暂不能合并')
      const { money } = own
      if (!money) return refuseWith(c, '没有可合并的余额')
      changeCoins(world, own, -money, { desc: '合并为公司Kalvo币余额', val_desc: 23 })
      changeCoins(world, companys, money, { desc: `${person.user.uname}的个人Kalvo币余额合并`, val_desc: 23 })
      return ok(c)
    }),
  )

  app.get('/company/balance/recharge/money/list', (c) => ok(c, COMPANY_PLANS))
  app.get('/user/balance/recharge/money/list', (c) => ok(c, OWN_PLANS))
  app.post('/company/balance/create/recharge/log/:plan', (c) =>
    withSignedIn(c, world, (person) => {
      const plan = COMPANY_PLANS.find(({ id }) => String(id) === c.req.param('plan'))
      const to = companysOf(person)
      if (!plan || !to) return refuseWith(c, '充值套餐不存在')
      if (!person.roles.includes(2)) return refuseWith(c, '请联系企业管理员充值')
      return ok(c, { id: sell(person, 'recharge', plan, to), money: plan.money })
    }),
  )
  app.post('/user/balance/payment/create/:plan', (c) =>
    withSignedIn(c, world, (person) => {
      const plan = OWN_PLANS.find(({ id }) => String(id) === c.req.param('plan'))
      if (!plan) return refuseWith(c, '充值套餐不存在')
      return ok(c, { id_payment: sell(person, 'user/recharge', plan, ownOf(person)) })
    }),
  )

  const sell = (buyer: Person, kind: string, { money, price = money }: CoinPlan, to: Coins) =>
    addBill(world, {
      buyer,
      kind,
      money: price,
      paid: () => void changeCoins(world, to, money, { desc: '微信充值', val_desc: 6 }),
    })
}

function logs(c: Context, coins: Coins | undefined, query: Record<string, unknown>): Response {
  const { currentPage, pageSize, ltm_start, ltm_end, type_change } = query
  const page = Number(currentPage) || 1
  const size = Number(pageSize) || 15
  const found = (coins?.logs ?? []).filter(
    (entry) =>
      (!type_change || entry.type_change === type_change) &&
      (!ltm_start || entry.ltm_create >= Number(ltm_start)) &&
      (!ltm_end || entry.ltm_create <= Number(ltm_end)),
  )
  return ok(c, {
    list: found.slice((page - 1) * size, page * size),
    totalCount: found.length,
    totalPage: Math.ceil(found.length / size),
  })
}
