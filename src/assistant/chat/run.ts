import { aiFileUrl } from './api'
import {
  clarifyingQuestionsOf,
  normalizeEvent,
  normalizeReference,
  normalizeToolCall,
  onlyObjects,
  textOf,
  textsOf,
} from './normalize'
import type { AnswerEvent, MergedEvent, Message, Run, ServerRun, ToolCall } from './records'

const ALLOW_EVENT_TYPES = [
  'thinking_start',
  'thinking_message_content',
  'thinking_end',
  'text_message_content',
  'tool_call_start',
  'tool_call_args',
  'tool_call_end',
  'tool_error',
]
const EXCLUDE_CATEGORIES = ['title', 'code', 'suggestions']

export const isEventShown = ({ event_type = '', category = '' }: AnswerEvent) =>
  ALLOW_EVENT_TYPES.includes(event_type) && !EXCLUDE_CATEGORIES.includes(category)

/** Returns the record of a new question, which has no answer yet. */
export const newRun = (problem_text: string, agent_id?: string): Run => ({
  problem_text,
  agent_id,
  content: '',
  error_content: '',
  loading: false,
  messageList: [],
  dataList: [],
  hide_data: false,
  isFold: true,
  checked: false,
  vote_status: '-1',
  planList: [],
  codeList: [],
  questionList: [],
  referenceList: [],
  productList: [],
  fileList: [],
  quoteList: [],
})

/** Adds a newly arrived piece of the answer to `run`. Pieces with the same id are merged into one event. */
function mergeStreamData(run: Run, piece: AnswerEvent): void {
  if (!piece.id) return
  if (piece.content && isEventShown(piece)) run.content += piece.content

  const known = run.dataList.findLast(({ id }) => id === piece.id)
  if (!known) {
    run.dataList.push(normalizeEvent(piece))
    return
  }
  const { metadata } = known
  if (piece.event_type === 'thinking_start') metadata.hide = false
  if (piece.event_type === 'thinking_end' || piece.metadata?.think_end) metadata.hide = true
  if (piece.content) known.content += piece.content
  if (piece.reasoning_content) known.reasoning_content = (known.reasoning_content ?? '') + piece.reasoning_content
  if (piece.metadata?.reasoning_content)
    metadata.reasoning_content = (metadata.reasoning_content ?? '') + piece.metadata.reasoning_content
  if (piece.metadata?.think_cost) metadata.think_cost = piece.metadata.think_cost

  for (const call of piece.tool_calls ?? []) {
    const same = known.tool_calls.find(({ index }) => index === call.index)
    if (same) {
      same.name ||= call.name ?? ''
      same.id ||= call.id ?? ''
      same.args += call.args ?? ''
    } else known.tool_calls.push(normalizeToolCall(call))
  }
}

/**
 * Adds the parsed arguments, the result and the status to each tool call. Events without tool calls stay the same
 * objects, so that Vue doesn't render them again.
 */
function convertToolResultToMessages(events: MergedEvent[]): MergedEvent[] {
  const results = new Map<string, MergedEvent>()
  for (const event of events)
    if (event.event_type === 'tool_call_result' && event.metadata.tool_call_id)
      results.set(event.metadata.tool_call_id, event)

  return events.map((event) => {
    if (event.event_type !== 'text_message_content' || !event.tool_calls.length) return event
    const tool_calls = event.tool_calls.map((call) => {
      const result = results.get(call.id)
      const status = result?.metadata.status || 'running'
      return { ...call, params: parseArguments(call.args), tool_call_result: result ?? {}, status }
    })
    return { ...event, tool_calls }
  })
}

function parseArguments(args: string): ToolCall['params'] {
  try {
    return Object(JSON.parse(args)) // "null" is valid JSON, but `params` must be an object
  } catch {
    return args
  }
}

const normalizedEvents = ({ events }: ServerRun): MergedEvent[] => onlyObjects(events).map(normalizeEvent)
const toMessages = (events: MergedEvent[]): Message[] => convertToolResultToMessages(events).filter(isEventShown)

/** Adds newly arrived pieces of the answer to `run`, and updates the messages that the screen shows. */
export function getStreamDataApp(run: Run, pieces: AnswerEvent[]): void {
  for (const piece of pieces) {
    if (piece.run_id) run.run_id = piece.run_id
    mergeStreamData(run, piece)
  }
  run.messageList = [...(run.oldData ?? []), ...toMessages(run.dataList)]
}

/** Prepares `run` for the rest of its answer, after clarifying questions or a reconnection. The old messages stay. */
export function startNextAnswerPart(run: Run): void {
  run.oldData = run.messageList
  run.dataList = []
}

const closeBoxes = (messages: Message[]): Message[] => {
  for (const { metadata } of messages) metadata.hide = true
  return messages
}

/** Returns the fields that a `Run` gets from the service's record, when it is loaded and when its answer has ended. */
const serverFields = (run: ServerRun) => ({
  run_id: run.run_id,
  status: run.status,
  ...(run.agent_id && { agent_id: run.agent_id }),
  ...(run.vote_status !== undefined && { vote_status: run.vote_status }),
  agent_config_id: run.metadata?.agent_config_id,
  planList: clarifyingQuestionsOf(run),
  hide_data: run.status === 'success',
  codeList: textsOf(run.codes),
  questionList: textsOf(run.suggestions),
  referenceList: onlyObjects(run.documents).map(normalizeReference),
  productList: onlyObjects(run.products).map((one) => ({ ...one, parameters: onlyObjects(one.parameters) })),
  fileList: onlyObjects(run.kwargs?.attachments).map((file) => ({ ...file, path: aiFileUrl(file.url) })),
  quoteList: onlyObjects(run.kwargs?.thread_references).map((quote) => ({ ...quote, id: quote.thread_id })),
})

/** Converts a question with its answer for display. In a shared conversation, the reason for a failure isn't shown. */
export function toRun(run: ServerRun, shared = false): Run {
  const messageList = closeBoxes(toMessages(normalizedEvents(run)))
  return {
    ...newRun(textOf(run.first_human_message)),
    ...serverFields(run),
    // `last_ai_message` is missing while the answer is running. The text so far is then joined from the messages, and
    // later pieces are appended to it.
    content: textOf(run.last_ai_message) || messageList.map(({ content }) => content).join(''),
    error_content: shared ? '' : textOf(run.error),
    messageList,
  }
}

/** Updates a run from the service's final record. If the record has no events, changes nothing and returns false. */
export function applyFinalRecord(run: Run, final: ServerRun): boolean {
  const events = normalizedEvents(final)
  if (!events.length) return false
  const complete = events.some(({ event_type }) => event_type === 'run_completed')
  const messageList = closeBoxes(complete ? toMessages(events) : run.messageList)
  Object.assign(run, serverFields(final), { messageList, loading: false, error_content: textOf(final.error) })
  return true
}
