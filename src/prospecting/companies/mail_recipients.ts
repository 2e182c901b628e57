import type { toPlace } from '../../common/region/region'
import { oneTimeStorage } from '../../common/screen_storage'
import type { Id } from './company'

/** Price of a mail to one address, in 1/1,000 yuan. A company that the server picks at random counts as one address. */
export const MAIL_PRICE = 50

/** A group mail can go to random companies. The user chooses one of these numbers of companies. */
export const RANDOM_COMPANY_COUNTS = [100, 200, 500] as const

/**
 * Recipients of a group mail (one mail to many companies), passed from the screen where they are chosen to the one
 * where the mail is written.
 */
export interface GroupMail extends Partial<Industry>, RegionFilter {
  /**
   * "suiji" (random): the server picks `num` companies of the industry and region. Otherwise, the mail goes to `list`.
   */
  type?: 'xuanzhong' | 'suiji'
  list: { id: Id; id_mail?: Id }[]
  num?: number
  /**
   * True: the mail goes only to companies that got none in the last seven days. The server applies this to the random
   * companies. The companies in `list` are already chosen accordingly.
   */
  youxian?: boolean
  /** The search text or filter by which the companies were found, for display. */
  str?: string
  /** Set if the mail centre has removed duplicate companies. The next screen then tells the user about this. */
  url?: 'center'
  where?: 'search'
}

/** Names of the chosen industry and sub-industry; empty if none is chosen. */
export interface Industry {
  prod_1: string
  prod_2: string
}

/**
 * Region filter of a search: the code of a province (`state_1`), a city (`state_2`) or a district (`id_division`).
 * Empty for the whole country.
 */
export interface RegionFilter {
  state_1?: string
  state_2?: string
  id_division?: string
}

/** A place that was chosen in the region picker. */
export type Place = ReturnType<typeof toPlace>

export function regionFilter(place: Place | undefined): RegionFilter {
  if (!place) return {}
  const { id_division, addr_level } = place
  return { [({ 1: 'state_1', 2: 'state_2' } as const)[addr_level] ?? 'id_division']: id_division }
}

export const groupMail = oneTimeStorage<GroupMail>('expand_group_email_linshi_data')

/** Passes the chosen industry from the industry picker back to the screen that opened it. */
export const chosenIndustry = oneTimeStorage<Industry>('expand_category_linshi_data')
