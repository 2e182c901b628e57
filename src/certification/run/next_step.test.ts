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

const permutations = <T>(list: T[]): T[][] =>
  list.length < 2
    ? [list]
    : list.flatMap((one) => permutations(list.filter((other) => other !== one)).map((rest) => [one, ...rest]))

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
] as const)('the step is "%s", in whatever order these responses arrive: %o', (state, answers) => {
  const whole = all(answers as KnownFacts)
  for (const order of permutations(Object.entries(whole))) {
    const known: KnownFacts = {}
    for (const [name, answer] of order) {
      Object.assign(known, { [name]: answer })
      const now = nextStep(known)
      if (typeof now === 'string')
        expect(now).toBe(state) // once a step is known, later responses don't change it
      else expect(now.length).toBeGreaterThan(0)
    }
    expect(nextStep(known)).toBe(state)
  }
})

test('the bank cards are requested only after the company and the certification record have been loaded', () => {
  expect(nextStep({})).toEqual(['company', 'file'])
  expect(nextStep({ company: null, file: null })).toEqual(['cards'])
})
