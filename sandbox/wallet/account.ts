import type { Context, Hono } from 'hono'
import { feeOf } from '../../src/common/bank/result'
import type { Movement } from '../../src/wallet/statements/movement'
import { confirmTransaction, resultOf, startTransaction, type Transaction, transactionOf } from '../world/bank'
import { isOpen, trades } from '../world/orders'
import {
  type Account,
  type Card,
  holderOf,
  moneyOutsideAccounts,
  moveMoney,
  type Purse,
  purseOf,
} from '../world/purses'
import { ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Fee for a withdrawal in fen, indexed by the company's `org_type` (1: enterprise, 2: individual business). */
const WITHDRAWAL_FEES = [0, 200, 25]

interface Holder {
  person: Person
  purse: Purse
  account: Account
}

/**
 * Calls `run` with the e-account of the user's company (its account at the partner bank). Refuses users who have none.
 */
const withAccount = (c: Context, world: World, run: (holder: Holder) => Response): Response =>
  withSignedIn(c, world, (person) => {
    const purse = purseOf(world, holderOf(person))
    const { account } = purse
    return account ? run({ person, purse, account }) : refuseWith(c, '尚未开通电子账户')
  })

const findBoundCard = ({ cards }: Purse, bindingTxSN: unknown): Card | undefined =>
  cards.find((card) => card.bindingTxSN === bindingTxSN && card.status === '30')

const isAmount = (fen: unknown): fen is number => Number.isSafeInteger(fen) && Number(fen) > 0

/** Routes for the e-account: balance, top-ups by card, withdrawals, and moving the deposit back to the balance. */
export function eAccountRoutes(app: Hono, world: World): void {
  app.get('/zjpay/eaccount', (c) => {
    const person = world.personOf(c)
    return ok(c, person && purseOf(world, holderOf(person)).account)
  })

  app.post('/zjpay/unfreeze/deposit', (c) =>
    withAccount(c, world, ({ person, account }) => {
      const live = world.data(trades).some((trade) => trade.order.id_saler === holderOf(person) && isOpen(trade))
      if (live) return refuseWith(c, '您还有未完成的销售订单，保证金暂不能解冻')
      moveMoney(world, account.deposit, [account, 'deposit'], [account, 'balance'])
      return ok(c, { deposit: account.deposit })
    }),
  )

  app.post('/zjpay/deposit', async (c) => {
    const fields = await requestFieldsOf(c)
    return withAccount(c, world, (holder) => {
      const started = topUp(world, holder, fields)
      return typeof started === 'string' ? refuseWith(c, started) : ok(c, resultOf(started))
    })
  })
  app.post('/zjpay/query/dw/:txSN/4641', (c) =>
    withAccount(c, world, () => {
      const transaction = transactionOf(world, c.req.param('txSN'))
      return ok(c, transaction ? resultOf(transaction) : { code: '-1' })
    }),
  )
  /** Checks the SMS code for a top-up, or for an order that is paid by card. */
  app.on('POST', ['/zjpay/deposit/sms', '/zjpay/pay/sms'], async (c) => {
    const { txSN, id, smsCode } = await requestFieldsOf(c)
    return withSignedIn(c, world, () => {
      const transaction = transactionOf(world, txSN ?? id)
      if (!transaction) return refuseWith(c, '交易不存在')
      const refused = confirmTransaction(world, transaction, smsCode)
      return refused ? refuseWith(c, refused) : ok(c, resultOf(transaction))
    })
  })

  app.post('/zjpay/withdraw', async (c) => {
    const fields = await requestFieldsOf(c)
    return withAccount(c, world, (holder) => {
      const entry = withdraw(world, holder, fields)
      return typeof entry === 'string'
        ? refuseWith(c, entry)
        : ok(c, { code: '2000', status: '20', id: entry.id, message: '' })
    })
  })
}

/** Tops up the e-account from a card. The fee comes on top of `amount`, and the statement shows the sum. */
function topUp(
  world: World,
  { person, purse, account }: Holder,
  fields: Record<string, unknown>,
): Transaction | string {
  const { type, amount, servFee, bindingTxSN, paymentWay } = fields
  const card = findBoundCard(purse, bindingTxSN)
  if (person.company?.org_type !== 2) return '公账卡实名用户充值需前往PC版进行！'
  if (!card || paymentWay !== '10') return '请选择已绑定的银行卡'
  if (!isAmount(amount) || servFee !== feeOf(amount, '10')) return '充值金额或手续费有误'
  const last = purse.topUps[0]
  if (last?.status === '20') return '上一笔充值正在处理中，请稍后再试'
  if (last?.status === '21') last.status = '50'

  const id = world.newId()
  const entry: Movement = {
    id,
    txSN: `CZ${id}`,
    createTime: world.now(),
    amount: amount + servFee,
    servFee,
    status: '10',
    type: type === 1 ? 1 : 0,
    paymentWay: '10',
    bindingTxSN: card.bindingTxSN,
  }
  purse.topUps.unshift(entry)
  const pocket = type === 1 ? 'deposit' : 'balance'
  const settle = () => {
    moveMoney(world, amount, [world.data(moneyOutsideAccounts), 'cards'], [account, pocket])
    return ''
  }
  return startTransaction(world, { entry, card, slow: true, settle })
}

/**
 * Withdraws money to a card. `amount` includes the fee. If the card's bank refuses the transfer, the money returns to
 * the balance.
 */
function withdraw(
  world: World,
  { person, purse, account }: Holder,
  fields: Record<string, unknown>,
): Movement | string {
  const { amount, bindingTxSN } = fields
  const card = findBoundCard(purse, bindingTxSN)
  const servFee = WITHDRAWAL_FEES[person.company!.org_type]!
  if (!card) return '请选择已绑定的银行卡'
  if (!isAmount(amount) || amount <= servFee) return '提现金额有误'
  const bank = world.data(moneyOutsideAccounts)
  if (!moveMoney(world, amount, [account, 'balance'], [bank, 'cards'])) return '账户余额不足'

  const entry: Movement = {
    id: world.newId(),
    createTime: world.now(),
    amount: amount - servFee,
    servFee,
    status: '20',
    bindingTxSN: card.bindingTxSN,
  }
  purse.withdrawals.unshift(entry)
  world.after(8_000, () => {
    entry.status = card.closed ? '40' : '30'
    if (card.closed) moveMoney(world, amount, [bank, 'cards'], [account, 'balance'])
    else moveMoney(world, servFee, [bank, 'cards'], [bank, 'platform'])
  })
  return entry
}
