import { mapIfSuccess, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { aiServer, type ApiResponse } from '../shell/server'
import type { UserResponse } from '../shell/store'
import type { BeanEntry, BeanInvoice, BeanPlan, NewInvoice } from './beans/beans'
import { aiFilePath } from './chat/api'
import { chat } from './chat/chat'
import { onlyObjects } from './chat/normalize'
import type { Agent, Balance } from './chat/records'
import type { Correction, NewCorrection } from './reference/correction'

// Requests for beans (the assistant's currency), invoices, and the documents that answers refer to. Requests for
// conversations are in `chat/api.ts`. Functions named `ask…` only read; all others change something on the servers.

/** Returns the user who is signed in to the AI service. */
export const askAiUser = () => aiServer.get<never, UserResponse>('/get/user')
/** Returns the agents, each with the price of a question in beans. */
export const askAgentCosts = () => aiServer.get<never, Agent[]>('/api/get/all')

// ---- Beans (the assistant's currency) ----

interface Beans {
  balance: number
  freeTimes: number
}
/** Loads the user's remaining beans and free questions into `chat`. If the request fails, the old values stay. */
export async function askBeans(): Promise<ApiResponse<Beans> | undefined> {
  const response = await aiServer.get<never, Balance>('/balance/get')
  if (!response || response.res === 'f') return response && { ...response, data: undefined }
  const data = { balance: Number(response.balance) || 0, freeTimes: Number(response.freeTimes) || 0 }
  Object.assign(chat, data)
  return { res: 's', data }
}
/** Returns how many free questions a new user gets. */
export const askMaxFreeQuestions = () => aiServer.get('/balance/free/max') as Promise<number | undefined>

/** Turns missing `data` of a successful response into an empty list, and drops invalid entries. */
const normalizeList = <T>(response: ApiResponse<T[]> | undefined): ApiResponse<T[]> | undefined =>
  response && response.res !== 'f' ? { ...response, res: 's', data: onlyObjects(response.data) } : response

/** Returns the bean packages on sale: the regular ones (type 0) or the offer for a first top-up (type 1). */
export async function askBeanPlans(type: BeanPlan['type']): Promise<ApiResponse<BeanPlan[]> | undefined> {
  const response = normalizeList(await aiServer.get<BeanPlan[]>('/payment/set/meals'))
  return response && { ...response, data: response.data?.filter((plan) => Number(plan.type) === type) }
}
/** Converts `type` and `taxState` to numbers. The service may send them as strings, for which `type === 1` is false. */
const withNumericCodes = (entry: BeanEntry): BeanEntry => ({
  ...entry,
  type: Number(entry.type),
  taxState: Number(entry.taxState),
})
/** Returns the log of bought and used beans. The service sends a bare array, without the usual `res` and `data`. */
export async function askBeanLog(): Promise<ApiResponse<BeanEntry[]> | undefined> {
  const response = await aiServer.get<never, BeanEntry[]>('/balance/logs')
  return Array.isArray(response)
    ? { res: 's', data: onlyObjects(response).map(withNumericCodes) }
    : response && { ...(response as ApiResponse), res: 'f', data: undefined }
}

export const askInvoices = async () => normalizeList(await aiServer.get<BeanInvoice[]>('/tax/list'))
export const requestInvoice = (invoice: NewInvoice) =>
  verifyIfLost(aiServer.post('/tax/create', { ...invoice }), async () =>
    mapIfSuccess(await askBeanLog(), (log) => !!log!.find(({ id }) => String(id) === invoice.balanceLogId)?.taxState),
  )

// ---- Documents ----

/** Returns the full text of a document, as markdown. */
export const askDocument = async (url: string): Promise<ApiResponse<string> | undefined> => {
  const data = await aiServer.text(aiFilePath(url))
  return data === undefined ? undefined : { res: 's', data: data || undefined }
}

/** Returns the user's corrections of a document, or of one of its attachments, which the service calls paragraphs. */
export async function askCorrections(file_id = '', paragraph_id = ''): Promise<ApiResponse<Correction[]> | undefined> {
  const query = { file_id, paragraph_id }
  const response = await aiServer.get<{ data?: Correction[] }>('/agent/get/document/annotation', query)
  return response && { ...response, data: response.res === 's' ? onlyObjects(response.data?.data) : undefined }
}
/**
 * Sends the user's correction of a document. If the response is lost, the app loads the corrections again. If one
 * has the same text and isn't in `earlier` (the list from before the request), the request has succeeded.
 */
export const addCorrection = (correction: NewCorrection, earlier: Correction[] | null | undefined) =>
  verifyAddedIfLost(aiServer.post('/agent/document/annotation', { ...correction }), {
    duplicateKey: `correction ${correction.file_id} ${correction.paragraph_id} ${correction.raw_content}`,
    rowsBefore: earlier,
    ask: () => askCorrections(correction.file_id, correction.paragraph_id),
    matches: ({ raw_content }) => raw_content === correction.raw_content,
  })
export const deleteCorrection = (
  id: number,
  { file_id, paragraph_id }: Pick<NewCorrection, 'file_id' | 'paragraph_id'>,
) =>
  verifyIfLost(aiServer.post('/agent/del/doc/annontation', { id_annontation: id }), async () => {
    const remaining = (await askCorrections(file_id, paragraph_id))?.data
    return !!remaining && !remaining.some((correction) => correction.id === id)
  })
