import { timestampToTime } from '../../common/time'
import type { PathWithoutQuery } from '../../shell/routes'

/** A message from the marketplace to the user, for example about an order. */
export interface Notice {
  id: number
  /** Code for the subject of the notice. It also decides which screen the notice opens: see `noticeKind`. */
  type_msg: number
  /** Id of the order, bought service or lot that the notice is about. */
  id_ref: number | string
  content_msg: string
  /** The text of the notice, as HTML. */
  text: string
  /** 1: unread. 2: read. */
  state_msg: 1 | 2
  ltm_create: number
}

interface Kind {
  subject: 'order' | 'bargain' | 'enquiry' | 'quotation' | 'certification' | 'service' | 'news' | 'other'
  /**
   * The screen that the button "查看详情" opens. "order" stands for the screen that fits the order's current state. If
   * `way` is missing, the button only marks the notice as read.
   */
  way?: PathWithoutQuery | 'order'
}

const certification: Kind = { subject: 'certification', way: '/moduleAuction/pages/cert/cert_apply_new' }
const bargain: Kind = { subject: 'bargain', way: 'order' }

const KINDS: Record<number, Kind> = {
  23: { subject: 'service', way: '/moduleAuction/pages/list/my_service' },
  31: certification,
  32: certification,
  80: { subject: 'enquiry', way: '/moduleIC/pages/list/offer_list' },
  81: { subject: 'quotation', way: '/moduleIC/pages/list/enquiry_list' },
  83: { subject: 'news' },
  84: { subject: 'news' },
  85: bargain,
  86: bargain,
}
/** `type_msg` of the notices that this app hides. Only other clients of the marketplace show them. */
const HIDDEN = [10, 11, 12, 20, 21, 22]

/** Returns the kind of a notice, or undefined if the app hides the notice. */
export function noticeKind({ type_msg }: Pick<Notice, 'type_msg'>): Kind | undefined {
  if (HIDDEN.includes(type_msg)) return undefined
  if (type_msg >= 40 && type_msg <= 79) return { subject: 'order', way: 'order' }
  return KINDS[type_msg] ?? { subject: 'other' }
}

export const noticeTitle = ({ type_msg, content_msg }: Notice): string =>
  type_msg === 23 ? '平台服务完成!' : content_msg && `${content_msg}!`

/** Returns the text of a notice as HTML. If the notice is about a bought service (type 23), the app writes the text. */
export function noticeBody({ type_msg, id_ref, text }: Pick<Notice, 'type_msg' | 'id_ref' | 'text'>): string {
  if (type_msg !== 23) return text ?? ''
  const sentence = `您购买的编号为：${id_ref}的平台服务已经完成`
  return sentence.length > 20 ? `${sentence.slice(0, 20)} ...` : sentence
}

/** Returns when a notice arrived: "今天 09:05", "昨天 09:05", "03-08 18:02", or with the year if it isn't this one. */
export function getTimer(ltm_create: number, now = Date.now()): string {
  const [day = '', time = ''] = timestampToTime(ltm_create, 'minute').split(' ')
  const yesterday = new Date(now)
  yesterday.setDate(yesterday.getDate() - 1)
  if (day === timestampToTime(yesterday, 'day')) return `昨天 ${time}`
  if (day === timestampToTime(now, 'day')) return `今天 ${time}`
  const year = timestampToTime(now, 'year')
  return `${day.startsWith(year) ? day.slice(year.length) : day} ${time}`
}
