import { feeOf } from '../../src/common/bank/result'
import { isPaymentMatching, isRuled, makeStateCheck, type StateName, stateNameOf } from '../../src/trade/order/state'
import type { Movement } from '../../src/wallet/statements/movement'
import { changeCoins } from '../world/coins'
import { DAY, type Trade, trades } from '../world/orders'
import { type Payment, paymentOf, payments } from '../world/payments'
import { accountOf, moneyOutsideAccounts, moveMoney, purseOf } from '../world/purses'
import { parseTable, SELLERS } from '../world/sellers'
import type { World } from '../world/world'
import { sendCardVerification } from './cards'

/**
 * Sample bank cards. Columns: id of the owner, type (11: card of a person, 12: account of a company), bank, number,
 * account name, phone, branch, `status` (see `BankCard`), and a restriction that only the card's bank knows.
 */
const CARDS = `
2101 | 12 | 102 | 4000023809200188766 | 深圳市海图智能设备有限公司 | 13700003356 | 深圳科技园支行 | 30 |
2101 | 12 | 308 | 755918273610802      | 深圳市海图智能设备有限公司 | 13700003356 | 深圳南山支行   | 30 | closed
2102 | 12 | 105 | 44250100004300001827 | 深圳市澜朵微电子有限公司   | 13900002218 | 深圳华强北支行 | 30 |
2102 | 12 | 104 | 757968113340          | 深圳市澜朵微电子有限公司   | 13900002218 | 深圳福田支行   | 30 |
2103 | 12 | 103 | 44283001040012995    | 东莞市鸣帆电子科技有限公司 | 15900007749 | 东莞长安支行   | 18 |
2114 | 12 | 301 | 352000662018800064   | 厦门澄狸半导体有限公司     | 15700009961 | 厦门软件园支行 | 30 |
2112 | 11 | 105 | 6217003320019938046  | 吴桐                       | 15600001172 | 东莞虎门支行   | 30 |
2112 | 11 | 308 | 6214837698820417     | 吴桐                       | 15600001172 | 东莞南城支行   | 30 | limit
2112 | 11 | 103 | 6228480128551904671  | 吴桐                       | 15600001172 | 东莞厚街支行   | 30 | closed
5112 | 11 | 100 | 6221886000113302914  | 江予白                     | 15500002283 | 苏州园区支行   | 15 |
5113 | 11 | 103 | 6228480402564890018  | 夏时雨                     | 15300003394 | 杭州滨江支行   | 40 |
`

/**
 * Sample balances and deposits of e-accounts, in fen, keyed by company id. `seedWallets` adds deposits for all other
 * stores.
 */
const MONEY: Record<number, [balance: number, deposit: number]> = {
  2101: [12_864_050, 0],
  2102: [8_527_430, 500_000],
  2103: [0, 0],
  2112: [1_268_000, 800_000],
  2114: [963_520, 200_000],
}

/** Adds sample cards, balances and coins, and bank statements for the last year. */
export function seedWallets(world: World): void {
  for (const row of parseTable(CARDS)) {
    const [holder, type, bankID, number, name, phone, branch, status, secret] = row as string[]
    const purse = purseOf(world, Number(holder))
    const card = {
      bindingTxSN: `BD${80_000 + Number(number!.slice(-4))}`,
      bankAccountName: name!,
      bankAccountNumber: number!,
      bankAccountType: type!,
      bankCardType: 10,
      bankID: bankID!,
      branchName: branch!,
      bankPhoneNumber: phone!,
      credentialNumber: `44030119880${phone!.slice(-6)}1`,
      bindingWay: type === '12' ? 20 : 10,
      status: status!,
      limit: secret === 'limit' ? 500_000 : undefined,
      closed: secret === 'closed',
    }
    purse.cards.push(card)
    if (['15', '18'].includes(status!)) sendCardVerification(world, card)
  }

  const bank = world.data(moneyOutsideAccounts)
  for (const { company_id, level } of SELLERS) MONEY[company_id] ??= [0, level > 1 ? 2_000_000 : 500_000]
  for (const [holder, [balance, deposit]] of Object.entries(MONEY)) {
    const account = accountOf(world, Number(holder))
    moveMoney(world, balance, [bank, 'cards'], [account, 'balance'])
    moveMoney(world, deposit, [bank, 'cards'], [account, 'deposit'])
  }

  const booked = world.data(payments)
  booked.push(...world.data(trades).flatMap((trade) => pastPaymentsOf(world, trade)))
  booked.sort((a, b) => b.entry.createTime - a.entry.createTime)
  addMonthlyTransfers(world, 2101, 3)
  addMonthlyTransfers(world, 2102, 5)
  addYearOfMovements(world, 2112)
  seedCoins(world)
}

