import type { BankResult } from '../../src/common/bank/result'
import type { Movement } from '../../src/wallet/statements/movement'
import type { Card } from './purses'
import type { SentCode, World } from './world'

/**
 * A payment or top-up at the partner bank. Its `entry.status` is "21" (waiting for the SMS code), "20" (in progress), "30" (done),
 * "40" (failed) or "50" (closed).
 */
export interface Transaction {
  entry: Movement
  message: string
  code?: SentCode
  /** Number of wrong codes that the user has entered. */
  wrong: number
  card?: Card
  /** Makes the transaction take some seconds even if its amount is below `LARGE_AMOUNT`. */
  slow?: boolean
  /** Moves the money. Returns an error text if that fails, otherwise ''. */
  settle: () => string
}

const CODE_VALID_MS = 5 * 60_000
const MAX_TRIES = 3
/** From this amount on, in fen, the bank needs some seconds for a transaction. */
const LARGE_AMOUNT = 100_000

const transactions = () => new Map<string, Transaction>()

export const transactionOf = (world: World, id: unknown): Transaction | undefined =>
  world.data(transactions).get(String(id))

/** Converts a transaction to the record that the app expects as `data` of a response. */
export const resultOf = ({ entry, message }: Transaction): BankResult => ({
  code: '2000',
  status: entry.status,
  message,
  paymentWay: entry.paymentWay,
  id: entry.id,
  txSN: entry.txSN,
})

/** Starts a transaction. A card transaction first waits for an SMS code, sent to the phone number that the card's bank knows. */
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

/**
 * Checks the SMS code that the user has typed, and then processes or ends the transaction; `entry.status` shows the result. Returns
 * an error text if the transaction stays as it was, for example after a first wrong code, otherwise ''.
 */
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
