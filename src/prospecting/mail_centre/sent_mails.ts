import { ref, shallowReactive } from 'vue'
import { s_time } from '../../common/time'
import { type ApiResponse, listOf } from '../../shell/server'
import { askRecipients } from '../api'
import type { Id } from '../companies/company'

/** A sent mail, as the server lists it. For a group mail (one mail to many companies), `id_company_recv` is 0. */
export interface MailRecord {
  id_task: Id
  id_company_recv: Id
  name_company?: string
  ltm_create: number
  has_click: number
  /** Industry of the recipients. */
  prod?: string
  total_company: number
  total_mail: number
  id_division?: string | null
}

/** A company that got a mail. */
export interface Recipient {
  /** Assigned by the app, because the server's ids aren't unique: a mail can have the same id as a recipient. */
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
  /** Undefined until the recipients of a group mail are loaded. `total_company` tells how many there are. */
  recipients?: Recipient[]
  coming?: Promise<ApiResponse | undefined>
}

/**
 * Number of mails sent since the app started, including those whose response was lost. The mail centre reloads its list
 * when this number grows.
 */
export const sentMailCount = ref(0)

let count = 0
const recipient = (record: Omit<Recipient, 'id'>): Recipient => ({ ...record, id: ++count })

export function toSentMail(task: MailRecord): SentMail {
  const many = !Number(task.id_company_recv)
  const recipients = many
    ? undefined
    : [recipient({ ...task, id_company: task.id_company_recv, id_mail: task.id_task })]
  return shallowReactive({ ...task, many, recipients })
}

/** Loads the recipients of a group mail. Simultaneous calls share one request. */
export function readRecipients(mail: SentMail): Promise<ApiResponse | undefined> {
  mail.coming ??= loadRecipients(mail).finally(() => (mail.coming = undefined))
  return mail.coming
}

async function loadRecipients(mail: SentMail): Promise<ApiResponse | undefined> {
  const response = await askRecipients(mail.id_task)
  if (response?.res !== 's') return response
  const { list } = response.data ?? {}
  if (!Array.isArray(list)) return undefined // every mail has recipients, so a response without a list counts as lost
  mail.recipients = listOf(list).map(recipient)
  return response
}

export const countCompanies = ({ recipients, total_company }: SentMail): number =>
  recipients?.length ?? (Number(total_company) || 0)

/** Returns the start of the day seven days ago. The mail centre counts all mails since then as "this week". */
export const weekAgo = (): number => new Date(s_time()).setHours(0, 0, 0, 0) - 604_800_000

/** Removes repeated companies, so that no company gets a mail twice and no mail is paid for twice. */
export function withoutDuplicates<Company extends { id_company: Id }>(all: Company[]): Company[] {
  const first = new Map<string, Company>()
  for (const one of all) if (!first.has(String(one.id_company))) first.set(String(one.id_company), one)
  return [...first.values()]
}
