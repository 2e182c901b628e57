import { expect, test } from 'vitest'
import type { Screen } from '../../shell/navigation'
import { storeState, storeStateForVisitors } from './state'
import { canBeBoughtFrom, levelTag, logoOf, openStore, storeTaxText } from './store'

test('online stores accept enquiries unless their company is not certified, and its kind decides the tax text', () => {
  const sellers = [
    { level: 30 },
    { level: 40, org_type: 2 },
    { level: 40, org_type: 0 },
    { level: 10, org_type: 1 },
    {},
  ]
  expect(sellers.map(canBeBoughtFrom)).toEqual([true, true, false, false, false])
  expect([{}, { org_type: 0 }, { org_type: 1 }, { org_type: 2 }].map(storeTaxText)).toEqual([
    '',
    '',
    '可开税票',
    '不能开税票',
  ])
})

test('each store level has the right tag', () => {
  expect([1, 10, 2, 30, 40, 0, 3, undefined].map((level) => levelTag(level)?.name)).toEqual([
    '普通店铺',
    '普通店铺',
    '旗舰店铺',
    '旗舰店铺',
    '金牌旗舰店',
    undefined,
    undefined,
    undefined,
  ])
})

test('the logo of a store is the last picture with index 1', () => {
  const picture = (index_pic: number, url_pic: string) => ({ index_pic, url_pic })
  expect(logoOf([picture(2, 'a'), picture(1, 'b'), picture(1, 'c'), picture(10, 'd')])).toBe('c')
  expect(logoOf([picture(2, 'a')])).toBeUndefined()
})

test("the user's own store opens on the owner's screen, any other store on the visitors' screen", () => {
  const opened: unknown[] = []
  const screen = { open: (...to: unknown[]) => opened.push(to) } as unknown as Screen
  openStore(screen, 2102, '2102')
  openStore(screen, 2111, '2102')
  openStore(screen, 2111, '')
  const list = '/moduleIC/pages/list/'
  const visited = [`${list}store_buyer`, { id: 2111 }]
  expect(opened).toEqual([[`${list}store_seller`], visited, visited])
})

test.each([
  [1, 1, 'unopened', 'open'],
  [0, 1, 'unopened', 'closed'],
  [2, 1, 'open', 'open'],
  [2, 0, 'ending', 'closed'],
  [2, -1, 'expired', 'expired'],
  [3, 1, 'stopped', 'open'],
  [4, -1, 'reopening', 'expired'],
  [5, 1, 'other', 'open'],
])(
  'a store in state %i with %i ms left is %s for its owner and %s for visitors',
  (state, left, forOwner, forVisitors) => {
    const store = { state, ltm_expire: 1_000 + left }
    expect([storeState(store, 1_000), storeStateForVisitors(store, 1_000)]).toEqual([forOwner, forVisitors])
  },
)
