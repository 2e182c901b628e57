import type { BankResult } from '../../src/common/bank/result'
import type { Movement } from '../../src/wallet/statements/movement'
import type { Card } from './purses'
import type { SentCode, World } from './world'

/** A payment or a top-up that the partner bank works on: "21" until the code has come, "20" for a moment, then "30". */
export interface Transaction {
  entry: Movement
  message: string
  code?: SentCode
  wrong: number
  card?: Card
  /** The bank takes a moment, however small the amount. */
  slow?: boolean
  /** Moves the money. A text says why it could not. */
  settle: () => string
}

const VALID = 5 * 60_000
const TRIES = 3
/** In fen: from here on the bank takes a moment. */
const LARGE = 100_000

const transactions = () => new Map<string, Transaction>()

export const transactionOf = (world: World, id: unknown): Transaction | undefined =>
  world.data(transactions).get(String(id))

/** What the client reads in `data`. */
export const resultOf = ({ entry, message }: Transaction): BankResult => ({
  code: '2000',
  status: entry.status,
  message,
  paymentWay: entry.paymentWay,
  id: entry.id,
  txSN: entry.txSN,
})

/** Starts a movement. By a card it waits for the code that goes to the telephone known at the card's bank. */
export function startTransaction(
  world: World,
  given: Pick<Transaction, 'entry' | 'card' | 'slow' | 'settle'>,
): Transaction {
  const transaction: Transaction = { ...given, message: '', wrong: 0 }
  const { entry, card } = transaction
  world.data(transactions).set(String(entry.txSN ?? entry.id), transaction)
  if (card) {
    entry.status = '21'
    transaction.code = world.sendCode(card.bankPhoneNumber, 'bank')
  } else work(world, transaction)
  return transaction
}

/** The code has been typed. A text refuses it, and leaves the transaction as it was. */
export function confirmTransaction(world: World, transaction: Transaction, typed: unknown): string {
  const { entry, card, code } = transaction
  if (entry.status !== '21' || !code) return '该笔交易无需验证码'
  if (world.now() - code.at > VALID) end(transaction, '50', '短信验证码已过期，请重新发起')
  else if (String(typed) !== code.code) {
    if (++transaction.wrong < TRIES) return '短信验证码错误'
    end(transaction, '50', '短信验证码错误次数过多，请重新发起')
  } else if (card?.limit && entry.amount > card.limit) end(transaction, '40', '超出该银行卡的单笔支付限额')
  else work(world, transaction)
  return ''
}

function work(world: World, transaction: Transaction): void {
  const finish = () => {
    const wrong = transaction.settle()
    end(transaction, wrong ? '40' : '30', wrong)
  }
  if (!transaction.slow && transaction.entry.amount < LARGE) return finish()
  end(transaction, '20', '银行处理中')
  world.after(4_000, finish)
}

function end(transaction: Transaction, status: string, message: string): void {
  transaction.entry.status = status
  transaction.message = message
}
