import type { AnswerEvent, ServerRun } from '../../src/assistant/chat/records'
import type { Step } from './scripted_answers'

/**
 * A piece of a streamed answer, sent `at` milliseconds after the start. `step` is the index of the scripted step to
 * which it belongs.
 */
interface Piece {
  at: number
  step: number
  event: AnswerEvent
}

export interface AnswerStream {
  pieces: Piece[]
  /**
   * Time on the servers' clock at which the stream started, in ms. Undefined while the stream is paused; it continues
   * when the app reconnects.
   */
  start?: number
  /** How many pieces the app has received by polling the answer. */
  sent: number
  /** How many pieces the app has received by loading the whole conversation. */
  told: number
}

const WORDS_AT_ONCE = 9
const PAUSE = 45

/** Splits a scripted answer into pieces, each with the time at which it is sent. */
export function scheduleSteps(steps: Step[], run_id: string, from: number): Piece[] {
  const pieces: Piece[] = []
  let at = 300
  steps.forEach((step, n) => {
    const id = `${run_id}-${from + n}`
    const add = (event: AnswerEvent, wait = PAUSE) => {
      pieces.push({ at, step: n, event: { id, run_id, ...event } })
      at += wait
    }
    const say = (text: string) => {
      for (const content of words(text)) add({ event_type: 'text_message_content', content })
    }
    const use = (tools: [string, object][], took: number) => {
      tools.forEach(([name, args], index) => {
        const text = JSON.stringify(args)
        const call = { event_type: 'text_message_content', content: '' }
        add({ ...call, tool_calls: [{ index, id: `${id}-t${index}`, name, args: text.slice(0, 8) }] })
        add({ ...call, tool_calls: [{ index, args: text.slice(8) }] })
      })
      at += took
      tools.forEach((_, index) =>
        add({
          id: `${id}-r${index}`,
          event_type: 'tool_call_result',
          metadata: { tool_call_id: `${id}-t${index}`, status: 'success' },
        }),
      )
    }

    if ('think' in step) {
      add({ event_type: 'thinking_start' })
      for (const reasoning_content of words(step.think))
        add({ event_type: 'thinking_message_content', metadata: { reasoning_content } })
      add({ event_type: 'thinking_end', metadata: { think_cost: step.cost, think_end: true } }, 200)
    } else if ('research' in step) {
      for (const reasoning_content of words(step.research))
        add({ event_type: 'text_message_content', category: 'research-agent', metadata: { reasoning_content } })
      add({ event_type: 'text_message_content', metadata: { think_cost: 1.8 } })
      use(step.tools, 2_600)
      say(step.say)
    } else if ('tools' in step) {
      if (step.say) say(step.say)
      use(step.tools, 700)
    } else if ('ask' in step)
      add({
        event_type: 'text_message_content',
        tool_calls: [
          { index: 0, id: `${id}-t0`, name: 'ask_clarification', args: JSON.stringify({ count: step.ask.length }) },
        ],
      })
    else say(step.say)
  })
  return pieces
}

const words = (text: string) => text.match(new RegExp(`[^]{1,${WORDS_AT_ONCE}}`, 'gu')) ?? []

/** Merges the pieces of an answer into complete events. The app gets these when it loads the whole conversation. */
export function mergePieces(pieces: Piece[]): AnswerEvent[] {
  const events = new Map<string, AnswerEvent>()
  for (const { event } of pieces) {
    const known = events.get(event.id!)
    if (!known) {
      events.set(event.id!, structuredClone(event))
      continue
    }
    known.content = (known.content ?? '') + (event.content ?? '')
    const reasoning_content = (known.metadata?.reasoning_content ?? '') + (event.metadata?.reasoning_content ?? '')
    known.metadata = { ...known.metadata, ...event.metadata, reasoning_content }
    for (const call of event.tool_calls ?? []) {
      const same = (known.tool_calls ??= []).find(({ index }) => index === call.index)
      if (same) same.args = (same.args ?? '') + (call.args ?? '')
      else known.tool_calls.push({ ...call })
    }
  }
  return [...events.values()]
}

export const elapsed = ({ start }: AnswerStream, now: number): number => (start === undefined ? 0 : now - start)
export const isOver = (stream: AnswerStream, now: number): boolean => elapsed(stream, now) > stream.pieces.at(-1)!.at
export const duePieces = (stream: AnswerStream, now: number): Piece[] =>
  stream.pieces.slice(stream.sent).filter(({ at }) => at <= elapsed(stream, now))

/**
 * Returns the events of a running answer up to the last finished step, for an app that loads the conversation. The app
 * then gets the rest of the answer by polling.
 */
export function completedEvents(stream: AnswerStream, now: number): AnswerEvent[] {
  const current = stream.pieces.find(({ at }) => at > elapsed(stream, now))?.step ?? Infinity
  stream.told = Math.max(stream.told, stream.pieces.filter(({ step }) => step < current).length)
  return mergePieces(stream.pieces.slice(0, stream.told))
}

/**
 * Continues a stream after the app has reconnected. The stream begins with the first piece that the app didn't get when
 * it loaded the conversation.
 */
export function resumeStream(stream: AnswerStream, now: number): void {
  stream.sent = stream.told
  stream.start = now - (stream.pieces[stream.told]?.at ?? 0)
}

/** Returns the text of an answer, without reasoning and tool calls. */
export const textOf = ({ events = [] }: ServerRun): string =>
  events
    .filter(({ event_type, tool_calls }) => event_type === 'text_message_content' && !tool_calls?.length)
    .map(({ content }) => content)
    .join('\n\n')
