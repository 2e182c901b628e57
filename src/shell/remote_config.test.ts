import { expect, test } from 'vitest'
import { check_btn_can, globalData, parseConfig } from './remote_config'

test('a switch is on only if its value is "1", 1 or true', () => {
  globalData.app_btn_data = { a: '1', b: 1, c: true, d: '01', e: '1 ', f: 0 }
  expect('abcdefg'.split('').filter(check_btn_can)).toEqual(['a', 'b', 'c'])
})

test('a configuration file is a script that assigns JSON, and is ignored if it contains a second "="', () => {
  expect(parseConfig('var x = {"app_wh":"aa"}')).toEqual({ app_wh: 'aa' })
  expect(parseConfig('var x = {"app_wh":"a=b"}')).toBeUndefined()
  expect(parseConfig('<html lang="zh">')).toBeUndefined()
})
