import { reactive } from 'vue'
import type { ClarifyingAnswers, ClarifyingQuestion } from '../chat/records'

type Answer = ClarifyingAnswers[string]

/** Returns an empty draft of the answers: the index of the question on screen, the typed texts, the answers so far. */
const newDraft = () => reactive({ planIndex: 0, iptList: [] as string[], selectedPlan: {} as ClarifyingAnswers })
const drafts = new WeakMap<ClarifyingQuestion[], ReturnType<typeof newDraft>>()

/** Returns the draft answers to these questions. After a failed request, the panel opens again with the same draft. */
export function answersDraft(questions: ClarifyingQuestion[]) {
  const draft = drafts.get(questions) ?? newDraft()
  drafts.set(questions, draft)
  return draft
}

export function isAnswered(answer: Answer | undefined): boolean {
  if (answer === undefined) return false
  return typeof answer === 'string' || Array.isArray(answer) ? answer.length > 0 : !!answer.other
}

export const isChosen = (answer: Answer | undefined, value: string): boolean =>
  Array.isArray(answer) ? answer.includes(value) : answer === value

/** Returns the answer after a tap on an option. A second tap on the same option deselects it. */
export function toggleOption({ multi_select }: ClarifyingQuestion, answer: Answer | undefined, value: string): Answer {
  if (!multi_select) return isChosen(answer, value) ? '' : value
  const chosen = Array.isArray(answer) ? answer : []
  return chosen.includes(value) ? chosen.filter((other) => other !== value) : [...chosen, value]
}
