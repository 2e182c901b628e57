import { expect, test } from 'vitest'
import { freeSlot, photosError, RETURN_PICTURE_GROUPS, SHIPMENT_PICTURE_GROUPS } from './pictures'

test.each([
  [[], 3, 1],
  [[1, 3], 3, 2],
  [[2, 3], 3, 1],
  [[1, 2, 3], 3, undefined],
  [[1, 2, 3], 4, 4],
])('with places %j of %i taken, the next picture goes to place %s', (taken, slots, slot) =>
  expect(
    freeSlot(
      taken.map((p_index) => ({ p_index })),
      slots,
    ),
  ).toBe(slot),
)

test.each([
  [[2, 3, 4], SHIPMENT_PICTURE_GROUPS, '请上传物流凭证'],
  [[1, 2], SHIPMENT_PICTURE_GROUPS, '请至少上传三个类目图片'],
  [[1, 1, 1], SHIPMENT_PICTURE_GROUPS, '请至少上传三个类目图片'],
  [[1, 4, 6], SHIPMENT_PICTURE_GROUPS, ''],
  [[1, 2, 3], RETURN_PICTURE_GROUPS, '请上传物流凭证'],
  [[11, 13, 16], RETURN_PICTURE_GROUPS, ''],
])('photos are required in three groups, one of them the waybill (given: groups %j)', (present, groups, missing) =>
  expect(
    photosError(
      present.map((p_group) => ({ p_group })),
      groups,
    ),
  ).toBe(missing),
)
