import { expect, test } from 'vitest'
import type { ClarifyingAnswers } from '../chat/records'
import { isAnswered, toggleOption } from './clarifying_answers'

const taps = (multi_select: boolean, first: ClarifyingAnswers[string] | undefined, ...values: string[]) =>
  values.reduce<ClarifyingAnswers[string] | undefined>(
    (answer, value) => toggleOption({ question_id: 1, question: '', multi_select }, answer, value),
    first,
  )

test.each([
  ['single choice: the last option counts', taps(false, undefined, 'a', 'b'), 'b', true],
  ['single choice: a second tap deselects', taps(false, undefined, 'a', 'a'), '', false],
  ['multiple choice: taps select and deselect', taps(true, undefined, 'a', 'b', 'c', 'b'), ['a', 'c'], true],
  ['multiple choice: nothing is left selected', taps(true, undefined, 'a', 'a'), [], false],
  ['an option replaces a typed text', taps(true, { other: '大约 2A' }, 'a'), ['a'], true],
  ['an empty text is no answer', { other: '' }, { other: '' }, false],
] as const)('%s', (_, answer, result, answered) => {
  expect(answer).toEqual(result)
  expect(isAnswered(answer as ClarifyingAnswers[string])).toBe(answered)
})
