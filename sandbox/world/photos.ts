import type { OrderPicture } from '../../src/trade/order/record'
import { piecesPerUnit } from '../../src/trade/quotation/price_tiers'
import { enquiries } from './enquiries'
import type { Trade } from './orders'
import type { World } from './world'

/** What is to be seen on the photos of what was shipped, group by group. */
export const PHOTO_SUBJECTS = ['bill', 'pack', 'label', 'chip']

/**
 * Photos of an order's goods, one in each of these groups, as whoever nobody plays takes them: label and chip bear what was
 * ordered, or a batch that is `old`.
 */
export function photosOf(
  world: World,
  { order }: Trade,
  groups: number[],
  names = PHOTO_SUBJECTS,
  old = false,
): OrderPicture[] {
  const { id_quotation, quantity } = order.details[0]!
  const quotation = world.data(enquiries).quotations.find(({ id }) => id === id_quotation)
  const [year = '2024'] = /\d{4}/.exec(quotation?.batch_no ?? '') ?? []
  const printed = new URLSearchParams({
    code: quotation?.code ?? '',
    quantity: String(quantity * piecesPerUnit(quotation?.qty_unit)),
    batch: old ? '1931' : year.startsWith('20') ? `${year.slice(2)}31` : year,
  })
  return groups.map((p_group, n) => ({
    p_group,
    p_index: groups.slice(0, n + 1).filter((group) => group === p_group).length,
    url_pic: `/app/orders/${names[n]}.png?${printed}`,
  }))
}
