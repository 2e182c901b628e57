import type { Enquiry } from '../../trade/quotation/record'
import type { Contact } from '../api'

/** One fact about an enquiry, shown as a row: its name, its value, and `strong` if the value is bold. */
export type InfoRow = [label: string, value: string, strong?: 'strong']

/**
 * Start of 1 November 2023. If an enquiry is newer, a store that has sent a quotation sees the buyer's phone number,
 * even if the buyer didn't want to share it.
 */
const SINCE = Date.UTC(2023, 10, 1)

/**
 * Returns the buyer's contact data that a store may see, and the place from which the enquiry was sent. `quoted`: the
 * store has sent a quotation. This reveals the buyer's phone number, but only if the enquiry is newer than `SINCE` and
 * has a single part number.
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
