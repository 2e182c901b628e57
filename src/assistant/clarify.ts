import type { Answers, Question } from './records'

type Answer = Answers[string]

export function isAnswered(answer: Answer | undefined): boolean {
  if (answer === undefined) return false
  return typeof answer === 'string' || Array.isArray(answer) ? answer.length > 0 : !!answer.other
}

export const isChosen = (answer: Answer | undefined, value: string): boolean =>
  Array.isArray(answer) ? answer.includes(value) : answer === value

/** The answer after a tap on an option: a second tap takes the first one back. */
export function choose({ multi_select }: Question, answer: Answer | undefined, value: string): Answer {
  if (!multi_select) return isChosen(answer, value) ? '' : value
  const chosen = Array.isArray(answer) ? answer : []
  return chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value]
}
