import { expect, test } from 'vitest'
import { phaseAt } from './phase'

const MINUTE = 60_000
const lot = { ltm_auction_start: 10_000 * MINUTE, ltm_auction_end: 10_060 * MINUTE, state_goods: 7 }

test.each([
  { when: 'a minute before deposits close', before: 1_441 * MINUTE, stop: 1_440, phase: 0 },
  { when: 'when deposits close', before: 1_440 * MINUTE, stop: 1_440, phase: 1 },
  { when: 'a moment before the start', before: 1, stop: 1_440, phase: 1 },
  { when: 'before the start, while the deposit deadline is unknown,', before: 1, stop: undefined, phase: -1 },
  { when: 'at the start', before: 0, stop: undefined, phase: 2 },
  { when: 'a moment before the end', before: 1 - 60 * MINUTE, stop: 1_440, phase: 2 },
  { when: 'at the end', before: -60 * MINUTE, stop: 1_440, phase: 3 },
  { when: 'after the lot was withdrawn before the start', before: 1, stop: 1_440, state_goods: 10, phase: 3 },
])('$when the phase is $phase', ({ before, stop, phase, ...state }) => {
  expect(phaseAt(lot.ltm_auction_start - before, { ...lot, ...state }, stop)).toBe(phase)
})
