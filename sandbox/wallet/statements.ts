import type { Context, Hono } from 'hono'
import type { Movement } from '../../src/wallet/statements/movement'
import { payments } from '../world/payments'
import { holderOf, purseOf } from '../world/purses'
import { ok, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Routes for the statements of the e-account: payments, income, top-ups and withdrawals in a period. */
export function statementRoutes(app: Hono, world: World): void {
  const list = (path: string, read: (holder: number, type: unknown) => Movement[]) =>
    app.post(path, async (c: Context) => {
      const { currentPage, pageSize, ltmStart, ltmEnd, type } = await requestFieldsOf(c)
      return withSignedIn(c, world, (person) => {
        const size = Number(pageSize) || 7
        const page = Number(currentPage) || 1
        const found = read(holderOf(person), type).filter(
          ({ createTime }) => createTime >= Number(ltmStart) && createTime < Number(ltmEnd),
        )
        return ok(c, {
          currentPage: page,
          totalPage: Math.ceil(found.length / size),
          totalCount: found.length,
          list: found.slice((page - 1) * size, page * size),
        })
      })
    })

  const side = (who: 'payer' | 'payee') => (holder: number, type?: unknown) =>
    world
      .data(payments)
      .filter((payment) => payment[who] === holder && (!type || payment.entry.type === type))
      .map(({ entry }) => entry)
  list('/zjpay/payment/list/1', side('payer'))
  list('/zjpay/payment/list/2', side('payee'))
  list('/zjpay/deposit/list', (holder) => purseOf(world, holder).topUps)
  list('/zjpay/withdraw/list', (holder) => purseOf(world, holder).withdrawals)

  /** Returns the refund of a payment. Despite its path, this request refunds nothing. */
  app.post('/zjpay/refund/:id', (c) =>
    withSignedIn(c, world, (person) => {
      const payment = world.data(payments).find(({ entry }) => String(entry.id) === c.req.param('id'))
      const holder = holderOf(person)
      if (!payment || ![payment.payer, payment.payee].includes(holder)) return refuseWith(c, '交易不存在')
      return ok(c, payment.refund)
    }),
  )
}
