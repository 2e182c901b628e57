/*
 * Keeps paid consulting fees in the world's data and answers read requests about a company's
 * money. A fee enters through `bookFee` once its bill is paid and comes out in `/payment/list`,
 * merged with paid services. Deposits and their movements are only read here, and are joined with
 * the lot and its order when a request comes in. Each route filters by the signed-in user or his
 * company before it builds records.
 */
import type { Hono } from 'hono'
import { leadingBid } from '../../src/auction/bidding/bids'
import type { Bill, DepositMovement as ShownFlow, LogEntry } from '../../src/auction/movements/record'
import type { ConsultingFee } from '../../src/trade/payment/api'
import { HOUR } from '../world/orders'
import { ok, type Person, refuseWith, withSignedIn, type World } from '../world/world'
import { type Deposit, type DepositMovement, deposits } from './deposits'
import { mainPictureOf } from './lots'
import { auctionOrders } from './order_data'
import { services } from './service_data'

type KeptBill = Bill & { company: number }

/** Creates sample payments of consulting fees for the test user "buyer". */
function bills(world: World): KeptBill[] {
  const { company_id } = world.person('buyer').company!
  // Runs from newest to oldest, with amounts in 1/1,000 yuan: the first is 155 hours old and
  // 86,000 (86 yuan), the last 4,960 hours old and 241,000.
  return Array.from({ length: 32 }, (_, n) => ({
    id_payment: world.newId(),
    id_ref: world.newId(),
    company: company_id,
    ltm_pay: world.now() - (n + 1) * 155 * HOUR,
    type_payment: 2,
    payment_dec: '平台咨询服务费',
    money: 86_000 + n * 5_000,
  }))
}

/** Adds a paid consulting fee to the company's payments. */
export function bookFee(world: World, company: number, { id, money }: ConsultingFee, id_payment: number): void {
  const bill = { id_payment, id_ref: id, ltm_pay: world.now(), company, money }
  // `id_ref` is the id of the fee, not of the order. Adding at the front keeps the newest payment
  // first, as in the sample data.
  world.data(bills).unshift({ ...bill, type_payment: 2, payment_dec: '平台咨询服务费' })
}

/**
 * Adds the routes for a company's payments in auctions: its deposits, their payments and refunds, and its fees and
 * services.
 */
export function auctionPaymentRoutes(app: Hono, world: World): void {
  world.data(bills)
  const orders = world.data(auctionOrders)
  const lotFields = ({ lot }: Deposit) => {
    // A lot without an order finds nothing here, so its `price` becomes 0 and its `state_order`
    // stays undefined.
    const order = orders.get(lot.id_order ?? 0)
    const { id_goods_revision, name_goods, state_goods, money_unit, amount_quantifier } = lot
    const amount = lot.amount_goods
    // This is the starting price of the whole lot, comparable with `price`: 6,000 pieces starting
    // at 1,850 each give 11,100,000.
    const price_unit = lot.is_unit_price ? lot.money_start * amount : lot.money_start
    return {
      id_goods_revision,
      name_goods,
      state_goods,
      money_unit,
      amount,
      amount_quantifier,
      price_unit,
      price: order?.money_order ?? 0,
      state_order: order?.state_flow,
    }
  }
  app.get('/buyers/list/deposits', (c) =>
    withSignedIn(c, world, ({ company }) =>
      ok(
        c,
        world.data(deposits).all.flatMap((deposit) => {
          const { id_deposit, ltm_deposit_create, state_deposit } = deposit
          if (deposit.company !== company?.company_id) return []
          const url_pic = mainPictureOf(c, deposit.lot)
          return { id_deposit, ltm_deposit_create, state_deposit, url_pic, ...lotFields(deposit) }
        }),
      ),
    ),
  )

  // All three routes for movements search through this filter, so another company's movement looks
  // the same as one that doesn't exist.
  const movementsOf = ({ company }: Person) =>
    world.data(deposits).flows.filter(({ deposit }) => deposit.company === company?.company_id)
  const toRecord = ({
    id_ref,
    type,
    ltm_create,
    deposit: { id_deposit, lot, company },
  }: DepositMovement): ShownFlow => {
    // Bidders that lost also have deposit movements, but only the company with the leading bid
    // gets the order's id. The others get 0.
    const won = lot.id_order && leadingBid(lot.bids)?.id_auction === lot.numbers.get(company)
    return {
      id_ref,
      type,
      ltm_create,
      id_deposit,
      sub_type: 1,
      money: lot.money_deposit,
      id_order: won ? lot.id_order! : 0,
      id_goods_revision: lot.id_goods_revision,
      state_refund: 2,
    }
  }
  app.get('/trade/get/payments', (c) =>
    withSignedIn(c, world, (person) => {
      if (!person.company) return c.json({ response_status: 'NO_ROLE', message: '请先完成企业实名认证' })
      return ok(c, movementsOf(person).map(toRecord))
    }),
  )
  // An id that isn't a number becomes NaN, which equals no `id_ref`, so the result is undefined
  // and the route refuses the request.
  const withMovement = (run: (flow: DepositMovement) => unknown) => (person: Person, id: string) => {
    const flow = movementsOf(person).find(({ id_ref }) => id_ref === Number(id))
    return flow && run(flow)
  }
  const record = withMovement(toRecord)
  // Derives two steps from one movement, the second half an hour after the first. Type 1 is worded
  // as a refund, any other type as an incoming payment.
  const log = withMovement(({ type, ltm_create, id_ref }): LogEntry[] => [
    { ltm_create, comment: type === 1 ? '提交退款' : '收到汇款', id_ref: '0' },
    {
      ltm_create: ltm_create + HOUR / 2,
      comment: type === 1 ? '退款已到账' : '保证金匹配成功',
      id_ref: 8_000_000 + id_ref,
    },
  ])
  for (const [path, read] of [
    ['/trade/get/payment/:id', record],
    ['/trade/get/payment/logs/:id', log],
  ] as const)
    app.get(path, (c) =>
      withSignedIn(c, world, (person) => {
        const found = read(person, c.req.param('id')!)
        return found ? ok(c, found) : refuseWith(c, '流水不存在')
      }),
    )

  app.get('/payment/list', (c) =>
    withSignedIn(c, world, (person) => {
      // Services belong to the user who bought them, while fees belong to the company, so
      // colleagues share only the fees. Services without a payment id are left out.
      const served = world.data(services).flatMap((service): Bill[] => {
        const { id_serv_order: id_ref, id_payment, amount: money, ltm_create: ltm_pay } = service
        if (!id_payment || service.buyer !== person) return []
        return [{ id_payment, id_ref, type_payment: 1, money, ltm_pay }]
      })
      const others = world.data(bills).filter(({ company }) => company === person.company?.company_id)
      return ok(
        c,
        [...served, ...others].sort((a, b) => b.ltm_pay - a.ltm_pay),
      )
    }),
  )
}
