import type { BankCard } from '../../src/common/bank/api'
import type { Movement } from '../../src/wallet/statements/movement'
import { type Coins, newCoins } from './coins'
import type { Person, World } from './world'

/** A company's e-account at the partner bank. Amounts are in fen. */
export interface Account {
  balance: number
  deposit: number
  /** Money that buyers have paid for orders and that isn't released to the seller yet. */
  frozenAmount: number
  /** Kind of company: "12" enterprise, "13" individual business. */
  userType: string
}

export interface Card extends BankCard {
  /** Highest amount of one payment that the card's bank accepts, in fen. */
  limit?: number
  /** The card was closed at its bank after it was bound. Withdrawals to it fail, and the money returns. */
  closed?: boolean
}

/** E-account, coins and bank cards of a company, or of a user without a company. Payments for orders are in `payments.ts`. */
export interface Purse {
  account?: Account
  coins: Coins
  cards: Card[]
  /** Top-ups and withdrawals of the e-account, the newest first. */
  topUps: Movement[]
  withdrawals: Movement[]
}

const purses = () => new Map<number, Purse>()

/** Returns the id under which a user trades: his company's id, or his user id if he has no company. The two never overlap. */
export const holderOf = ({ company, user }: Person): number => company?.company_id ?? user.id

export function purseOf(world: World, holder: number): Purse {
  const all = world.data(purses)
  const purse = all.get(holder) ?? { coins: newCoins(0), cards: [], topUps: [], withdrawals: [] }
  all.set(holder, purse)
  if (!purse.account && world.companies.has(holder)) {
    const userType = world.companies.get(holder)!.org_type === 2 ? '13' : '12'
    purse.account = { balance: 0, deposit: 0, frozenAmount: 0, userType }
  }
  return purse
}

export function accountOf(world: World, company: number): Account {
  const { account } = purseOf(world, company)
  if (!account) throw new Error(`${company} has no e-account`)
  return account
}

/** Money outside the e-accounts, in fen. `cards` can be negative: this money and all e-accounts always add up to 0. */
export const moneyOutsideAccounts = () => ({ cards: 0, platform: 0 })

type Place<Pocket extends string> = [Record<Pocket, number>, Pocket]

/** Moves money between two accounts. Returns false if there isn't enough. Every change of an e-account must use this function. */
export function moveMoney<From extends string, To extends string>(
  world: World,
  fen: number,
  [from, pocket]: Place<From>,
  [to, other]: Place<To>,
): boolean {
  if (!Number.isSafeInteger(fen) || fen < 0) throw new Error(`${fen} is no amount of fen`)
  const isUnlimited = (from as object) === world.data(moneyOutsideAccounts)
  if (!isUnlimited && from[pocket] < fen) return false
  from[pocket] -= fen
  to[other] += fen
  return true
}

/** Least deposit with which a store may send quotations, in fen. */
export const LEAST_DEPOSIT = 500_000

/** Tops up an e-account as if the company had done so on the PC website, and adds the top-up to its statement. */
export function payIn(world: World, holder: number, pocket: 'balance' | 'deposit', amount: number): void {
  const { topUps, cards } = purseOf(world, holder)
  moveMoney(world, amount, [world.data(moneyOutsideAccounts), 'cards'], [accountOf(world, holder), pocket])
  const id = world.newId()
  topUps.unshift({
    id,
    txSN: `CZ${id}`,
    createTime: world.now(),
    amount,
    servFee: 0,
    status: '30',
    type: pocket === 'deposit' ? 1 : 3,
    bindingTxSN: cards[0]?.bindingTxSN,
  })
}
