import { expect, test } from 'vitest'
import { agree, answerProposal, proposalOf } from './bargains'
import { enquiries } from './enquiries'
import { seedEnquiries } from './first_enquiries'
import { createOrder } from './order_transitions'
import { World } from './world'

/** Creates an order with a counter-offer at `percent` % of the quoted price. */
function propose(percent: number) {
  const world = new World()
  seedEnquiries(world)
  const quotation = world
    .data(enquiries)
    .quotations.find(
      ({ id_company, ltm_expired, list }) => id_company !== 2102 && ltm_expired > world.now() && list[1],
    )!
  const [, tier] = quotation.list
  const price = Math.round((tier!.price * percent) / 100)
  const quantity = Number(tier!.min_qty)
  const to = { uname: '林晓航', phone: '13800007704', address: '科技园二路 8 号', id_division: '440305' }
  const bargain = proposalOf(quotation, price, quantity)
  const trade = createOrder(world, { buyer: world.person('buyer'), quotation, quantity, to, bargain })
  if (typeof trade === 'string') throw new Error(trade)
  return { world, trade, offered: tier!.price, price, quantity }
}

test.each([
  ['the seller accepts a counter-offer near the quoted price', 97, 22, 0],
  ['the seller answers a low counter-offer with the average of both prices', 80, 22, 90],
  ['the seller leaves a very low counter-offer unanswered', 50, 21, 0],
])('%s', (_, percent, state, agreed) => {
  const { world, trade, offered, quantity } = propose(percent)
  answerProposal(world, trade)
  const { order, bargain } = trade
  const line = order.details[0]!
  expect(order.state_order).toBe(state)
  expect(bargain!.s_price).toBe(agreed ? Math.round((offered * agreed) / 100) : 0)
  expect(order.money_order).toBe(Math.floor((line.price * quantity) / 100))
})

test('a counter-offer is accepted only once, and only with a valid price and quantity', () => {
  const { world, trade, price, quantity } = propose(90)
  for (const [money, pieces] of [
    [0, quantity],
    [price, 0],
    [price, 1.5],
    [NaN, quantity],
    [price, 1e12],
  ] as const)
    expect(agree(world, trade, money, pieces)).not.toBe('')
  expect(trade.order.state_order).toBe(21)
  expect(agree(world, trade, price, quantity)).toBe('')
  expect(agree(world, trade, price, quantity)).not.toBe('')
})
