import type { OrderPicture } from '../../src/trade/order/record'
import { piecesPerUnit } from '../../src/trade/quotation/price_tiers'
import { enquiries } from './enquiries'
import type { Trade } from './orders'
import type { World } from './world'

/** Subjects of the photos that prove a shipment, in the order of their picture groups: waybill, packaging, label, chip. */
export const PHOTO_SUBJECTS = ['bill', 'pack', 'label', 'chip']

/**
 * Returns generated photos of an order's goods, one for each of the picture groups in `groups`, for orders where nobody uploads
 * real ones. Labels and chips show the ordered part number and batch, or with `old` a batch that is too old.
 */
export function photosOf(
  world: World,
  { order }: Trade,
  groups: number[],
  subjects = PHOTO_SUBJECTS,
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
    url_pic: `/app/orders/${subjects[n]}.png?${printed}`,
  }))
}
