import { expect, test } from 'vitest'
import { mailedThisWeek, withContactLabels } from './company'
import { regionFilter } from './mail_recipients'

test('a company counts as mailed this week for exactly seven days after a mail, and never if it got no mail', () => {
  const now = 1_800_000_000_000
  const since = (ms: number) => mailedThisWeek(now - ms, now)
  expect([since(604_799_999), since(604_800_000)]).toEqual([true, false])
  expect([mailedThisWeek('', now), mailedThisWeek(null, now), mailedThisWeek(String(now - 1), now)]).toEqual([
    false,
    false,
    true,
  ])
})

test('contacts are numbered separately for each job title', () => {
  const contacts = [3, 3, 5, 6, 3, 99].map((type, id) => ({ id, type }))
  expect(withContactLabels(contacts).map(({ called }) => called)).toEqual([
    '采购1',
    '采购2',
    '工程师1',
    '仓库1',
    '采购3',
    '1',
  ])
})

test('the search filter for a region depends on its level: province, city or district', () => {
  const place = (id_division: string, addr_level: number) => regionFilter({ id_division, addr_level, addr_t: '' })
  expect(regionFilter(undefined)).toEqual({})
  expect(place('440000', 1)).toEqual({ state_1: '440000' })
  expect(place('440300', 2)).toEqual({ state_2: '440300' })
  expect(place('110105', 3)).toEqual({ id_division: '110105' })
})
