/**
 * What crosses the borders of this room: the AI service's records under the service's names, and what the client adds
 * to them. A field that the service may leave out is optional; assembly (`run.ts`) fills the rest.
 */

import { lastingStorage } from '../../common/screen_storage'

/** "stream" is the client's own word: this device is following the answer. The others come from the service. */
export type RunStatus = 'success' | 'error' | 'running' | 'pending' | 'interrupted' | 'waiting_for_input' | 'stream'

export interface Conversation {
  /** Grouped 8-4-4-4-12, or the share id of a conversation that was opened by a link. */
  id: string
  title: string
  status: RunStatus
  /** Oldest first; empty until the conversation is opened. */
  list: Run[]
  /** Opened by a link: only to be read. */
  is_share: boolean
}

/** One question and its answer, as the service tells it. */
export interface ServerRun {
  run_id: string
  status: RunStatus
  title?: string
  agent_id?: string
  first_human_message?: string
  last_ai_message?: string
  error?: string
  kwargs?: { attachments?: Omit<Attachment, 'path'>[]; thread_references?: { thread_id: string; title: string }[] }
  events?: AnswerEvent[]
  codes?: string[]
  suggestions?: string[]
  documents?: Reference[]
  products?: Product[]
  metadata?: { agent_config_id?: string; clarification?: { interrupts?: { questions?: ClarifyingQuestion[] }[] } }
  /** -1 not voted, 0 liked, 1 disliked; a new run holds it as text. */
  vote_status?: number | string
}

/** One question and its answer, as the screen shows it. */
export interface Run {
  /** Comes with the first answer event that carries one. */
  run_id?: string
  /** Comes with the reload of the ended run. */
  status?: RunStatus
  agent_id?: string
  /** Sent back with the answers to `planList`. */
  agent_config_id?: string
  /** What the assistant asks back, while the run waits for it. */
  planList: ClarifyingQuestion[]
  problem_text: string
  /** The answer's text, as the copy button takes it. */
  content: string
  /** Markdown under the messages: why the run failed or the question was refused. */
  error_content: string
  /** The client waits for events of this run. */
  loading: boolean
  messageList: Message[]
  /** What has arrived of the part that is being followed: one merged event for each id. */
  dataList: MergedEvent[]
  /** The messages that stood there before that part began. */
  oldData?: Message[]
  /** The working steps (reasoning, tool cards, texts beside tool calls) are folded away. */
  hide_data: boolean
  /** The question's text is cut. */
  isFold: boolean
  /** Chosen for sharing. */
  checked: boolean
  vote_status: number | string
  codeList: string[]
  questionList: string[]
  referenceList: Reference[]
  productList: Product[]
  fileList: Attachment[]
  quoteList: Quote[]
}

/** A piece of an answer. Pieces with the same id are one message. */
export interface AnswerEvent {
  id?: string
  event_type?: string
  category?: string
  run_id?: string
  content?: string
  reasoning_content?: string
  metadata?: Result
  tool_calls?: Partial<ToolCall>[]
}

/** On a "tool_call_result" also: which call it answers, and how that went. */
type Result = MessageMetadata & { tool_call_id?: string; status?: string }

interface MessageMetadata {
  /** The reasoning box, or the research box, is closed. */
  hide?: boolean
  reasoning_content?: string
  /** Seconds; absent or 0 while the reasoning goes on. */
  think_cost?: number
  think_end?: boolean
}

/** An entry of a run's `messageList`: merged, and complete for drawing. It is replaced or changed as the answer grows. */
export interface Message {
  id: string
  event_type: string
  category?: string
  content: string
  metadata: MessageMetadata
  tool_calls: ToolCall[]
}

/** An answer event joined from its pieces. Not every one is shown. */
export type MergedEvent = Message & Pick<AnswerEvent, 'run_id' | 'reasoning_content'> & { metadata: Result }

export interface ToolCall {
  index: number
  id: string
  /** Selects the card. */
  name: string
  /** The arguments' text, as far as it has arrived. */
  args: string
  /** The arguments; their text while that is no whole JSON. */
  params?: Record<string, unknown> | string
  /** "running" until there is a result. */
  status?: string
  tool_call_result?: AnswerEvent
  /** On an answered "ask_clarification": "reject", or the JSON text of `ClarifyingAnswers`. */
  answer?: string
  questions?: ClarifyingQuestion[]
}

export interface ClarifyingQuestion {
  question_id: string | number
  question: string
  options?: Option[]
  multi_select?: boolean
  /** A text of one's own may be the answer. */
  allow_other?: boolean
}

interface Option {
  value: string
  label: string
  description?: string
  desc?: string
}

/** By `question_id`: the value of an option, several of them, or a text of one's own. */
export type ClarifyingAnswers = Record<string, string | string[] | { other: string }>

/** A picture that goes with a question. */
export interface Attachment {
  id: string
  url: string
  /** Where the app shows it from. */
  path: string
  /** Taken over from an earlier question. */
  is_quote?: 1
}

/** An earlier conversation that goes with a question. */
export interface Quote {
  id: string
  title: string
}

/** A document that an answer drew on. */
export interface Reference {
  name: string
  summary?: string
  /** Of the markdown text in the AI service's file store. */
  url?: string
  document_id?: string
  file_id?: string
  attachments?: ReferenceAttachment[]
}

export interface ReferenceAttachment {
  id: string
  type: 'image' | 'code' | 'table'
  /** The picture's address, or markdown. */
  content: string
  analysis?: string
  start_pos?: number
  end_pos?: number
}

/** What the reference screen opens. */
export interface OpenedReference extends Reference {
  phone: string
  /** 1 the document itself, 2 one of its attachments. */
  operateType: 1 | 2
  /** -1 for the document itself. */
  attachmentIndex: number
}
export const openedReference = lastingStorage<OpenedReference>('referenceData')

export interface Product {
  product_number: string
  manufacturer: string
  category?: string
  quantity_available?: number | string
  description?: string
  datasheet_url?: string
  photo_url?: string
  parameters?: { parameter_text: string; value_text: string }[]
}

/** Who has a part number of the answer in stock. */
export interface Suggestion {
  code: string
  /** `id` is that of a listing. */
  suppliers: { id: number | string; company_name: string }[]
}

export interface Agent {
  /** Names the agent in a question. */
  id: string
  /** The agent's key, kept on its runs. */
  agent_id: string
  name: string
  icon?: string
  description?: string
  remark?: string
  /** Beans for a question; 8 when it says nothing. */
  cost?: number
}

export interface Balance {
  /** Beans. */
  balance?: number | null
  freeTimes?: number | null
}
