import type { Context, Hono } from 'hono'
import { market } from '../world/market'
import { no, ok, type World } from '../world/world'

/** What a company holds, and what it has not settled yet. */
interface Purse {
  /** The partner bank's e-account, in fen. */
  account: { balance: number; deposit: number; frozenAmount: number; userType: string }
  /** Kalvo币, in 1/1,000 yuan; `state` 1 while a withdrawal is being handled. */
  coins: { money: number; state: 0 | 1 }
  /** How many orders have not ended. */
  orders: number
}

const purse = (balance = 0, deposit = 0, frozenAmount = 0, money = 0, orders = 0): Purse => ({
  account: { balance, deposit, frozenAmount, userType: '12' },
  coins: { money, state: 0 },
  orders,
})

/** The companies' purses, by id. */
export const purses = (world: World) =>
  new Map([...world.companies.keys()].map((id) => [id, purse()]))
    .set(2101, purse(12_864_050, 0, 356_000, 320_000, 2))
    .set(2102, purse(8_527_430, 500_000, 3_682_000, 1_260_500, 3))

/** How much waits to be read, by person. */
const news = () =>
  new Map<number | undefined, { messages: number; quotations: number; enquiries: number }>([
    [5101, { messages: 3, quotations: 2, enquiries: 0 }],
    [5102, { messages: 5, quotations: 0, enquiries: 4 }],
  ])

export function personal(app: Hono, world: World): void {
  const purseFor = (c: Context) => world.part(purses).get(world.who(c)?.company?.company_id ?? 0)
  const newsFor = (c: Context) => world.part(news).get(world.who(c)?.user.id)

  app.get('/icshop/info', (c) => {
    const company = world.who(c)?.company
    if (!company) return c.json({ response_status: 'NO_ROLE', message: '请先完成实名认证' })
    return ok(c, world.part(market).stores.get(company.company_id) ?? null)
  })
  app.get('/zjpay/eaccount', (c) => ok(c, purseFor(c)?.account))
  app.get('/company/balance/check', (c) => {
    const known = purseFor(c)
    return known ? ok(c, known.coins) : no(c, '请先完成实名认证')
  })

  app.get('/biz/msg/count', (c) => ok(c, newsFor(c)?.messages ?? 0))
  app.get('/get/quotation/count/new', (c) => ok(c, newsFor(c)?.quotations ?? 0))
  app.get('/enquiry/count/new', (c) => ok(c, newsFor(c)?.enquiries ?? 0))
  app.get('/purchase/reply/unread/list', (c) => ok(c, []))
}
