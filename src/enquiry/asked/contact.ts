import type { Enquiry } from '../../trade/quotation/record'
import type { Contact } from '../api'

/** A label and its value, shown with an enquiry. With `strong`, the value is bold. */
export type InfoRow = [label: string, value: string, strong?: 'strong']

/** Enquiries since this day show the buyer's phone to a store that has quoted, even if he doesn't share it with all stores. */
const SINCE = Date.UTC(2023, 10, 1)

/**
 * Returns where an enquiry was sent from, and the buyer's contact data if the store may see them. `quoted`: the store has
 * sent a quotation. This reveals the phone only for new enquiries (see `SINCE`) with a single part number.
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
