import { expect, test } from 'vitest'
import type { ClarifyingAnswers } from '../chat/records'
import { isAnswered, toggleOption } from './clarifying_answers'

const taps = (multi_select: boolean, first: ClarifyingAnswers[string] | undefined, ...values: string[]) =>
  values.reduce<ClarifyingAnswers[string] | undefined>(
    (answer, value) => toggleOption({ question_id: 1, question: '', multi_select }, answer, value),
    first,
  )

test.each([
  ['one of several', taps(false, undefined, 'a', 'b'), 'b', true],
  ['one taken back', taps(false, undefined, 'a', 'a'), '', false],
  ['several', taps(true, undefined, 'a', 'b', 'c', 'b'), ['a', 'c'], true],
  ['several taken back', taps(true, undefined, 'a', 'a'), [], false],
  ['an option in place of a text', taps(true, { other: '大约 2A' }, 'a'), ['a'], true],
  ['a text of blanks, trimmed', { other: '' }, { other: '' }, false],
] as const)('%s', (_, answer, result, answered) => {
  expect(answer).toEqual(result)
  expect(isAnswered(answer as ClarifyingAnswers[string])).toBe(answered)
})
