import { expect, test } from 'vitest'
import { biddingHoursText } from './bidding_hours'

test.each([
  ['07:59:30', '竞价即将开始，还有0时0分30秒'],
  ['08:00:00', '竞价进行中，距离竞价结束还有10时0分0秒'],
  ['12:00:00', '竞价进行中，距离竞价结束还有6时0分0秒'],
  ['18:00:00', '竞价进行中，距离竞价结束还有'],
  ['18:00:01', '今日竞价已结束，竞价时间为每天8:00-18:00'],
])('at %s the text is %s', (time, tip) => expect(biddingHoursText(new Date(`2026-03-05T${time}`))).toBe(tip))
