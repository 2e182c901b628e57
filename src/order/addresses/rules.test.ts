import { expect, test } from 'vitest'
import { addressRules } from './rules'

test('the recipient needs a mobile number of mainland China, Hong Kong or Taiwan', () => {
  const { fits } = addressRules([]).phone!
  const valid = [
    '13800005168',
    '19900005168',
    '85251230088',
    '+852-5123-0088',
    '0912345678',
    '912345678',
    '+886912345678',
  ]
  const invalid = ['12800005168', '1380000516', '0755-8800', '电话13800005168', '13800005168转2', '85241230088']
  expect(valid.filter((phone) => !fits!.test(phone))).toEqual([])
  expect(invalid.filter((phone) => fits!.test(phone))).toEqual([])
})
