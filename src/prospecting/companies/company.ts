import { callPhone } from '../../common/call_phone'
import { s_time } from '../../common/time'
import { showAlert } from '../../shell/dialogs'
import { listOf } from '../../shell/server'

export type Id = number | string

/** Somebody at a prospecting company. Its telephone and e-mail are known of some. */
export interface Contact {
  id: Id
  /** His position, a key of `POSITIONS`. */
  type: number
  phone?: string | null
  email?: string | null
}

/** A company that may need one's parts: not one of the marketplace's own, though it may have a store there too. */
export interface Prospect {
  id: Id
  name: string
  /** Its line of business, by the names of an industry and of one below it; either may be empty. */
  prod_1: string
  prod_2: string
  /** Its switchboard. */
  tel?: string | null
  addr?: string | null
  epcContacts?: Contact[] | null
}

/** One as the lists give it, which tell when it had its last mail. */
export interface FoundProspect extends Prospect {
  id: number
  lastMail?: number | string | null
}

/** What its own screen tells of it. */
export interface ProspectDetail extends Prospect {
  owner: string
  money_reg: string
  day_create: number
  cid: string
  website: string
  lastMail?: number | string | null
}

const WEEK = 604_800_000

/** Whether a company has had a mail within seven days, by the time of the last one; without one it has not. */
export const mailedThisWeek = (lastMail: number | string | null | undefined, now = s_time()): boolean =>
  !!lastMail && now - Number(lastMail) < WEEK

export const mailedText = (mailed: boolean): string => (mailed ? '本周已发邮件' : '本周未发邮件')

/** "智能家居 / 电子锁" */
export const businessOf = ({ prod_1, prod_2 }: Partial<Prospect>): string =>
  [prod_1, prod_2].filter(Boolean).join(' / ')

const POSITIONS: Record<string, string> = { 1: '法人', 2: '高管', 3: '采购', 4: '采购主管', 5: '工程师', 6: '仓库' }

/** Contacts with what they are called: by their position, and counted within it among those given: 采购1, 采购2. */
export function withContactLabels<C extends Contact>(contacts: C[]): (C & { called: string })[] {
  const count: Record<string, number> = {}
  return contacts.map((contact) => {
    const { type } = contact
    count[type] = (count[type] ?? 0) + 1
    return { ...contact, called: `${POSITIONS[type] ?? ''}${count[type]}` }
  })
}

/** How many of its contacts can be written to. */
export const countEmails = ({ epcContacts }: Pick<Prospect, 'epcContacts'>): number =>
  listOf(epcContacts).filter(({ email }) => email).length

/** Rings its switchboard up, where that is known. */
export const callSwitchboard = (tel: string | null | undefined): Promise<unknown> =>
  tel ? callPhone(tel) : showAlert('该公司尚未登入主机电话', '提示')
