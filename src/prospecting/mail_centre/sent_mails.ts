import { ref, shallowReactive } from 'vue'
import { s_time } from '../../common/time'
import { type ApiResponse, listOf } from '../../shell/server'
import { askRecipients } from '../api'
import type { Id } from '../companies/company'

/** A mail as the servers list it. One that went to many names no company. */
export interface MailRecord {
  id_task: Id
  id_company_recv: Id
  name_company?: string
  ltm_create: number
  has_click: number
  /** The industry by which its companies were chosen. */
  prod?: string
  total_company: number
  total_mail: number
  id_division?: string | null
}

/** A company that a mail went to. */
export interface Recipient {
  /** Of its tick: the servers' ids of mails and of their companies may be the same. */
  id: number
  id_company: Id
  id_mail: Id
  name_company?: string
  ltm_create: number
  has_click: number
  prod?: string
}

export interface SentMail extends MailRecord {
  many: boolean
  /** Of a mail to many they come after it. Until then, `total_company` tells how many there are. */
  recipients?: Recipient[]
  coming?: Promise<ApiResponse | undefined>
}

/** How many mails have gone out since the start, perhaps without an answer. What a mail centre lists is older then. */
export const sentMailCount = ref(0)

let count = 0
const recipient = (one: Omit<Recipient, 'id'>): Recipient => ({ ...one, id: ++count })

export function toSentMail(task: MailRecord): SentMail {
  const many = !Number(task.id_company_recv)
  const recipients = many
    ? undefined
    : [recipient({ ...task, id_company: task.id_company_recv, id_mail: task.id_task })]
  return shallowReactive({ ...task, many, recipients })
}

/** Reads which companies a mail to many went to, once at a time. */
export function readRecipients(mail: SentMail): Promise<ApiResponse | undefined> {
  mail.coming ??= readLog(mail).finally(() => (mail.coming = undefined))
  return mail.coming
}

async function readLog(mail: SentMail): Promise<ApiResponse | undefined> {
  const response = await askRecipients(mail.id_task)
  if (response?.res !== 's') return response
  const { list } = response.data ?? {}
  if (!Array.isArray(list)) return undefined // it went to some: an answer that names none is no answer
  mail.recipients = listOf(list).map(recipient)
  return response
}

export const countCompanies = ({ recipients, total_company }: SentMail): number =>
  recipients?.length ?? (Number(total_company) || 0)

/** Here a week begins with a day: that of the same name seven days ago. */
export const weekAgo = (): number => new Date(s_time()).setHours(0, 0, 0, 0) - 604_800_000

/** Each company once, where it comes first: nobody is written to, or paid for, twice. */
export function withoutDuplicates<Company extends { id_company: Id }>(all: Company[]): Company[] {
  const first = new Map<string, Company>()
  for (const one of all) if (!first.has(String(one.id_company))) first.set(String(one.id_company), one)
  return [...first.values()]
}