/**
 * Status of the payment for an order that was cancelled or failed, keyed by the order's state. 40: failed, 50: closed,
 * 60: refund in progress, 70: refunded, 80: unconfirmed. The payments for all other orders are done (30).
 */
const PAYMENT_STATUS: Partial<Record<StateName, string>> = {
  unpayable: '40',
  lapsed: '50',
  cancelledByPlatform: '80',
  returned: '70',
  late: '70',
  cancelledByBuyer: '70',
  cancelledBySeller: '60',
}

/**
 * Returns the entries about an old order for the bank statements: its payment, and the penalty if the seller had to pay
 * one. These entries change no balance.
 */
function pastPaymentsOf(world: World, { order, log, ruling }: Trade): Payment[] {
  const { id_order, id_buyer, id_saler, money_order, serv_fee, forfeit } = order
  const status = ruling?.refund_to === 1 ? '70' : (PAYMENT_STATUS[stateNameOf(order)!] ?? '30')
  const paidAt = log.find(isPaymentMatching)?.ltm_create ?? log.at(-1)!.ltm_create
  const endedAt = log.at(-1)!.ltm_create
  const entry = (fen: number, more: Partial<Movement>): Movement => ({
    id: world.newId(),
    createTime: paidAt,
    amount: fen,
    splitAmount: fen,
    status,
    paymentWay: '00',
    ...more,
  })
  const past: Payment[] = []
  const paid = !makeStateCheck('unpaid', 'proposed', 'agreed')(order) && order.type_pay !== 1
  if (paid && !paymentOf(world, id_order)) {
    const splitAmount = money_order - serv_fee
    past.push({
      payer: id_buyer,
      payee: id_saler,
      entry: entry(money_order, { type: 1, remark: '订单支付', orderNo: id_order, splitAmount }),
      refund: ['60', '70'].includes(status) ? { amount: money_order, splitAmount, createTime: endedAt } : undefined,
      released: true,
    })
  }
  if (forfeit) {
    const short = isRuled(order) // example of a failed penalty: the deposit was too low after an arbitration
    const failed = short ? { status: '40', failedMsg: '保证金余额不足' } : { status: '30' }
    const taken = entry(forfeit, {
      type: 4,
      remark: '保证金扣款',
      orderNo: `dct${id_order}`,
      createTime: endedAt,
      ...failed,
    })
    past.push({ payer: id_saler, payee: id_buyer, entry: taken })
  }
  return past
}

/**
 * Adds a year of statement entries for an enterprise: each month a bank transfer into its e-account, and a withdrawal.
 */
function addMonthlyTransfers(world: World, holder: number, day: number): void {
  const purse = purseOf(world, holder)
  const bindingTxSN = purse.cards.at(-1)!.bindingTxSN
  for (let month = 0; month < 12; month++) {
    const createTime = world.now() - (month * 30 + day) * DAY
    const id = world.newId()
    purse.topUps.push({
      id,
      txSN: `CZ${id}`,
      createTime,
      amount: 5_000_000 + month * 350_000,
      servFee: 0,
      type: 3,
      status: month === 4 ? '80' : '30',
    })
    purse.withdrawals.push({
      id: world.newId(),
      createTime: createTime - 9 * DAY,
      amount: 1_999_800 + month * 120_000,
      servFee: 200,
      status: month === 2 ? '40' : '30',
      bindingTxSN,
    })
  }
}

