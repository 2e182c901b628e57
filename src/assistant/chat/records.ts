/**
 * Records of the AI service, with the service's field names, and the fields that the client adds. Fields that the
 * service may leave out are optional; `run.ts` fills in defaults when it turns a `ServerRun` into a `Run`.
 */

import { lastingStorage } from '../../common/screen_storage'

/** "stream" is set only by the client, while this device is receiving the answer. The others come from the service. */
export type RunStatus = 'success' | 'error' | 'running' | 'pending' | 'interrupted' | 'waiting_for_input' | 'stream'

export interface Conversation {
  /** A UUID with hyphens, or the share id if the conversation was opened by a share link. */
  id: string
  title: string
  status: RunStatus
  /** The questions with their answers, oldest first. Empty until the conversation is opened. */
  list: Run[]
  /** Whether the conversation was opened by a share link. It is read-only then. */
  is_share: boolean
}

/** A run (one question and its answer) as the service sends it. */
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
  /** -1: no vote, 0: liked, 1: disliked. Can be a number or text. */
  vote_status?: number | string
}

/** A run (one question and its answer) as the screen shows it. */
export interface Run {
  /** The service's id of the run. A new run gets its id from the first answer event that carries one. */
  run_id?: string
  /** Undefined while the answer arrives; set from the final record, which is loaded when the run has ended. */
  status?: RunStatus
  agent_id?: string
  /** The service expects this id together with the answers to clarifying questions. */
  agent_config_id?: string
  /** The clarifying questions that the user must answer before the run continues. */
  planList: ClarifyingQuestion[]
  problem_text: string
  /** The answer's text, as the copy button copies it. */
  content: string
  /** Why the run failed or the question was refused: markdown, shown below the answer. */
  error_content: string
  /** Whether more of the answer may still arrive. */
  loading: boolean
  messageList: Message[]
  /** The events since the answer was last continued or reconnected, merged into one event per id. */
  dataList: MergedEvent[]
  /** The messages from before the answer was last continued (after clarifying questions) or reconnected. */
  oldData?: Message[]
  /** Whether the working steps (reasoning, tool cards, texts beside tool calls) are folded away. */
  hide_data: boolean
  /** Whether a long question is shown shortened. */
  isFold: boolean
  /** Whether the user has selected this run for sharing. */
  checked: boolean
  vote_status: number | string
  codeList: string[]
  questionList: string[]
  referenceList: Reference[]
  productList: Product[]
  fileList: Attachment[]
  quoteList: Quote[]
}

/** A piece of an answer. Pieces with the same id belong to one message. */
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

/** Metadata of an event. Events of type "tool_call_result" also have the id and the final status of their tool call. */
type Result = MessageMetadata & { tool_call_id?: string; status?: string }

interface MessageMetadata {
  /** Whether the box with the reasoning or the research is closed. */
  hide?: boolean
  reasoning_content?: string
  /** Duration of the reasoning in seconds; missing or 0 while the assistant is still reasoning. */
  think_cost?: number
  think_end?: boolean
}

/** A message of an answer, merged from its pieces. It is changed or replaced while the answer grows. */
export interface Message {
  id: string
  event_type: string
  category?: string
  content: string
  metadata: MessageMetadata
  tool_calls: ToolCall[]
}

/** An answer event, merged from its pieces. Unlike a `Message`, it may be of a type that is never shown. */
export type MergedEvent = Message & Pick<AnswerEvent, 'run_id' | 'reasoning_content'> & { metadata: Result }

export interface ToolCall {
  index: number
  id: string
  /** The tool's name, which selects the card that is shown (`cards.ts`). */
  name: string
  /** The arguments as JSON text, as far as they have arrived. */
  args: string
  /** The parsed arguments, or their text as long as the JSON is incomplete. */
  params?: Record<string, unknown> | string
  /** "running" until the tool has returned a result. */
  status?: string
  tool_call_result?: AnswerEvent
  /** The user's answer to an "ask_clarification" call: `ClarifyingAnswers` as JSON, or "reject" if skipped. */
  answer?: string
  questions?: ClarifyingQuestion[]
}

export interface ClarifyingQuestion {
  question_id: string | number
  question: string
  options?: Option[]
  multi_select?: boolean
  /** Whether the user may type an answer that isn't among the options. */
  allow_other?: boolean
}

interface Option {
  value: string
  label: string
  description?: string
  desc?: string
}

/** The user's answers, keyed by `question_id`: the value of an option, several values, or a typed text. */
export type ClarifyingAnswers = Record<string, string | string[] | { other: string }>

/** A picture that is sent with a question. */
export interface Attachment {
  id: string
  url: string
  /** The full URL from which the app loads the picture. */
  path: string
  /** Set if the picture was reused from an earlier question. */
  is_quote?: 1
}

/** An earlier conversation that a question quotes. */
export interface Quote {
  id: string
  title: string
}

/** A document that the assistant used for an answer. */
export interface Reference {
  name: string
  summary?: string
  /** Address of the document's markdown text in the AI service's file store. */
  url?: string
  document_id?: string
  file_id?: string
  attachments?: ReferenceAttachment[]
}

export interface ReferenceAttachment {
  id: string
  type: 'image' | 'code' | 'table'
  /** The URL of an image; the markdown text of code or a table. */
  content: string
  analysis?: string
  start_pos?: number
  end_pos?: number
}

/** The document that the reference screen shows. It is saved before that screen opens. */
export interface OpenedReference extends Reference {
  phone: string
  /** 1: show the document itself, 2: show its attachments. */
  operateType: 1 | 2
  /** Index of the attachment to show first; -1 if the document itself is shown. */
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

/** A part number in an answer, and the suppliers that have it in stock. */
export interface Suggestion {
  code: string
  /** `id` is the id of the supplier's listing, not of the company. */
  suppliers: { id: number | string; company_name: string }[]
}

export interface Agent {
  /** Selects the agent when a question is sent (as `model`). */
  id: string
  /** The agent's id in the runs that it has answered. */
  agent_id: string
  name: string
  icon?: string
  description?: string
  remark?: string
  /** The price of one question in beans; 8 if missing or 0. */
  cost?: number
}

export interface Balance {
  /** The user's remaining beans (the assistant's currency). */
  balance?: number | null
  freeTimes?: number | null
}
