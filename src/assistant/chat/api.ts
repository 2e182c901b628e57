import { mapIfSuccess, verifyIfLost } from '../../shell/lost_responses'
import { ai, aiServer, type ApiResponse, listOf, uri } from '../../shell/server'
import { NOT_KNOWN, type OrNotKnown, readOrNotKnown } from '../../shell/signed_in_user'
import { onlyObjects, textOf } from './normalize'
import type { Agent, Conversation, Run, RunStatus, ServerRun, Suggestion } from './records'

// Requests for conversations. Functions named `ask…` only read; all others change something on the servers.

/** Unwraps a response whose `data` is a second response. There, `code` 200 means success; other codes are refusals. */
async function unwrap<T>(request: Promise<ApiResponse<{ code?: number; msg?: string; data?: T }> | undefined>) {
  const response = await request
  const { code, msg, data } = response?.data ?? {}
  if (response?.res === 's' && code === 200 && data) return { res: 's', data } satisfies ApiResponse<T>
  return response && ({ res: 'f', msg: msg || response.msg, data: undefined } satisfies ApiResponse<T>)
}

/** Returns the agents that can answer questions; an empty list if the request fails. */
export async function askAgentList(): Promise<Agent[]> {
  const response = await aiServer.get<{ data?: Agent[] }>('/api/agent/list')
  return response?.res === 's' ? onlyObjects(response.data?.data) : []
}

// ---- Conversations ----

/** An entry in the service's list of conversations. */
export interface ConversationRecord {
  id: string
  title: string
  status: RunStatus
}
interface Query {
  current_page: number
  page_size: number
  /** A search text. The service returns only conversations that contain it. */
  messages?: string
  session_id?: string
}
export const askConversations = (query: Query) =>
  unwrap(
    aiServer.post<{ data?: { records?: ConversationRecord[]; total?: number } }>('/agent/chat/list', {
      is_pinned: -1,
      ...query,
    }),
  )
/** Returns the service's list entry of a conversation, or `null` if the service doesn't have the conversation. */
export async function askConversationRecord(session_id: string): Promise<OrNotKnown<ConversationRecord | null>> {
  const response = await askConversations({ current_page: 1, page_size: 10, session_id })
  return readOrNotKnown(response?.data, ({ records }) => onlyObjects(records)[0] ?? null)
}

/** Loads the questions of a conversation with their answers, oldest first. */
export const askRuns = (session_id: string) =>
  unwrap(aiServer.post<{ data?: ServerRun[] }>('/agent/chat/session', { session_id, process: 1 }))
/** Loads the questions and answers behind a share link. Works without signing in. */
export const askShared = (share_id: string) =>
  unwrap(aiServer.post<{ data?: ServerRun[] }>(uri`/anon/agent/share/${share_id}?process=1`))
export const askRun = (session_id: string, chat_run_id: string) =>
  unwrap(aiServer.post<{ data?: ServerRun }>('/agent/chat/detail', { session_id, chat_run_id, process: 1 }))

export const openConversation = () => aiServer.post<string>('/agent/new/session')
export const renameConversation = (session_id: string, title: string) =>
  verifyIfLost(aiServer.post('/agent/chat/update', { session_id, title }), async () => {
    const listed = await askConversationRecord(session_id)
    return listed !== NOT_KNOWN && textOf(listed?.title).trim() === title.trim()
  })
export const deleteConversation = (session_id: string) =>
  verifyIfLost(
    aiServer.post('/agent/chat/del', { session_id }),
    async () => (await askConversationRecord(session_id)) === null,
  )

/** Creates a link with which others can read these questions and answers. `data` of the response is the link's id. */
export const shareRuns = (session_id: string, which: { chat_run_ids: string[]; is_current_all?: true }) =>
  aiServer.post<string>('/agent/share', { session_id, ...which })

// ---- A question and its answer ----

interface NewQuestion {
  messages: string
  /** The id of the agent that the user has chosen (`Agent.id`). */
  model: string | undefined
  files: { id: string }[]
  reference_thread_ids: string[]
  reasoning_effort: string
}
/**
 * Sends a question, which costs beans. If an earlier try got no response, the app first checks whether the service has
 * received it. If so, nothing is sent, and `data` is the id of the conversation with the earlier try. That may be
 * another conversation than the given one, for example after an app restart.
 */
