/*
 * Checks how money moves through the life of an order: payment, payout, refund and penalty. Each
 * test calls `begin` for a fresh world with funded accounts, so no state passes between tests.
 * Delayed steps need no real waiting, because `setClock` runs the jobs that are due before it
 * returns. Each test ends by checking that no fen appeared or vanished.
 */
import { expect, test, vi } from 'vitest'
import { confirmTransaction, transactionOf } from './bank'
import { forfeitDeposit, paymentOf, payOrder, payOutSeller, refundOrder } from './payments'
import { accountOf, type Card, moneyOutsideAccounts, moveMoney, purseOf } from './purses'
import { World } from './world'

/**
 * Both must be ids of companies in `World`, because `accountOf` throws for a holder without an
 * e-account.
 */
const [BUYER, SELLER] = [2101, 2102]

function begin() {
  const world = new World()
  const bank = world.data(moneyOutsideAccounts)
  const [buyer, seller] = [accountOf(world, BUYER), accountOf(world, SELLER)]
  moveMoney(world, 500_000, [bank, 'cards'], [buyer, 'balance'])
  moveMoney(world, 30_000, [bank, 'cards'], [seller, 'deposit'])
  // `payOrder` accepts only a bound card with status "30".
  purseOf(world, BUYER).cards.push({ bindingTxSN: 'C1', bankPhoneNumber: '138', status: '30' } as Card)
  const order = (id_order: number, amount: number) => ({ id_order, payer: BUYER, payee: SELLER, amount, serv_fee: 99 })
  // Starts at 0: `cards` is -530,000 after the two top-ups, which balances 500,000 and 30,000.
  const total = () => bank.cards + bank.platform + buyer.balance + seller.balance + seller.deposit + seller.frozenAmount
  return { world, bank, buyer, seller, order, total }
}

test('an order can be paid only once, and the seller gets its money less the fee', () => {
  const { world, bank, buyer, seller, order, total } = begin()
  const paid = vi.fn()
  payOrder(world, order(1, 9_900), { paymentWay: '00' }, paid)
  expect(paid).toHaveBeenCalledOnce()
  expect(payOrder(world, order(1, 9_900), { paymentWay: '00' }, paid)).toContain('请勿重复支付')
  expect([buyer.balance, seller.frozenAmount]).toEqual([490_100, 9_900])
  expect([payOutSeller(world, 1), payOutSeller(world, 1), refundOrder(world, 1)]).toEqual([true, false, false])
  // The fee of 99 goes to the platform, and 9,900 - 99 = 9,801 to the seller.
  expect([seller.balance, seller.frozenAmount, bank.platform]).toEqual([9_801, 0, 99])
  expect(total()).toBe(0)
})

test('a card payment needs the SMS code, and with a large amount it takes some seconds', () => {
  const { world, seller, order, total } = begin()
  const paid = vi.fn()
  payOrder(world, order(2, 200_000), { paymentWay: '10', bindingTxSN: 'C1' }, paid)
  const entry = paymentOf(world, 2)!.entry
  const transaction = transactionOf(world, entry.id)!
  expect(entry.status).toBe('21')
  expect(confirmTransaction(world, transaction, '000000')).toBe('短信验证码错误')
  expect(confirmTransaction(world, transaction, world.codes[0]!.code)).toBe('')
  expect([entry.status, seller.frozenAmount]).toEqual(['20', 0])
  // Status "20" isn't one that `payOrder` lets a buyer retry, so a second attempt fails although
  // the seller has no money yet.
  expect(payOrder(world, order(2, 200_000), { paymentWay: '00' }, paid)).toContain('请勿重复支付')
  world.setClock(world.now() + 5_000)
  expect([entry.status, seller.frozenAmount, paid.mock.calls.length]).toEqual(['30', 200_000, 1])
  expect(total()).toBe(0)
})

test('a refund goes back to the balance, and a penalty is paid only if the deposit covers it', () => {
  const { world, buyer, seller, order, total } = begin()
  payOrder(world, order(3, 50_000), { paymentWay: '00' }, () => {})
  expect(refundOrder(world, 3, 20_000)).toBe(true)
  expect([paymentOf(world, 3)!.entry.status, buyer.balance]).toEqual(['60', 450_000])
  world.setClock(world.now() + 6_000)
  expect([paymentOf(world, 3)!.entry.status, buyer.balance]).toEqual(['70', 470_000])
  payOutSeller(world, 3)
  // 50,000 - 20,000 refunded - 99 fee = 29,901.
  expect([seller.balance, seller.frozenAmount]).toEqual([29_901, 0])
  // The deposit of 30,000 covers one penalty of 25,000. The remaining 5,000 can't cover another.
  expect([forfeitDeposit(world, order(3, 25_000)), forfeitDeposit(world, order(3, 25_000))]).toEqual([true, false])
  expect([seller.deposit, buyer.balance]).toEqual([5_000, 495_000])
  expect(total()).toBe(0)
})
