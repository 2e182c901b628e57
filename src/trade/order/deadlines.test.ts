import { expect, test } from 'vitest'
import { receiptDeadline } from './deadlines'

const DAY = 86_400_000
const times = { LTM_RCV_END: String(3 * DAY), LTM_AGREE_RETURN: 0, LTM_RETURN_SEND: 0, LTM_RECV_RETURN: 0 }

test.each([
  // days until the deadline, days added by the buyer, expected phase, expected days left
  [2, 0, 1, 2],
  [2, 5, 1, 7],
  [-1, 0, 2, 2],
  [-1, 5, 2, 7],
  [-4, 0, 2, -1],
])(
  '%i days before the deadline, extended by %i days, the countdown is in phase %i and ends in %i days',
  (ahead, delay_days, phase, left) =>
    expect(receiptDeadline({ ltm_receive: ahead * DAY, delay_days }, times, 0)).toEqual({ phase, to: left * DAY }),
)

test('until the time limits are loaded, the time of automatic receipt is undefined', () =>
  expect(receiptDeadline({ ltm_receive: -1, delay_days: 0 }, undefined, 0)).toEqual({ phase: 2, to: undefined }))
