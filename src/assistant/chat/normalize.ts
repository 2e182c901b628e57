import { listOf } from '../../shell/server'
import type { AnswerEvent, ClarifyingQuestion, MergedEvent, Reference, ServerRun, ToolCall } from './records'

/**
 * The functions in this file give each field of an answer the type that it should have, or drop the field. Answers come
 * from a language model and its tools and can contain anything, and one bad field must not break the whole answer.
 */
export const onlyObjects = <T>(list: T[] | null | undefined): T[] => listOf(list).filter(isRecord)
export const textsOf = (list: string[] | null | undefined): string[] => listOf(list).map(textOf).filter(Boolean)
export const textOf = (given: unknown): string =>
  typeof given === 'string' || typeof given === 'number' ? String(given) : ''

const isRecord = (given: unknown) => !!given && typeof given === 'object' && !Array.isArray(given)

/** Returns a copy of an event with all fields for rendering. Later events with the same id are merged into the copy. */
export function normalizeEvent(event: AnswerEvent): MergedEvent {
  const metadata = onlyObjects([event.metadata])[0] ?? {}
  return {
    id: textOf(event.id),
    event_type: textOf(event.event_type),
    category: textOf(event.category),
    run_id: textOf(event.run_id),
    content: textOf(event.content),
    reasoning_content: textOf(event.reasoning_content),
    metadata: { ...metadata, reasoning_content: textOf(metadata.reasoning_content) },
    tool_calls: onlyObjects(event.tool_calls).map(normalizeToolCall),
  }
}

export const normalizeToolCall = (call: Partial<ToolCall>): ToolCall => ({
  ...call,
  index: Number(call.index ?? 0),
  id: textOf(call.id),
  name: textOf(call.name),
  args: textOf(call.args),
})

export const normalizeReference = (document: Reference): Reference => ({
  ...document,
  attachments: onlyObjects(document.attachments).map((one) => ({
    ...one,
    content: textOf(one.content),
    analysis: textOf(one.analysis),
  })),
})

/** Returns the latest clarifying questions. The user has already answered those in earlier entries of `interrupts`. */
export function clarifyingQuestionsOf({ metadata }: ServerRun): ClarifyingQuestion[] {
  const { questions } = onlyObjects(metadata?.clarification?.interrupts).at(-1) ?? {}
  return onlyObjects(questions).map((question) => ({
    ...question,
    options: onlyObjects(question.options).map((option) => ({ ...option, value: textOf(option.value) })),
  }))
}
