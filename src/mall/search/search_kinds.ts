import type { Screen } from '../../shell/navigation'
import type { Routes } from '../../shell/routes'

type Show = (screen: Screen, code: string, id: string) => void

/** A kind of search: which texts it accepts, and which screen shows the results. */
export interface SearchKind {
  reg: RegExp
  msg: string
  /** Opens the results in place of the search screen. Searches within one store also get the store's company id. */
  show: Show
  /** True if the user may search for an empty text. The results are then the whole list. */
  kong?: boolean
  /** True if spaces in the search text are kept. By default, they are removed. */
  typed?: boolean
}

const inList = (show: Show): SearchKind => ({ reg: /^.{1,35}$/s, msg: '请输入35位以内字符', show, kong: true })
const inStore = (show: Show): SearchKind => ({ reg: /^.{3,10}$/s, msg: '请输入3-10位字符', show })

/** All kinds of search, keyed by the `type` in the query of the search screen. */
const KINDS: Record<Routes['/subPages/views/category/search_item']['type'], SearchKind> = {
  ic: {
    reg: /^.{2,40}$/s,
    msg: '请输入2-40位字符',
    show: (screen, code) => screen.replace('/moduleIC/pages/list/ic_search', { code }),
  },
  seek: inList((screen, code) => screen.replace('/moduleIC/pages/seek/seek_list', { code })),
  enquiry: inList((screen, code) => screen.replace('/moduleIC/pages/list/enquiry_list', { type: 1, code })),
  enquiry_away: inList((screen, code) => screen.replace('/moduleIC/pages/list/enquiry_list', { type: 2, code })),
  offer: inList((screen, code) => screen.replace('/moduleIC/pages/list/offer_list', { type: 1, code })),
  offer_away: inList((screen, code) => screen.replace('/moduleIC/pages/list/offer_list', { type: 2, code })),
  refresh: inList((screen, code) => screen.replace('/moduleIC/pages/list/refresh_list', { code })),
  refresh_or: inList((screen, code) => screen.replace('/moduleIC/pages/list/refresh_or_list', { code })),
  istop: inList((screen, code) => screen.replace('/moduleIC/pages/list/istop_list', { code })),
  istop_or: inList((screen, code) => screen.replace('/moduleIC/pages/list/istop_or_list', { type: 1, code })),
  istop_or2: inList((screen, code) => screen.replace('/moduleIC/pages/list/istop_or_list', { type: 2, code })),
  store: {
    reg: /^\d{1,18}$/,
    msg: '请输入18位以内的数字',
    show: (screen, code) => screen.replace('/moduleIC/pages/list/store_deposit_list', { code }),
    kong: true,
  },
  code_price_search: {
    reg: /^.{3,100}$/s,
    msg: '请输入3位以上字符',
    show: (screen, code) => screen.replace('/subPages/views/modelChart/modelChart', { code }),
  },
  expand_search: {
    reg: /^.{2,100}$/s,
    msg: '请输入2位以上字符',
    show: (screen, str) => screen.replace('/moduleIC/pages/expand/expand_search', { str }),
    typed: true,
  },
  store_seller: inStore((screen, code) => screen.replace('/moduleIC/pages/list/store_seller', { code })),
  store_buyer: {
    ...inStore((screen, code, id) => screen.replace('/moduleIC/pages/list/store_buyer', { id, code })),
    typed: true,
  },
}
export const SEARCH_KINDS = new Map<string, SearchKind>(Object.entries(KINDS))
