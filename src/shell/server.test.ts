import { afterEach, expect, test, vi } from 'vitest'
import { http } from '../platform/http'
import { storage } from '../platform/storage'
import { errorTextOf, handleResponseData, listOf, server, uri } from './server'
import { askOwnCompany, NOT_KNOWN } from './signed_in_user'
import { logout, restoreSession, saveSession, setUser, startSession } from './store'

const respondWith = (text: string, status = 200) => vi.spyOn(http, 'send').mockResolvedValue({ status, text })
afterEach(() => void vi.restoreAllMocks())

test('a request has the headers that its `header` option selects, and its values are encoded once', async () => {
  const send = respondWith('{"res":"s"}')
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
])('a response %j with status %i counts as lost', async (text, status) => {
  respondWith(text, status)
  expect(await server.get('/a')).toBeUndefined()
})

test('a response can be just a number', async () => {
  respondWith('0')
  expect(await server.get('/get/biztime')).toBe(0)
})

test('codes sent as text become numbers, unless `asIs` is set', async () => {
  const received = {
    data: [{ bargain: '0', state_order: '-21', has_tax: '', type_pay: '00', status: '30', id_type: '7' }],
    company: { org_type: '1', desc: 'a "level":"1"', is_green: '是' },
    level: '30',
  }
  respondWith(JSON.stringify(received, undefined, 1))
  expect(await server.get('/a')).toEqual({
    data: [{ ...received.data[0], bargain: 0, state_order: -21 }],
    company: { ...received.company, org_type: 1 },
    level: 30,
  })
  expect(await server.get('/a', {}, { asIs: true })).toEqual(received)
})

test.each(['../user/logout', '%2e%2e/user/logout', '..\\user\\logout', '.\t./user/logout', 'del/92167'])(
  'nothing is sent if an id would change the path: %j',
  async (id) => {
    const send = respondWith('{"res":"s"}')
    expect(await server.post(uri`/hot/${id}`)).toBeUndefined()
    expect(await server.get(`/a//b/c.d..e/f%2F..`, { code: 'A/../B' })).toBeDefined()
    expect(send).toHaveBeenCalledTimes(1)
  },
)

test("values can't change the structure of a URL", () => {
  expect(
    uri`/a/${'1?b=#%2F'}/${'甲\ud83d@x.cn'}/${{ asIs: 'user/recharge' }}?${new URLSearchParams({ c: '乙 1' })}`,
  ).toBe('/a/1%3Fb%3D%23%252F/%E7%94%B2%EF%BF%BD@x.cn/user/recharge?c=%E4%B9%99+1')
})

test('a response to a request of a former session is ignored', async () => {
  const signInElsewhere = () => {
    setUser({ user: { id: 1, uname: '甲' } })
    vi.spyOn(storage, 'get').mockReturnValue('2') // another window has signed in as another user
    restoreSession()
  }
  for (const change of [logout, () => startSession({ data: 'other', msg: 'key' }), signInElsewhere]) {
    respondWith('{"user":{"uname":"甲"}}')
    const asked = server.get('/get/user')
    const file = server.text('/config')
    change()
    expect(await asked).toBeUndefined()
    expect(await file).toBeDefined() // text files are the same for all users
  }
})

test('`listOf` leaves out missing entries, and returns an array if there is no list', () => {
  expect([[null, { id: 1 }, undefined], null, 'none'].map((received) => listOf(received as unknown[]))).toEqual([
    [{ id: 1 }],
    [],
    [],
  ])
})

test('a refusal for lack of permission shows its message, but a refusal for lack of a session does not', () => {
  const show = vi.fn()
  const checks = [{ res: 'f' }, { response_status: 'NO_PERS', message: '没有权限' }, '{"response_status":"UN_LOGIN"}']
  expect(checks.map((answer) => handleResponseData(answer as never, show))).toEqual([true, false, false])
  expect(show.mock.calls).toEqual([['没有权限']])
})

test.each([
  ['{"res":"s","response_status":"NO_PERS","message":"没有查看权限","msg":"NO_PERS"}', 'f', '没有查看权限'],
  ['{"res":"f","msg":"订单不存在"}', 'f', '订单不存在'],
  ['{"res":"f","msg":"NO_ROLE"}', 'f', '未知提示'],
  ['{"response_status":"UN_LOGIN"}', 'f', '未知提示'],
  ['<html>', undefined, '请检查网络后重试'],
])('response %s has the result %s, and its error text is %s', async (text, res, why) => {
  respondWith(text)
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
])('having no company differs from not knowing the company: %s', async (text, company) => {
  respondWith(text)
  expect(await askOwnCompany()).toEqual(company)
})
