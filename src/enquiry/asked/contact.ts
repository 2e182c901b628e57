import type { Enquiry } from '../../trade/quotation/record'
import type { Contact } from '../api'

/** A label and its value, shown with an enquiry. With `strong`, the value is bold. */
export type InfoRow = [label: string, value: string, strong?: 'strong']

/** For enquiries sent after this day, a store that has quoted sees the buyer's phone number even if he doesn't share it. */
const SINCE = Date.UTC(2023, 10, 1)

/**
 * Returns the place from which an enquiry was sent, and those contact data of the buyer that the store may see.
 * `quoted`: the store has sent a quotation. This reveals the buyer's phone number, but only for enquiries that are newer
 * than `SINCE` and have a single part number.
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
