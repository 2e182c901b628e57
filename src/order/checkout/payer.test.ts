import { expect, test, vi } from 'vitest'
import { http } from '../../platform/http'
import { askPayer } from './payer'

test.each([
  ['{"res":"s"}', { org_type: 0 }],
  ['{"res":"s","company":{"company_id":7,"org_type":2}}', { org_type: 2 }],
  ['{"res":"f","msg":"系统繁忙"}', { org_type: 0 }],
  ['<html>', '网络出错，请重试'], // an unreadable response must not count as "no company"
])('if the response about the company is %s, `askPayer` returns %j', async (company, payer) => {
  vi.spyOn(http, 'send').mockImplementation(async ({ url }) => ({
    status: 200,
    text: url.endsWith('/get/company') ? company : '{"res":"s","data":[]}',
  }))
  const found = await askPayer()
  expect(typeof found === 'string' ? found : { org_type: found.org_type }).toEqual(payer)
})