export const sendQuestion = (
  { id: session_id, list }: Pick<Conversation, 'id' | 'list'>,
  question: NewQuestion,
  confirmResend: () => Promise<boolean>,
) =>
  verifyIfLost(
    aiServer.post<string>('/agent/app/ask', { session_id, chat_source: 'APP', disable_clarification: 0, ...question }),
    async ({ id, known }) => {
      const runs = await askRuns(id)
      return mapIfSuccess(runs, (data) => {
        const last = onlyObjects(data).at(-1)
        const isNew = last && !known.includes(last.run_id)
        return !!isNew && textOf(last.first_human_message).trim() === question.messages.trim() && id
      })
    },
    { id: session_id, known: list.map(({ run_id }) => run_id) },
    { changeKey: JSON.stringify(question), confirmResend },
  )

/**
 * Returns the new events of an answer. The service delivers each event only once. `msg` is the state of the answer:
 * "SUCCESS" (new events), "WAIT" (none yet), "FINISH" (the answer has ended) or "NODATA" (no answer is running).
 */
export const takeNewEvents = (session_id: string) => aiServer.get<string[]>(uri`/agent/app/${session_id}`)
/** Reconnects to a running answer. `takeNewEvents` then returns the part of the answer that `askRuns` hasn't loaded. */
export const replayRun = (session_id: string, run_id: string) =>
  aiServer.post(uri`/agent/cache/app/${session_id}/${run_id}`)

const checkRun = (session_id: string, run_id: string, has: (run: ServerRun) => boolean) => async () => {
  const run = (await askRun(session_id, run_id))?.data
  return run && has(run)
}
/** Stops an answer. `data` of the response is empty if there was nothing to stop. */
export const stopRun = (session_id: string, run_id: string) =>
  verifyIfLost(
    aiServer.post(uri`/agent/cancel/${session_id}/${run_id}`),
    checkRun(session_id, run_id, ({ status }) => status === 'interrupted'),
  )
/** Sends the user's answers to clarifying questions: `ClarifyingAnswers` as JSON, or "reject" to skip the questions. */
export const resumeRun = (thread_id: string, { run_id = '', agent_config_id }: Run, answer: string) =>
  verifyIfLost(
    aiServer.post('/agent/resume/app', { thread_id, run_id, agent_config_id, answer }),
    checkRun(thread_id, run_id, ({ status }) => status !== 'waiting_for_input'),
  )

/** Likes (0) or dislikes (1) an answer. The service expects the text "0" for a like, but the number 1 for a dislike. */
export const voteRun = (
  session_id: string,
  chat_run_id: string,
  vote: 0 | 1,
  vote_reason: string | null,
  vote_other_content: string,
) =>
  verifyIfLost(
    aiServer.post('/agent/chat/vote', {
      session_id,
      chat_run_id,
      vote_status: vote || '0',
      vote_reason,
      vote_other_content,
    }),
    checkRun(session_id, chat_run_id, ({ vote_status }) => Number(vote_status) === vote),
  )
export const sendFeedback = (opinion: string, detail: string) => aiServer.post('/feedback/save', { opinion, detail })

/** Returns the suppliers that have these part numbers in stock: one list per part number, in the order of `codes`. */
export async function askSuppliers(codes: string[]): Promise<Suggestion['suppliers'][]> {
  const response = await aiServer.post<{ list?: Suggestion['suppliers'][] }>('/goods/ai', { code: codes.join(',') })
  return response?.res === 's' ? listOf(response.data?.list) : []
}

// ---- Files ----

/** Returns the path of a file on the AI service. The service expects `url` (the file's address) unencoded. */
export const aiFilePath = (url: string): string => uri`/aifile/file?fileUrl=${{ asIs: url }}`
export const aiFileUrl = (url: string): string => ai + aiFilePath(url)

/** Uploads a picture for a question. `file_data` is base64. */
export const sendPicture = (session: string, file_data: string) =>
  aiServer.post<{ data?: { data?: { id: string; url: string } } }>(uri`/agent/upload/file/app/${session}`, {
    file_name: `${Date.now()}.jpg`,
    content_type: 'image/jpg',
    file_data,
  })
export const deletePicture = (session: string, id: string) => aiServer.post(uri`/agent/delete/file/${session}/${id}`)
