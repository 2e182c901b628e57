import type { Enquiry } from '../../trade/quotation/record'
import type { Contact } from '../api'

/** Something to know about an enquiry; `strong` marks what counts first. */
export type InfoRow = [label: string, value: string, strong?: 'strong']

/** Since then a store that has quoted sees the buyer's phone, whether or not he has opened it to all. */
const SINCE = Date.UTC(2023, 10, 1)

/**
 * How a buyer can be reached, as far as he or a quotation allows it. With several part numbers the earlier rule has
 * stayed.
 */
export function contactRows(
  { details, ltm_create, is_showip, ip = '' }: Pick<Enquiry, 'details' | 'ltm_create' | 'is_showip' | 'ip'>,
  contact: Contact | null | undefined,
  quoted = false,
): InfoRow[] {
  const { uname = '', uphone = '' } = contact ?? {}
  const from: InfoRow = ['询价地址：', ip]
  const open = is_showip === 1
  if (details.length === 1 && ltm_create > SINCE)
    return [['联系电话：', open || quoted ? uphone : '报价后可查看'], from]
  return open ? [['联系人：', uname], ['联系电话：', uphone], from] : [from]
}
