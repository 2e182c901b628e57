import { mapIfSuccess, verifyIfLost } from '../../shell/lost_responses'
import { ai, aiServer, type ApiResponse, listOf, uri } from '../../shell/server'
import { NOT_KNOWN, type OrNotKnown, readOrNotKnown } from '../../shell/signed_in_user'
import { onlyObjects, textOf } from './normalize'
import type { Agent, Conversation, Run, RunStatus, ServerRun, Suggestion } from './records'

// What is asked about conversations. `ask…` only reads; everything else changes something.

/** Many answers hold a second result inside, which can refuse by itself. It is read here, as an answer like all others. */
async function inner<T>(asked: Promise<ApiResponse<{ code?: number; msg?: string; data?: T }> | undefined>) {
  const response = await asked
  const { code, msg, data } = response?.data ?? {}
  if (response?.res === 's' && code === 200 && data) return { res: 's', data } satisfies ApiResponse<T>
  return response && ({ res: 'f', msg: msg || response.msg, data: undefined } satisfies ApiResponse<T>)
}

/** Who can answer. */
export async function askAgentList(): Promise<Agent[]> {
  const response = await aiServer.get<{ data?: Agent[] }>('/api/agent/list')
  return response?.res === 's' ? onlyObjects(response.data?.data) : []
}

// ---- Conversations ----

/** A conversation as the service lists it. */
export interface ConversationRecord {
  id: string
  title: string
  status: RunStatus
}
interface Query {
  current_page: number
  page_size: number
  /** Words that were said in it. */
  messages?: string
  session_id?: string
}
export const askConversations = (query: Query) =>
  inner(
    aiServer.post<{ data?: { records?: ConversationRecord[]; total?: number } }>('/agent/chat/list', {
      is_pinned: -1,
      ...query,
    }),
  )
/** How the service lists a conversation; `null` when it has none. */
export async function askConversationRecord(session_id: string): Promise<OrNotKnown<ConversationRecord | null>> {
  const answer = await askConversations({ current_page: 1, page_size: 10, session_id })
  return readOrNotKnown(answer?.data, ({ records }) => onlyObjects(records)[0] ?? null)
}

/** The questions of a conversation with their answers, oldest first. */
export const askRuns = (session_id: string) =>
  inner(aiServer.post<{ data?: ServerRun[] }>('/agent/chat/session', { session_id, process: 1 }))
/** Those that somebody has shared: nobody needs to be signed in for them. */
export const askShared = (share_id: string) =>
  inner(aiServer.post<{ data?: ServerRun[] }>(uri`/anon/agent/share/${share_id}?process=1`))
export const askRun = (session_id: string, chat_run_id: string) =>
  inner(aiServer.post<{ data?: ServerRun }>('/agent/chat/detail', { session_id, chat_run_id, process: 1 }))

export const openConversation = () => aiServer.post<string>('/agent/new/session')
export const renameConversation = (session_id: string, title: string) =>
  verifyIfLost(aiServer.post('/agent/chat/update', { session_id, title }), async () => {
    const listed = await askConversationRecord(session_id)
    return listed !== NOT_KNOWN && listed?.title === title
  })
export const deleteConversation = (session_id: string) =>
  verifyIfLost(
    aiServer.post('/agent/chat/del', { session_id }),
    async () => (await askConversationRecord(session_id)) === null,
  )

/** Makes an address under which others can read these runs. */
export const shareRuns = (session_id: string, which: { chat_run_ids: string[]; is_current_all?: true }) =>
  aiServer.post<string>('/agent/share', { session_id, ...which })

// ---- A question and its answer ----

interface NewQuestion {
  messages: string
  /** Of an agent. */
  model: string | undefined
  files: { id: string }[]
  reference_thread_ids: string[]
  reasoning_effort: string
}
/**
 * Once the service has a question, it is answered and has been paid for. Gives the conversation in which it has found it:
 * who asks again after the end of the app does so in another one.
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

/** What is new of an answer: it is given once. `msg` is the service's word for how things stand. */
export const takeNewEvents = (session_id: string) => aiServer.get<string[]>(uri`/agent/app/${session_id}`)
/** Makes the service give once more what there is of an answer. */
export const replayRun = (session_id: string, run_id: string) =>
  aiServer.post(uri`/agent/cache/app/${session_id}/${run_id}`)

const runSays = (session_id: string, run_id: string, has: (run: ServerRun) => boolean) => async () => {
  const run = (await askRun(session_id, run_id))?.data
  return run && has(run)
}
/** `data` tells whether there was anything to stop. */
export const stopRun = (session_id: string, run_id: string) =>
  verifyIfLost(
    aiServer.post(uri`/agent/cancel/${session_id}/${run_id}`),
    runSays(session_id, run_id, ({ status }) => status === 'interrupted'),
  )
/** Goes on with a run that has asked back. `answer` is "reject", or the JSON text of the answers. */
export const resumeRun = (thread_id: string, { run_id = '', agent_config_id }: Run, answer: string) =>
  verifyIfLost(
    aiServer.post('/agent/resume/app', { thread_id, run_id, agent_config_id, answer }),
    runSays(thread_id, run_id, ({ status }) => status !== 'waiting_for_input'),
  )

/** Likes (0) or dislikes (1) an answer. The service takes a like as text and a dislike as a number. */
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
    runSays(session_id, chat_run_id, ({ vote_status }) => Number(vote_status) === vote),
  )
export const sendFeedback = (opinion: string, detail: string) => aiServer.post('/feedback/save', { opinion, detail })

/** Who has each of these part numbers in stock, in their order. */
export async function askSuppliers(codes: string[]): Promise<Suggestion['suppliers'][]> {
  const response = await aiServer.post<{ list?: Suggestion['suppliers'][] }>('/goods/ai', { code: codes.join(',') })
  return response?.res === 's' ? listOf(response.data?.list) : []
}

// ---- Files ----

/** A file of the service, and where it is shown from. The service wants its address as it stands. */
export const aiFilePath = (url: string): string => uri`/aifile/file?fileUrl=${{ asIs: url }}`
export const aiFileUrl = (url: string): string => ai + aiFilePath(url)

/** A picture for a question, as base64. */
export const sendPicture = (session: string, file_data: string) =>
  aiServer.post<{ data?: { data?: { id: string; url: string } } }>(uri`/agent/upload/file/app/${session}`, {
    file_name: `${Date.now()}.jpg`,
    content_type: 'image/jpg',
    file_data,
  })
export const deletePicture = (session: string, id: string) => aiServer.post(uri`/agent/delete/file/${session}/${id}`)
