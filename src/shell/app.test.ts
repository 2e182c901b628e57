import { expect, test } from 'vitest'
import { check_btn_can, compareVersions, globalData, readConfig } from './app'

test.each([
  ['4.10.0', '4.9.9', 1],
  ['4.7', '4.7.0', 0],
  ['4.7.72', '4.7.73', -1],
  ['4.x.1', '4.0.1', 0],
] as const)('%s against %s is %i', (a, b, result) => expect(compareVersions(a, b)).toBe(result))

test('a switch is on for 1 in any form, and off for everything else', () => {
  globalData.app_btn_data = { a: '1', b: 1, c: true, d: '01', e: '1 ', f: 0 }
  expect('abcdefg'.split('').filter(check_btn_can)).toEqual(['a', 'b', 'c'])
})

test('the remote configuration is data between the first two "="', () => {
  expect(readConfig('var x = {"app_wh":"aa"}')).toEqual({ app_wh: 'aa' })
  expect(readConfig('var x = {"app_wh":"a=b"}')).toBeUndefined()
  expect(readConfig('<html lang="zh">')).toBeUndefined()
})
