import { afterEach, expect, test, vi } from 'vitest'
import { http } from '../platform/http'
import { storage } from '../platform/storage'
import { errorTextOf, handleResponseData, listOf, server, uri } from './server'
import { askOwnCompany, NOT_KNOWN } from './signed_in_user'
import { logout, restoreSession, saveSession, setUser, startSession } from './store'

const answers = (text: string, status = 200) => vi.spyOn(http, 'send').mockResolvedValue({ status, text })
afterEach(() => void vi.restoreAllMocks())

test('what goes out with a request: the header set by name, and values encoded once', async () => {
  const send = answers('{"res":"s"}')
  await server.get('/a', { code: 'A+B 1%', none: undefined })
  saveSession({ data: 'id', msg: 'key' })
  await server.post('/b', { phone: '+86 1' }, { header: 'cookie', type: 'form' })
  await server.post('/c', { n: 1 })
  expect(send.mock.calls.map(([request]) => ({ ...request, url: request.url.replace(/^.*localhost/, '') }))).toEqual([
    {
      method: 'GET',
      url: '/a?code=A%2BB+1%25',
      headers: { Cookie: '', 'X-Requested-With': 'XMLHttpRequest' },
      body: undefined,
    },
    {
      method: 'POST',
      url: '/b',
      headers: { Cookie: 'zolmek_zolmek=id', 'Content-Type': 'application/x-www-form-urlencoded' },
      body: 'phone=%2B86+1',
    },
    {
      method: 'POST',
      url: '/c',
      headers: {
        Cookie: 'zolmek_zolmek=id',
        'X-Requested-With': 'XMLHttpRequest',
        userkey: 'key',
        'Content-Type': 'application/json; charset=utf-8',
      },
      body: '{"n":1}',
    },
  ])
})

test.each([
  ['<html>', 200],
  ['', 200],
  ['null', 200],
  ['"失败"', 200],
  ['{"res":"s"}', 502],
])('%j with status %i is no answer', async (text, status) => {
  answers(text, status)
  expect(await server.get('/a')).toBeUndefined()
})

test('a bare number is an answer', async () => {
  answers('0')
  expect(await server.get('/get/biztime')).toBe(0)
})

test('codes are numbers, and stay as they came where the record goes back whole', async () => {
  const given = {
    data: [{ bargain: '0', state_order: '-21', has_tax: '', type_pay: '00', status: '30', id_type: '7' }],
    company: { org_type: '1', desc: 'a "level":"1"', is_green: '是' },
    level: '30',
  }
  answers(JSON.stringify(given, undefined, 1))
  expect(await server.get('/a')).toEqual({
    data: [{ ...given.data[0], bargain: 0, state_order: -21 }],
    company: { ...given.company, org_type: 1 },
    level: 30,
  })
  expect(await server.get('/a', {}, { asIs: true })).toEqual(given)
})

test.each(['../user/logout', '%2e%2e/user/logout', '..\\user\\logout', '.\t./user/logout', 'del/92167'])(
  'an id that leads elsewhere asks for nothing: %j',
  async (id) => {
    const send = answers('{"res":"s"}')
    expect(await server.post(uri`/hot/${id}`)).toBeUndefined()
    expect(await server.get(`/a//b/c.d..e/f%2F..`, { code: 'A/../B' })).toBeDefined()
    expect(send).toHaveBeenCalledTimes(1)
  },
)

test('what is put into an address stays one value there', () => {
  expect(
    uri`/a/${'1?b=#%2F'}/${'甲\ud83d@x.cn'}/${{ asIs: 'user/recharge' }}?${new URLSearchParams({ c: '乙 1' })}`,
  ).toBe('/a/1%3Fb%3D%23%252F/%E7%94%B2%EF%BF%BD@x.cn/user/recharge?c=%E4%B9%99+1')
})

test('an answer that was asked under a former session counts for nothing', async () => {
  const elsewhere = () => {
    setUser({ user: { id: 1, uname: '甲' } })
    vi.spyOn(storage, 'get').mockReturnValue('2') // in another window
    restoreSession()
  }
  for (const change of [logout, () => startSession({ data: 'other', msg: 'key' }), elsewhere]) {
    answers('{"user":{"uname":"甲"}}')
    const asked = server.get('/get/user')
    const file = server.text('/config')
    change()
    expect(await asked).toBeUndefined()
    expect(await file).toBeDefined() // the same for everybody
  }
})

test('a list holds what is there', () => {
  expect([[null, { id: 1 }, undefined], null, 'none'].map((given) => listOf(given as unknown[]))).toEqual([
    [{ id: 1 }],
    [],
    [],
  ])
})

test('a refusal for want of rights is told, any other stops in silence', () => {
  const say = vi.fn()
  const checks = [{ res: 'f' }, { response_status: 'NO_PERS', message: '没有权限' }, '{"response_status":"UN_LOGIN"}']
  expect(checks.map((answer) => handleResponseData(answer as never, say))).toEqual([true, false, false])
  expect(say.mock.calls).toEqual([['没有权限']])
})

test.each([
  ['{"res":"s","response_status":"NO_PERS","message":"没有查看权限","msg":"NO_PERS"}', 'f', '没有查看权限'],
  ['{"res":"f","msg":"订单不存在"}', 'f', '订单不存在'],
  ['{"res":"f","msg":"NO_ROLE"}', 'f', '未知提示'],
  ['{"response_status":"UN_LOGIN"}', 'f', '未知提示'],
  ['<html>', undefined, '请检查网络后重试'],
])('%s is %s for people: %s', async (text, res, why) => {
  answers(text)
  const response = await server.get('/a')
  expect([response?.res, errorTextOf(response)]).toEqual([res, why])
})

test.each([
  ['{"res":"s"}', null],
  ['{"res":"s","company":{"company_id":0}}', null],
  ['{"res":"s","company":{"company_id":7}}', { company_id: 7 }],
  ['{"response_status":"NO_ROLE","message":"您没有权限查看"}', null],
  ['{"res":"f","msg":"系统繁忙"}', null],
  ['<html>', NOT_KNOWN],
])('a company, none, or nobody knows: %s', async (text, company) => {
  answers(text)
  expect(await askOwnCompany()).toEqual(company)
})
