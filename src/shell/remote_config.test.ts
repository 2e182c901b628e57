import { expect, test } from 'vitest'
import { check_btn_can, globalData, parseConfig } from './remote_config'

test('a switch is on for 1 in any form, and off for everything else', () => {
  globalData.app_btn_data = { a: '1', b: 1, c: true, d: '01', e: '1 ', f: 0 }
  expect('abcdefg'.split('').filter(check_btn_can)).toEqual(['a', 'b', 'c'])
})

test('the remote configuration is data between the first two "="', () => {
  expect(parseConfig('var x = {"app_wh":"aa"}')).toEqual({ app_wh: 'aa' })
  expect(parseConfig('var x = {"app_wh":"a=b"}')).toBeUndefined()
  expect(parseConfig('<html lang="zh">')).toBeUndefined()
})
