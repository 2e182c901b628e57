import { expect, test, vi } from 'vitest'
import { http } from '../../platform/http'
import { askPayer } from './payer'

test.each([
  ['{"res":"s"}', { org_type: 0 }],
  ['{"res":"s","company":{"company_id":7,"org_type":2}}', { org_type: 2 }],
  ['{"res":"f","msg":"系统繁忙"}', { org_type: 0 }],
  ['<html>', '网络出错，请重试'], // unreadable, which doesn't mean that the company is uncertified
])("the buyer's type of company, if the response about it is %s", async (company, payer) => {
  vi.spyOn(http, 'send').mockImplementation(async ({ url }) => ({
    status: 200,
    text: url.endsWith('/get/company') ? company : '{"res":"s","data":[]}',
  }))
  const found = await askPayer()
  expect(typeof found === 'string' ? found : { org_type: found.org_type }).toEqual(payer)
})
