import { expect, test } from 'vitest'
import type { EnquiryLine } from '../../trade/quotation/record'
import { addTier, checkMinimums, fillTiers, newQuotationDraft, removeLastTier, toQuotation } from './draft'

const line = { id: 7, code: 'LM358DR', brand: 'TI', goods_package: 'SOIC-8', batch_no: '2024+' } as EnquiryLine
const draft = () => newQuotationDraft(line, '')
const tiers = (...given: [quantity: number, price_cn: number][]) =>
  given.map(([quantity, price_cn]) => ({ quantity, price_cn, price_hk: 0 }))
const tiersText = ({ price_list }: ReturnType<typeof draft>) =>
  price_list.map(({ count1, count2, price }) => `${count1}–${count2} ${price}`).join(', ')

test("a listing's price tiers are copied up to the first one without a price or without a next tier", () => {
  const filled = (given: ReturnType<typeof tiers>) => {
    const one = Object.assign(draft(), { qty_unit: 2 })
    fillTiers(one, given)
    return `${tiersText(one)} | ${one.price_data.count1}`
  }
  expect(filled(tiers([1, 5000], [100, 4000], [1000, 3000], [10_000, 2000], [20_000, 1000]))).toBe(
    '1–99 0.5, 100–999 0.4, 1000–9999 0.3 | 10000',
  )
  expect(filled(tiers([50, 12_345], [100, 0], [1000, 3000]))).toBe('50–99 1.2345 | 100')
  for (const none of [tiers([1, 5000]), tiers([1, 0], [10, 5000]), []]) expect(filled(none)).toBe(' | 1')
})

test('there are at most three price tiers, without gaps, and each has a valid price', () => {
  const one = draft()
  const add = (count2: string, price: string) => {
    Object.assign(one.price_data, { count2, price })
    return addTier(one)
  }
  expect([add('99', ''), add('010', '1'), add('0', '1'), add('99', 'abc'), add('99', '0')]).toEqual([
    '请将当前梯度价区间补充完整',
    '梯度价数量需为正整数',
    '梯度价数量需为正整数',
    '请输入正确的单价',
    '请输入正确的单价',
  ])
  expect([add('99', '0.57'), add('98', '1'), add('100', '1.23456元'), add('200', '0.0123')]).toEqual([
    '',
    '梯度价数量区间设置有误',
    '',
    '',
  ])
  expect([tiersText(one), add('300', '1')]).toEqual([
    '1–99 0.57, 100–100 1.23456, 101–200 0.0123',
    '梯度价最多只能填入3条',
  ])
  const { list } = toQuotation(one, { hour_expired: '24', limit_freepost: '0' })
  expect(list.map(({ price }) => price)).toEqual([5700, 12_345, 123])

  removeLastTier(one)
  expect(one.price_data.count1).toBe('101')
})

test('the minimum order must be a multiple of the package size, and the first price tier begins with it', () => {
  const settled = (min_unit: string, min_buy: string) => {
    const one = draft()
    fillTiers(one, tiers([1, 5000], [100, 4000]))
    const message = checkMinimums(Object.assign(one, { min_unit, min_buy }), 'min_buy')
    return [message, one.min_buy, tiersText(one) || one.price_data.count1]
  }
  expect([settled('3', '10'), settled('5', '5'), settled('1', '1')]).toEqual([
    ['最小订单量需为最小包装的整数倍', '', '1–99 0.5'],
    ['梯度价已重置，请重新填写', '5', '5'],
    ['', '1', '1–99 0.5'],
  ])
})
