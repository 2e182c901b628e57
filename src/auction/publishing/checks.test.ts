/*
 * Changes fields of one valid lot and compares the first failed check with the expected message.
 * Rows that break two fields pin the order of the checks, since only the earlier failure is
 * returned.
 */
import { expect, test } from 'vitest'
import { lotError, type LotToCheck } from './checks'

/**
 * Sits on the limits: the quantity is the largest allowed, and the increment may equal 10 billion,
 * while the starting price must stay below it. A '0' for the days passes because only empty text
 * counts as missing.
 */
const fine: LotToCheck = {
  name_goods: 'STM32 余料',
  catelog_goods: 'C102',
  category: '集成电路',
  is_green: '',
  has_tax: '0',
  type_delivery: '1',
  id_division: '440300',
  day_duration_deal: '0',
  is_unit_price: '1',
  amount_goods: '99999999',
  amount_quantifier: '个',
  money_unit: '1',
  money_start: '9999999999.999',
  money_step: '10000000000',
  money_deposit: '10',
  pictures: 1,
  attachments: 1,
}

// Surrounding spaces don't count, so ' 12 4 ' has 4 characters. The quantity and its unit are
// required only when `is_unit_price` is '1'.
test.each<[change: Partial<LotToCheck>, words: string | undefined]>([
  [{}, undefined],
  [{ name_goods: ' 12 4 ' }, '请输入不少于5个字符的商品名称'],
  [{ money_start: '10000000000' }, '底价需为0到100亿的数字'],
  [{ money_start: '1e3' }, '底价需为0到100亿的数字'],
  [{ money_deposit: '', money_start: '1.2345' }, '保证金需为0到100亿的数字'],
  [{ money_deposit: '100.0' }, '保证金必须为整数'],
  [{ money_start: '1.2345', money_step: '0.0001' }, '底价最大精度只能为3位小数'],
  [{ money_step: '0.0001' }, '加价幅度最大精度只能为3位小数'],
  [{ money_step: '0.000', money_unit: '' }, '加价幅度需为0到100亿的数字'],
  [{ money_unit: '', type_delivery: '' }, '请填写币种'],
  [{ type_delivery: '', id_division: '' }, '请选择交货方式'],
  [{ amount_goods: '' }, '请填写商品数量'],
  [{ amount_goods: '', amount_quantifier: '', is_unit_price: '0' }, undefined],
  [{ amount_goods: '100000000' }, '商品数量不可以超过1亿'],
  [{ amount_quantifier: '' }, '请选择商品数量单位'],
  [{ day_duration_deal: '' }, '请输入交货时限，单位为天'],
  [{ day_duration_deal: '3.5' }, '交货时限只能包含数字'],
  [{ day_duration_deal: '16', has_tax: '' }, '交货时限不得多于15天'],
  [{ has_tax: '', category: '' }, '请选择是否含税'],
  [{ category: '', pictures: 0 }, '请选择商品分类'],
  [{ pictures: 0, attachments: 0 }, '请至少上传一张商品图片'],
  [{ attachments: 0, id_division: '' }, '请上传物料清单图片'],
  [{ id_division: '' }, '请选择交货地点'],
])('a lot with %o gets the error: %s', (change, words) => {
  expect(lotError({ ...fine, ...change }, 'review')?.[1]).toBe(words)
})

test('a draft may have empty fields, but no text in place of a number', () => {
  const kept = (change: Partial<LotToCheck>) => lotError({ ...fine, ...change }, 'keep')?.[1]
  expect(kept({ money_start: '', money_step: '', money_deposit: '', day_duration_deal: '', pictures: 0 })).toBe(
    undefined,
  )
  expect(kept({ day_duration_deal: '3.5' })).toBe('交货时限只能包含数字')
  expect(kept({ money_start: '三块' })).toBe('底价需为0到100亿的数字')
  expect(kept({ money_step: '0.0159' })).toBe('加价幅度最大精度只能为3位小数')
  expect(kept({ amount_goods: '1,000' })).toBe('商品数量只能包含数字')
  // A preview doesn't require whole days: '3.5' is a number and passes, so the first failure is
  // '1,200', whose comma `parseNumber` rejects.
  expect(lotError({ ...fine, day_duration_deal: '3.5', money_start: '1,200' }, 'show')?.[0]).toBe('money_start')
})
