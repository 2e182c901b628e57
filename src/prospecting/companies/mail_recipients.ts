import type { toPlace } from '../../common/region/region'
import { oneTimeStorage } from '../../common/screen_storage'
import type { Id } from './company'

/** What each address costs that a mail goes to, in 1/1,000 yuan. A company that the servers draw counts as one. */
export const MAIL_PRICE = 50

/** How many companies can be drawn, where there are more. */
export const RANDOM_COMPANY_COUNTS = [100, 200, 500] as const

/** Whom a mail to many goes to, from the screen where it was chosen to the one where it is written. */
export interface GroupMail extends Partial<Industry>, RegionFilter {
  /** "suiji": the servers draw `num` companies by industry and region. Everything else goes to those of `list`. */
  type?: 'xuanzhong' | 'suiji'
  list: { id: Id; id_mail?: Id }[]
  num?: number
  /** Only companies without a mail for seven days; `list` holds no others then. */
  youxian?: boolean
  /** What it was chosen by, to be shown. */
  str?: string
  /** The mail centre has merged companies that were there twice. */
  url?: 'center'
  where?: 'search'
}

/** An industry and one below it, by their names; empty where none is chosen. */
export interface Industry {
  prod_1: string
  prod_2: string
}

/** The region of a search: one of these, by its level, or none for the whole country. */
export interface RegionFilter {
  state_1?: string
  state_2?: string
  id_division?: string
}

/** A place as its picker gives it. */
export type Place = ReturnType<typeof toPlace>

export function regionFilter(place: Place | undefined): RegionFilter {
  if (!place) return {}
  const { id_division, addr_level } = place
  return { [({ 1: 'state_1', 2: 'state_2' } as const)[addr_level] ?? 'id_division']: id_division }
}

export const groupMail = oneTimeStorage<GroupMail>('expand_group_email_linshi_data')

/** The industry chosen in its picker, for the screen that opened it. */
export const chosenIndustry = oneTimeStorage<Industry>('expand_category_linshi_data')
