import type { AnswerEvent, ServerRun } from '../../src/assistant/chat/records'
import type { Step } from './scripted_answers'

/** A part of an answer on its way: `at` so many milliseconds after its start. Pieces of one step belong together. */
interface Piece {
  at: number
  step: number
  event: AnswerEvent
}

/** An answer that is being given. */
export interface AnswerStream {
  pieces: Piece[]
  /** On the servers' clock. Without it the answer stands still until somebody follows it. */
  start?: number
  /** How many pieces have been fetched, and how many were told by the conversation's record before that. */
  sent: number
  told: number
}

const WORDS_AT_ONCE = 9
const PAUSE = 45

/** Cuts an answer into pieces and gives each its time. */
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

/** Joins pieces to whole events, as they are kept. */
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
export const isOver = (play: AnswerStream, now: number): boolean => elapsed(play, now) > play.pieces.at(-1)!.at
export const duePieces = (play: AnswerStream, now: number): Piece[] =>
  play.pieces.slice(play.sent).filter(({ at }) => at <= elapsed(play, now))

/** What the record of a running answer tells: the steps that are complete. The rest comes to whoever follows it. */
export function completedEvents(play: AnswerStream, now: number): AnswerEvent[] {
  const current = play.pieces.find(({ at }) => at > elapsed(play, now))?.step ?? Infinity
  play.told = Math.max(play.told, play.pieces.filter(({ step }) => step < current).length)
  return mergePieces(play.pieces.slice(0, play.told))
}

/** Starts again after what has been told. */
export function resumeStream(play: AnswerStream, now: number): void {
  play.sent = play.told
  play.start = now - (play.pieces[play.told]?.at ?? 0)
}

/** The answer's own words, without its working steps. */
export const textOf = ({ events = [] }: ServerRun): string =>
  events
    .filter(({ event_type, tool_calls }) => event_type === 'text_message_content' && !tool_calls?.length)
    .map(({ content }) => content)
    .join('\n\n')