/**
 * Adds a year of statement entries, newest first: about 250 withdrawals and twice as many top-ups. The successful ones
 * add up to today's balance.
 */
function addYearOfMovements(world: World, holder: number): void {
  const { account, cards, topUps, withdrawals } = purseOf(world, holder)
  const { bindingTxSN } = cards[0]!
  let { balance, deposit } = account!
  const odd = ['30', '20', '21', '40', '50', '60', '70', '80', '10']
  for (let n = 0; n < 760; n++) {
    const createTime = Math.round(world.now() - (n + 0.4) * 0.47 * DAY)
    const id = world.newId()
    const status = n % 40 < 27 && n < 27 ? odd[Math.floor(n / 3)]! : n % 61 === 0 ? '40' : '30'
    const amount = 20_000 + ((n * 7_919) % 131) * 1_000
    const intoDeposit = n % 90 === 46 && deposit >= 100_000
    const fits = intoDeposit || balance >= amount
    if (n % 3 && (fits || status !== '30')) {
      const fen = intoDeposit ? 100_000 : amount
      const servFee = feeOf(fen, '10')
      topUps.push({
        id,
        txSN: `CZ${id}`,
        createTime,
        amount: fen + servFee,
        servFee,
        status,
        type: intoDeposit ? 1 : 0,
        paymentWay: '10',
        bindingTxSN,
      })
      if (status === '30' && intoDeposit) deposit -= fen
      else if (status === '30') balance -= fen
    } else {
      const asked = amount * 2
      withdrawals.push({ id, createTime, amount: asked - 25, servFee: 25, status, bindingTxSN })
      if (['30', '20'].includes(status)) balance += asked
    }
  }
}

/** Sample entries for the log of coins. Columns: kind (`val_desc`), description, and amount in 1/1,000 yuan. */
const COIN_CHANGES = parseTable(`
5  | 商品刷新 12 条             | -6000
31 | 推广邮件发送 320 封        | -16000
9  | 型号置顶 STM32F103C8T6     | -45500
6  | 微信充值                   | 300000
7  | 分类标签“单片机”30 天      | -90000
1  | 现场拍卖：代拍照           | -60000
10 | 置顶竞价未中，退回         | 45500
20 | 价格指数查询               | -1250
11 | 拍卖陪同服务               | -120000
5  | 商品刷新 3 条              | -1500
31 | 推广邮件发送 85 封         | -4250
12 | 邮件未送达，退回           | 700
99 | 平台活动赠送               | 8800
`)

function seedCoins(world: World): void {
  const fill = (holder: number, money: number, rows: number) => {
    const { coins } = purseOf(world, holder)
    const changes = Array.from({ length: rows }, (_, n) => COIN_CHANGES[n % COIN_CHANGES.length]!)
    const before = money - changes.reduce((sum, [, , change]) => sum + Number(change), 0)
    const at = (n: number) => world.now() - (rows - n + 0.3) * 2.6 * DAY
    const rowsOfAll = [['6', '微信充值', before] as const, ...changes]
    for (const [n, [kind, desc, change]] of rowsOfAll.entries()) {
      const done = changeCoins(world, coins, Number(change), { val_desc: Number(kind), desc: desc! }, at(n))
      if (!done) throw new Error(`the coins of ${holder} don't add up`)
    }
  }
  fill(2101, 320_000, 66)
  fill(2102, 1_260_500, 110)
  fill(2112, 286_120, 20)
  const own = (holder: number, money: number) =>
    changeCoins(world, purseOf(world, holder).coins, money, { val_desc: 6, desc: '微信充值' }, world.now() - 200 * DAY)
  own(5101, 68_505)
  own(5103, 50_000)
  own(5106, 12_000)
  own(5115, 8_400)
  purseOf(world, 5103).coins.state = 1
}
