import { orAdded, orArrived, tells } from '../shell/changes'
import { aiServer, type Answer } from '../shell/server'
import type { UserAnswer } from '../shell/store'
import type { BeanEntry, BeanInvoice, BeanPlan, NewInvoice } from './beans/beans'
import { filePath } from './chat/api'
import { chat } from './chat/chat'
import { recordsOf } from './chat/read'
import type { Agent, Balance } from './chat/records'
import type { Correction, NewCorrection } from './reference/correction'

// What is asked about beans, their invoices and the documents behind the answers; conversations have an api.ts of their own
// (`chat/`). `ask…` only reads; everything else changes something.

/** Whom the assistant's service knows. */
export const askAiUser = () => aiServer.get<never, UserAnswer>('/get/user')
/** The agents that answer, with what a question costs. */
export const askAgents = () => aiServer.get<never, Agent[]>('/api/get/all')

// ---- Beans ----

interface Beans {
  balance: number
  freeTimes: number
}
/** Reads the beans and free questions that are left. What could not be asked stays as it was. */
export async function askBeans(): Promise<Answer<Beans> | undefined> {
  const answer = await aiServer.get<never, Balance>('/balance/get')
  if (!answer || answer.res === 'f') return answer && { ...answer, data: undefined }
  const data = { balance: Number(answer.balance) || 0, freeTimes: Number(answer.freeTimes) || 0 }
  Object.assign(chat, data)
  return { res: 's', data }
}
/** With how many free questions a new user begins. */
export const askMostFree = () => aiServer.get('/balance/free/max') as Promise<number | undefined>

/** Without `data` there are none. */
const listed = <T>(answer: Answer<T[]> | undefined): Answer<T[]> | undefined =>
  answer && answer.res !== 'f' ? { ...answer, res: 's', data: recordsOf(answer.data) } : answer

/** The plans of one type. */
export async function askBeanPlans(type: BeanPlan['type']): Promise<Answer<BeanPlan[]> | undefined> {
  const answer = listed(await aiServer.get<BeanPlan[]>('/payment/set/meals'))
  return answer && { ...answer, data: answer.data?.filter((plan) => Number(plan.type) === type) }
}
/** Its codes can come as texts: what was bought would read as used. */
const withCodes = (entry: BeanEntry): BeanEntry => ({
  ...entry,
  type: Number(entry.type),
  taxState: Number(entry.taxState),
})
/** All that has come and gone, in a bare list. */
export async function askLog(): Promise<Answer<BeanEntry[]> | undefined> {
  const answer = await aiServer.get<never, BeanEntry[]>('/balance/logs')
  return Array.isArray(answer)
    ? { res: 's', data: recordsOf(answer).map(withCodes) }
    : answer && { ...(answer as Answer), res: 'f', data: undefined }
}

export const askInvoices = async () => listed(await aiServer.get<BeanInvoice[]>('/tax/list'))
export const requestInvoice = (invoice: NewInvoice) =>
  orArrived(aiServer.post('/tax/create', { ...invoice }), async () =>
    tells(await askLog(), (log) => !!log!.find(({ id }) => String(id) === invoice.balanceLogId)?.taxState),
  )

// ---- Documents ----

/** The whole of one, as markdown. */
export const askDocument = async (url: string): Promise<Answer<string> | undefined> => {
  const data = await aiServer.text(filePath(url))
  return data === undefined ? undefined : { res: 's', data: data || undefined }
}

/** What the user has found wrong in a document, or in one of its attachments. */
export async function askCorrections(file_id = '', paragraph_id = ''): Promise<Answer<Correction[]> | undefined> {
  const query = { file_id, paragraph_id }
  const answer = await aiServer.get<{ data?: Correction[] }>('/agent/get/document/annotation', query)
  return answer && { ...answer, data: answer.res === 's' ? recordsOf(answer.data?.data) : undefined }
}
/** `earlier` are those that there were before. */
export const addCorrection = (correction: NewCorrection, earlier: Correction[] | null | undefined) =>
  orAdded(aiServer.post('/agent/document/annotation', { ...correction }), {
    alike: `correction ${correction.file_id} ${correction.paragraph_id} ${correction.raw_content}`,
    before: earlier,
    ask: () => askCorrections(correction.file_id, correction.paragraph_id),
    isIt: ({ raw_content }) => raw_content === correction.raw_content,
  })
export const deleteCorrection = (
  id: number,
  { file_id, paragraph_id }: Pick<NewCorrection, 'file_id' | 'paragraph_id'>,
) =>
  orArrived(aiServer.post('/agent/del/doc/annontation', { id_annontation: id }), async () => {
    const left = (await askCorrections(file_id, paragraph_id))?.data
    return !!left && !left.some((one) => one.id === id)
  })
