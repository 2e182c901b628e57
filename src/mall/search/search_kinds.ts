import type { Path } from '../../shell/routes'

/** Which texts a search takes, and where it leads. */
export interface SearchKind {
  reg: RegExp
  msg: string
  /** The screen that shows the result, and what it is given beside the text. */
  url: Path
  query?: Record<string, string>
  /** Under which the result screen takes the text; `code` where nothing is said. */
  key?: string
  /** An empty text leads on, to the whole list. */
  kong?: boolean
  /** Blanks count: the text goes on as it was typed. */
  typed?: boolean
}

const inList = (url: Path, query?: Record<string, string>): SearchKind => ({
  reg: /^.{1,35}$/s,
  msg: '请输入35位以内字符',
  url,
  query,
  kong: true,
})
const inStore = (url: Path): SearchKind => ({ reg: /^.{3,10}$/s, msg: '请输入3-10位字符', url })

/** By the word with which a list opens the search. */
export const SEARCH_KINDS: Record<string, SearchKind> = {
  ic: { reg: /^.{2,40}$/s, msg: '请输入2-40位字符', url: '/moduleIC/pages/list/ic_search' },
  seek: inList('/moduleIC/pages/seek/seek_list'),
  enquiry: inList('/moduleIC/pages/list/enquiry_list', { type: '1' }),
  enquiry_away: inList('/moduleIC/pages/list/enquiry_list', { type: '2' }),
  offer: inList('/moduleIC/pages/list/offer_list', { type: '1' }),
  offer_away: inList('/moduleIC/pages/list/offer_list', { type: '2' }),
  refresh: inList('/moduleIC/pages/list/refresh_list'),
  refresh_or: inList('/moduleIC/pages/list/refresh_or_list'),
  istop: inList('/moduleIC/pages/list/istop_list'),
  istop_or: inList('/moduleIC/pages/list/istop_or_list', { type: '1' }),
  istop_or2: inList('/moduleIC/pages/list/istop_or_list', { type: '2' }),
  store: {
    reg: /^\d{1,18}$/,
    msg: '请输入18位以内的数字',
    url: '/moduleIC/pages/list/store_deposit_list',
    kong: true,
  },
  code_price_search: {
    reg: /^.{3,100}$/s,
    msg: '请输入3位以上字符',
    url: '/subPages/views/modelChart/modelChart',
  },
  expand_search: {
    reg: /^.{2,100}$/s,
    msg: '请输入2位以上字符',
    url: '/moduleIC/pages/expand/expand_search',
    key: 'str',
    typed: true,
  },
  store_seller: inStore('/moduleIC/pages/list/store_seller'),
  /** Comes with the id of the store, and takes it on. */
  store_buyer: { ...inStore('/moduleIC/pages/list/store_buyer'), typed: true },
}
