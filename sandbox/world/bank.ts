import type { BankResult } from '../../src/common/bank/result'
import type { Movement } from '../../src/wallet/statements/movement'
import type { Card } from './purses'
import type { SentCode, World } from './world'

/** A payment or top-up at the partner bank. Its `entry.status`: "21" waits for the SMS code, "20" in progress, "30" done. */
export interface Transaction {
  entry: Movement
  message: string
  code?: SentCode
  /** Number of wrong codes that the user has entered. */
  wrong: number
  card?: Card
  /** The bank needs some seconds for the transaction even if the amount is small. */
  slow?: boolean
  /** Moves the money. Returns the reason if that fails, otherwise an empty text. */
  settle: () => string
}

const CODE_VALID_MS = 5 * 60_000
const MAX_TRIES = 3
/** Smallest amount for which the bank needs some seconds, in fen. */
const LARGE_AMOUNT = 100_000

const transactions = () => new Map<string, Transaction>()

export const transactionOf = (world: World, id: unknown): Transaction | undefined =>
  world.data(transactions).get(String(id))

/** Returns a transaction as the app gets it in a response's `data`. */
export const resultOf = ({ entry, message }: Transaction): BankResult => ({
  code: '2000',
  status: entry.status,
  message,
  paymentWay: entry.paymentWay,
  id: entry.id,
  txSN: entry.txSN,
})

/** Starts a transaction. With a card, it first waits for an SMS code, which goes to the phone that the card's bank knows. */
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
  } else processAtBank(world, transaction)
  return transaction
}

/** Checks the SMS code of a transaction. Returns an error text if its status stays the same; otherwise it goes on or ends. */
export function confirmTransaction(world: World, transaction: Transaction, typed: unknown): string {
  const { entry, card, code } = transaction
  if (entry.status !== '21' || !code) return '该笔交易无需验证码'
  if (world.now() - code.at > CODE_VALID_MS) setStatus(transaction, '50', '短信验证码已过期，请重新发起')
  else if (String(typed) !== code.code) {
    if (++transaction.wrong < MAX_TRIES) return '短信验证码错误'
    setStatus(transaction, '50', '短信验证码错误次数过多，请重新发起')
  } else if (card?.limit && entry.amount > card.limit) setStatus(transaction, '40', '超出该银行卡的单笔支付限额')
  else processAtBank(world, transaction)
  return ''
}

function processAtBank(world: World, transaction: Transaction): void {
  const finish = () => {
    const fault = transaction.settle()
    setStatus(transaction, fault ? '40' : '30', fault)
  }
  if (!transaction.slow && transaction.entry.amount < LARGE_AMOUNT) return finish()
  setStatus(transaction, '20', '银行处理中')
  world.after(4_000, finish)
}

function setStatus(transaction: Transaction, status: string, message: string): void {
  transaction.entry.status = status
  transaction.message = message
}
