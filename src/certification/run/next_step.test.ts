import { expect, test } from 'vitest'
import type { NamedCard } from '../../common/bank/api'
import { type KnownFacts, nextStep } from './next_step'

const card = (status: string) => ({ status }) as NamedCard
const company = (sign_status?: number) => ({ company_id: 7, sign_status })
const all = (known: KnownFacts): Required<KnownFacts> => ({
  signed: false,
  company: null,
  file: null,
  cards: [],
  ...known,
})

/** Every order in which the answers can arrive. */
const orders = <T>(list: T[]): T[][] =>
  list.length < 2
    ? [list]
    : list.flatMap((one) => orders(list.filter((other) => other !== one)).map((rest) => [one, ...rest]))

test.each([
  ['done', { company: company(2), file: { status: '20' } }],
  ['signing', { company: company(0), file: { status: '40' } }],
  ['signing', { company: company(1), signed: true, file: { status: '20' }, cards: [card('30')] }],
  ['card', {}],
  ['card', { cards: [card('40'), card('7777')] }],
  ['card', { cards: [card('18')] }],
  ['materials', { cards: [card('15'), card('30')] }],
  ['materials', { cards: [card('30')], file: { txSN: '1' } }],
  ['materials', { company: company(), cards: [card('30')] }],
  ['review', { cards: [card('30')], file: { status: '20' } }],
  ['refused', { cards: [card('30')], file: { status: 40 } }],
  ['signing', { cards: [card('30')], file: { status: '30' } }],
  ['done', { cards: [card('30')], file: { status: '30' }, signed: true }],
] as const)('%s, whichever answer comes first: %o', (state, answers) => {
  const whole = all(answers as KnownFacts)
  for (const order of orders(Object.entries(whole))) {
    const known: KnownFacts = {}
    for (const [name, answer] of order) {
      Object.assign(known, { [name]: answer })
      const now = nextStep(known)
      if (typeof now === 'string')
        expect(now).toBe(state) // what once stood is never taken back
      else expect(now.length).toBeGreaterThan(0)
    }
    expect(nextStep(known)).toBe(state)
  }
})

test('cards are asked for once it is clear that nobody has a company', () => {
  expect(nextStep({})).toEqual(['company', 'file'])
  expect(nextStep({ company: null, file: null })).toEqual(['cards'])
})
