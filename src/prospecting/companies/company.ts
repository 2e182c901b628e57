import { callPhone } from '../../common/call_phone'
import { s_time } from '../../common/time'
import { showAlert } from '../../shell/dialogs'
import { listOf } from '../../shell/server'

export type Id = number | string

/** A contact person of a company. The phone number and the e-mail address can be missing. */
export interface Contact {
  id: Id
  /** Code of the person's job title: a key of `JOB_TITLES`. */
  type: number
  phone?: string | null
  email?: string | null
}

/** A company that may need the user's parts. Its store on the marketplace, if it has one, is a separate record. */
export interface Prospect {
  id: Id
  name: string
  /** Names of the company's industry and sub-industry. Either can be empty. */
  prod_1: string
  prod_2: string
  /** Phone number of the company's switchboard. */
  tel?: string | null
  addr?: string | null
  epcContacts?: Contact[] | null
}

/** A company in the search results. `lastMail`: when the user or a colleague last sent it a mail; empty if never. */
export interface FoundProspect extends Prospect {
  id: number
  lastMail?: number | string | null
}

/** The full record of a company, for its detail screen. */
export interface ProspectDetail extends Prospect {
  owner: string
  money_reg: string
  day_create: number
  cid: string
  website: string
  lastMail?: number | string | null
}

const WEEK = 604_800_000

/** Returns whether the last mail to a company was sent less than seven days ago. An empty `lastMail` means no mail. */
export const mailedThisWeek = (lastMail: number | string | null | undefined, now = s_time()): boolean =>
  !!lastMail && now - Number(lastMail) < WEEK

export const mailedText = (mailed: boolean): string => (mailed ? '本周已发邮件' : '本周未发邮件')

/** Returns the industry and sub-industry of a company as one text: "智能家居 / 电子锁". */
export const businessOf = ({ prod_1, prod_2 }: Partial<Prospect>): string =>
  [prod_1, prod_2].filter(Boolean).join(' / ')

const JOB_TITLES: Record<string, string> = { 1: '法人', 2: '高管', 3: '采购', 4: '采购主管', 5: '工程师', 6: '仓库' }

/** Adds a display name (`called`) to each contact: the job title with a number, such as 采购1 and 采购2. */
export function withContactLabels<C extends Contact>(contacts: C[]): (C & { called: string })[] {
  const count: Record<string, number> = {}
  return contacts.map((contact) => {
    const { type } = contact
    count[type] = (count[type] ?? 0) + 1
    return { ...contact, called: `${JOB_TITLES[type] ?? ''}${count[type]}` }
  })
}

/** Returns how many contacts of a company have an e-mail address. */
export const countEmails = ({ epcContacts }: Pick<Prospect, 'epcContacts'>): number =>
  listOf(epcContacts).filter(({ email }) => email).length

/** Calls the company's switchboard, or tells the user that its number isn't known. */
export const callSwitchboard = (tel: string | null | undefined): Promise<unknown> =>
  tel ? callPhone(tel) : showAlert('该公司尚未登入主机电话', '提示')
