import type { BankCard } from '../../src/common/bank/api'
import type { Movement } from '../../src/wallet/statements/movement'
import { type Coins, newCoins } from './coins'
import type { Person, World } from './world'

/** The partner bank's e-account, in fen. */
export interface Account {
  balance: number
  deposit: number
  /** Paid by buyers, and not yet the seller's own. */
  frozenAmount: number
  /** "12" of an enterprise, "13" of an individual business. */
  userType: string
}

export interface Card extends BankCard {
  /** In fen: its bank refuses quick payments above it. */
  limit?: number
  /** Closed at its bank since it was bound: what is sent there comes back. */
  closed?: boolean
}

/** What a company owns; who has no company has a purse of his own. How orders are paid stands in `payments.ts`. */
export interface Purse {
  account?: Account
  coins: Coins
  cards: Card[]
  /** Newest first. */
  topUps: Movement[]
  withdrawals: Movement[]
}

const purses = () => new Map<number, Purse>()

/** Whose purse somebody uses. Ids of companies and people never meet. */
export const holderOf = ({ company, user }: Person): number => company?.company_id ?? user.id

export function purseOf(world: World, holder: number): Purse {
  const all = world.data(purses)
  const known = all.get(holder) ?? { coins: newCoins(0), cards: [], topUps: [], withdrawals: [] }
  all.set(holder, known)
  if (!known.account && world.companies.has(holder)) {
    const userType = world.companies.get(holder)!.org_type === 2 ? '13' : '12'
    known.account = { balance: 0, deposit: 0, frozenAmount: 0, userType }
  }
  return known
}

/** The e-account of a company. */
export function accountOf(world: World, company: number): Account {
  const { account } = purseOf(world, company)
  if (!account) throw new Error(`${company} has no e-account`)
  return account
}

/** What lies outside the e-accounts: together with them it always adds up to nothing. */
export const moneyOutsideAccounts = () => ({ cards: 0, platform: 0 })

type Place<Pocket extends string> = [Record<Pocket, number>, Pocket]

/** The one way in which money moves: what leaves one place arrives at the other. False when there isn't enough. */
export function moveMoney<From extends string, To extends string>(
  world: World,
  fen: number,
  [from, pocket]: Place<From>,
  [to, other]: Place<To>,
): boolean {
  if (!Number.isSafeInteger(fen) || fen < 0) throw new Error(`${fen} is no amount of fen`)
  const endless = (from as object) === world.data(moneyOutsideAccounts)
  if (!endless && from[pocket] < fen) return false
  from[pocket] -= fen
  to[other] += fen
  return true
}

/** In fen: who holds less may not quote. */
export const LEAST_DEPOSIT = 500_000

/** Money arrives from outside, as when an enterprise tops its account up on the PC site. */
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
