/**
 * Types for the assistant's data, as the AI service sends them (`ServerRun`) and as the screens need them (`Run`). The
 * service may leave out the optional fields; `run.ts` fills in defaults.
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
  /** The user's vote on the answer. -1: none, 0: liked, 1: disliked. */
  vote_status?: number | string
}

/** A run (one question and its answer) as the screen shows it. */
export interface Run {
  /** The service's id for this question and its answer. A new question gets it with the first piece of the answer. */
  run_id?: string
  /** Undefined while the answer arrives. Then the app loads its final record, which contains the status. */
  status?: RunStatus
  agent_id?: string
  /** Comes from the service, which needs this id back together with the user's answers to clarifying questions. */
  agent_config_id?: string
  /** Questions that the assistant asks back. It continues its answer when the user has answered or skipped them. */
  planList: ClarifyingQuestion[]
  problem_text: string
  /** The answer's text, as the copy button copies it. */
  content: string
  /** Why the question was refused or the answer failed. This is markdown, shown below the answer. */
  error_content: string
  /** Whether more of the answer may still arrive. */
  loading: boolean
  messageList: Message[]
  /**
   * The events of the current stream, merged into one event per id. Clarifying questions and reconnections start a new
   * stream.
   */
  dataList: MergedEvent[]
  /** The messages of the earlier streams. They are shown first. */
  oldData?: Message[]
  /** Whether the assistant's working steps are hidden: reasoning, tool calls, and the texts that come with them. */
  hide_data: boolean
  /** Whether a long question is shown shortened. */
  isFold: boolean
  /** Whether the user has selected this question and its answer for sharing. */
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

/** A part of an answer, merged from the events with the same id. It is changed or replaced while the answer grows. */
export interface Message {
  id: string
  event_type: string
  category?: string
  content: string
  metadata: MessageMetadata
  tool_calls: ToolCall[]
}

/** All events with the same id, merged into one. Unlike a `Message`, it may be of a type that is never shown. */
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

/** Answers to clarifying questions, keyed by `question_id`: the value of an option, several values, or a typed text. */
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
  /** For an image, its URL; for code or a table, its text as markdown. */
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
  /** The id that the app sends with a question, as `model`, so that this agent answers. */
  id: string
  /** Another id, with which the service marks this agent's answers (`Run.agent_id`). */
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
