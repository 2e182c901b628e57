import { expect, test } from 'vitest'
import { bank_logo, banks, findBanks, get_bank_name, registeredBranchName } from './bank'

test('the list contains the 684 banks of the partner bank, with codes in the known ranges', () => {
  const between = (from: number, to: number) =>
    banks.filter(({ bankID }) => Number(bankID) >= from && Number(bankID) <= to).length
  const ranges = [between(100, 105), between(201, 202), between(301, 321), between(401, 502), between(701, 701)]
  expect(ranges).toEqual([5, 2, 15, 84, 1])
  expect([between(1401, 1442), between(1501, 1980), between(3000, 3060), between(8001, 8001)]).toEqual([41, 477, 58, 1])
  expect(banks.length).toBe(684)
})

test('banks are found by their code or a part of their name', () => {
  expect([get_bank_name('102'), get_bank_name(102), get_bank_name('101')]).toEqual(['工商银行', '工商银行', ''])
  const names = (text: string) => findBanks(text).map(({ bank_name }) => bank_name)
  expect(names('')).toEqual(['邮储银行', '建设银行', '农业银行', '招商银行', '工商银行'])
  expect(names('浙江省农村')).toEqual(['浙江省农村信用社联合社', '浙江省农村信用社联合社'])
  expect(names('abc')).toEqual([])
})

test.each([
  ['工商银行', 'gongshang'],
  ['中国银行（香港）有限公司', 'zhongguoyinhang'],
  ['珠海华润银行', 'huarun'],
  ['南充市商业银行', 'sichuantianfu'],
  ['中国农业发展银行', 'nongyefazhan'],
  ['浙商银行温州银行', 'zheshang'],
  ['邮储银行', 'weizhi'],
  [undefined, 'weizhi'],
])('the logo of %s is %s', (name, logo) => expect(bank_logo(name)).toMatch(`/app/static/bank_logo/${logo}.png`))

test.each([
  ['中国银行深圳分行', '中国银行股份有限公司深圳分行'],
  ['招商银行', '招商银行股份有限公司'],
  ['农业银行转招商银行', '农业银行股份有限公司转招商'],
  ['中国银行股份', undefined],
  ['深圳', undefined],
  ['', undefined],
])('a branch search for "%s" also searches for %s', (text, whole) => expect(registeredBranchName(text)).toBe(whole))
