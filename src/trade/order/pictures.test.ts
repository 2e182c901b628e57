import { expect, test } from 'vitest'
import { freeSlot, RETURN_SHIPMENT, SHIPMENT, shipmentLacks } from './pictures'

test.each([
  [[], 3, 1],
  [[1, 3], 3, 2],
  [[2, 3], 3, 1],
  [[1, 2, 3], 3, undefined],
  [[1, 2, 3], 4, 4],
])('with %j of %i places taken, the next picture goes to %s', (taken, slots, slot) =>
  expect(
    freeSlot(
      taken.map((p_index) => ({ p_index })),
      slots,
    ),
  ).toBe(slot),
)

test.each([
  [[2, 3, 4], SHIPMENT, '请上传物流凭证'],
  [[1, 2], SHIPMENT, '请至少上传三个类目图片'],
  [[1, 1, 1], SHIPMENT, '请至少上传三个类目图片'],
  [[1, 4, 6], SHIPMENT, ''],
  [[1, 2, 3], RETURN_SHIPMENT, '请上传物流凭证'],
  [[11, 13, 16], RETURN_SHIPMENT, ''],
])('pictures of %j: %s', (held, groups, why) =>
  expect(
    shipmentLacks(
      held.map((p_group) => ({ p_group })),
      groups,
    ),
  ).toBe(why),
)
