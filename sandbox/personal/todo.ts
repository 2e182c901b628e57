import type { Context, Hono } from 'hono'
import { sideOf, trades } from '../world/orders'
import { holderOf } from '../world/purses'
import { rowsOf } from '../world/sellers'
import { ok, type Person, type World } from '../world/world'

/** What a company has at auction, and the services that it has bought: company, list, thing, whether it still waits for somebody. */
const WORK = rowsOf(`
2101 | goods    | 示波器 DSO-X 2024A | draft
2101 | buyers   | 回流焊 R8          | open
2101 | buyers   | 呆滞库存 一批      | done
2101 | services | 代发布竞品         | open
2102 | goods    | STM32 余料 3 盘    | draft
2102 | goods    | 贴片机 NPM-D3      | draft
2102 | goods    | 货架 12 组         | on sale
2102 | sales    | 电源负载 8 台      | open
2102 | sales    | 频谱仪 N9320B      | done
2102 | services | 代发布竞品         | done
`)

/** What waits for somebody, counted; and whether he may see the lists behind the counts. */
export function todo(app: Hono, world: World): void {
  const things = (c: Context, list: string) => {
    const person = world.who(c)
    return WORK.filter(([company, kind]) => person && Number(company) === holderOf(person) && kind === list)
  }
  const counts = (path: string, list: string, state: string) =>
    app.get(path, (c) => ok(c, things(c, list).filter(([, , , one]) => one === state).length))
  counts('/goods/draft/count', 'goods', 'draft')
  counts('/saler/uncomplete/order/count', 'sales', 'open')
  counts('/buyers/uncomplete/order/count', 'buyers', 'open')
  counts('/serv/order/count/unpay', 'services', 'open')

  app.get('/icorder/count/matched', (c) => {
    const person = world.who(c)
    const matched = world
      .part(trades)
      .filter((trade) => trade.order.state_order === 2 && person && sideOf(trade, person) === 'seller')
    return ok(c, matched.length)
  })

  const lists = (path: string, may: (person: Person) => boolean, list = '') =>
    app.get(path, (c) => {
      const person = world.who(c)
      if (person && may(person))
        return ok(
          c,
          things(c, list).map(([, , name]) => ({ name })),
        )
      return c.json({ response_status: 'NO_ROLE', message: '您没有权限查看' })
    })
  const inCompany = ({ company }: Person) => !!company
  lists('/goods/list', inCompany, 'goods')
  lists('/saler/order/list', inCompany, 'sales')
  lists('/buyers/list', inCompany, 'buyers')
  lists('/serv/order/index', inCompany, 'services')
  lists('/ic/list', ({ roles }) => roles.includes(9))
}
