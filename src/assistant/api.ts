import { mapIfSuccess, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { aiServer, type ApiResponse } from '../shell/server'
import type { UserResponse } from '../shell/store'
import type { BeanEntry, BeanInvoice, BeanPlan, NewInvoice } from './beans/beans'
import { aiFilePath } from './chat/api'
import { chat } from './chat/chat'
import { onlyObjects } from './chat/normalize'
import type { Agent, Balance } from './chat/records'
import type { Correction, NewCorrection } from './reference/correction'

// What is asked about beans, their invoices and the documents behind the answers; conversations have an api.ts of their own
// (`chat/`). `ask…` only reads; everything else changes something.

/** Whom the assistant's service knows. */
export const askAiUser = () => aiServer.get<never, UserResponse>('/get/user')
/** The agents that answer, with what a question costs. */
export const askAgentCosts = () => aiServer.get<never, Agent[]>('/api/get/all')

// ---- Beans ----

interface Beans {
  balance: number
  freeTimes: number
}
/** Reads the beans and free questions that are left. What could not be asked stays as it was. */
export async function askBeans(): Promise<ApiResponse<Beans> | undefined> {
  const response = await aiServer.get<never, Balance>('/balance/get')
  if (!response || response.res === 'f') return response && { ...response, data: undefined }
  const data = { balance: Number(response.balance) || 0, freeTimes: Number(response.freeTimes) || 0 }
  Object.assign(chat, data)
  return { res: 's', data }
}
/** With how many free questions a new user begins. */
export const askMaxFreeQuestions = () => aiServer.get('/balance/free/max') as Promise<number | undefined>

/** Without `data` there are none. */
const listed = <T>(response: ApiResponse<T[]> | undefined): ApiResponse<T[]> | undefined =>
  response && response.res !== 'f' ? { ...response, res: 's', data: onlyObjects(response.data) } : response

/** The plans of one type. */
export async function askBeanPlans(type: BeanPlan['type']): Promise<ApiResponse<BeanPlan[]> | undefined> {
  const response = listed(await aiServer.get<BeanPlan[]>('/payment/set/meals'))
  return response && { ...response, data: response.data?.filter((plan) => Number(plan.type) === type) }
}
/** Its codes can come as texts: what was bought would read as used. */
const withCodes = (entry: BeanEntry): BeanEntry => ({
  ...entry,
  type: Number(entry.type),
  taxState: Number(entry.taxState),
})
/** All that has come and gone, in a bare list. */
export async function askBeanLog(): Promise<ApiResponse<BeanEntry[]> | undefined> {
  const response = await aiServer.get<never, BeanEntry[]>('/balance/logs')
  return Array.isArray(response)
    ? { res: 's', data: onlyObjects(response).map(withCodes) }
    : response && { ...(response as ApiResponse), res: 'f', data: undefined }
}

export const askInvoices = async () => listed(await aiServer.get<BeanInvoice[]>('/tax/list'))
export const requestInvoice = (invoice: NewInvoice) =>
  verifyIfLost(aiServer.post('/tax/create', { ...invoice }), async () =>
    mapIfSuccess(await askBeanLog(), (log) => !!log!.find(({ id }) => String(id) === invoice.balanceLogId)?.taxState),
  )

// ---- Documents ----

/** The whole of one, as markdown. */
export const askDocument = async (url: string): Promise<ApiResponse<string> | undefined> => {
  const data = await aiServer.text(aiFilePath(url))
  return data === undefined ? undefined : { res: 's', data: data || undefined }
}

/** What the user has found wrong in a document, or in one of its attachments. */
export async function askCorrections(file_id = '', paragraph_id = ''): Promise<ApiResponse<Correction[]> | undefined> {
  const query = { file_id, paragraph_id }
  const response = await aiServer.get<{ data?: Correction[] }>('/agent/get/document/annotation', query)
  return response && { ...response, data: response.res === 's' ? onlyObjects(response.data?.data) : undefined }
}
/** `earlier` are those that there were before. */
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
    const left = (await askCorrections(file_id, paragraph_id))?.data
    return !!left && !left.some((one) => one.id === id)
  })
