import { afterEach, expect, test, vi } from 'vitest'
import { http } from '../platform/http'
import { storage } from '../platform/storage'
import { at, handleResponseData, listOf, NOT_ARRIVED, orArrived, reasonOf, server, tells } from './server'
import { enterSession, logout, restoreSession, setUser, takeOverSession } from './store'
import { askCompany, unknown } from './who'

const answers = (text: string, status = 200) => vi.spyOn(http, 'send').mockResolvedValue({ status, text })
afterEach(() => void vi.restoreAllMocks())

test('what goes out with a request: the header set by name, and values encoded once', async () => {
  const send = answers('{"res":"s"}')
  await server.get('/a', { code: 'A+B 1%', none: undefined })
  enterSession({ data: 'id', msg: 'key' })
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

test.each(['../user/logout', '%2e%2e/user/logout', '..\\user\\logout', '.\t./user/logout', 'del/92167'])(
  'an id that leads elsewhere asks for nothing: %j',
  async (id) => {
    const send = answers('{"res":"s"}')
    expect(await server.post(at`/hot/${id}`)).toBeUndefined()
    expect(await server.get(`/a//b/c.d..e/f%2F..`, { code: 'A/../B' })).toBeDefined()
    expect(send).toHaveBeenCalledTimes(1)
  },
)

test('what is put into an address stays one value there', () => {
  expect(
    at`/a/${'1?b=#%2F'}/${'甲\ud83d@x.cn'}/${{ asIs: 'user/recharge' }}?${new URLSearchParams({ c: '乙 1' })}`,
  ).toBe('/a/1%3Fb%3D%23%252F/%E7%94%B2%EF%BF%BD@x.cn/user/recharge?c=%E4%B9%99+1')
})

test('an answer that was asked under a former session counts for nothing', async () => {
  const elsewhere = () => {
    setUser({ user: { id: 1, uname: '甲' } })
    vi.spyOn(storage, 'get').mockReturnValue('2') // in another window
    restoreSession()
  }
  for (const change of [logout, () => takeOverSession({ data: 'other', msg: 'key' }), elsewhere]) {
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
  const answer = await server.get('/a')
  expect([answer?.res, reasonOf(answer)]).toEqual([res, why])
})

test('a change is looked for only when no answer came, and never in another session', async () => {
  const arrived = vi.fn(async () => 'found' as const)
  const send = (n: number) => orArrived(server.post<string>('/a', { n }), arrived)
  answers('{"res":"f","msg":"已被取消"}')
  expect((await send(1))?.msg).toBe('已被取消')
  answers('', 502)
  const left = send(2)
  logout()
  expect(await left).toBeUndefined()
  expect(arrived).not.toHaveBeenCalled()
  expect(await send(3)).toEqual({ res: 's', data: 'found' })
  arrived.mockResolvedValueOnce(undefined as never)
  expect(await send(4)).toBeUndefined()
  arrived.mockResolvedValueOnce(NOT_ARRIVED as never)
  expect(await send(5)).toEqual({ res: 'f', msg: '请检查网络后重试' })
})

test('a change is looked for once more when the look got lost as well', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const network = answers('', 502)
  const sent = orArrived(
    server.post<string>('/a', { once: 'more' }),
    async () => (await server.get<string>('/b'))?.data,
  )
  await vi.waitFor(() => expect(network).toHaveBeenCalledTimes(2))
  answers('{"res":"s","data":"found"}')
  await vi.runAllTimersAsync()
  expect(await sent).toEqual({ res: 's', data: 'found' })
  vi.useRealTimers()
})

test('as long as nobody knows what has become of a change, the same is looked for, by what stood there before the first try', async () => {
  const there = ['old']
  /** What gets through: everything, the way there alone, or nothing. */
  let line: 'sound' | 'deaf' | 'dead' = 'sound'
  const network = vi.spyOn(http, 'send').mockImplementation(async ({ method }) => {
    if (method === 'POST' && line !== 'dead') there.push(`new ${there.length}`)
    return line === 'sound' ? { status: 200, text: JSON.stringify({ res: 's', data: there }) } : undefined
  })
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  const anew = vi.fn(async () => true)
  /** Gives whether it was done, or had been done before, and how many went out. */
  const tap = async (what: string, paid = false) => {
    network.mockClear()
    const sending = server.post<string>('/a', { what, drawn: Math.random() })
    const look = async (before: string[]) =>
      tells(await server.get<string[]>('/a'), (now) => now!.find((one) => !before.includes(one)) ?? false)
    const asked = orArrived(sending, look, [...there], { same: what, anew: paid ? anew : undefined })
    await vi.runAllTimersAsync()
    const answer = await asked
    return [
      answer?.earlier ? 'earlier' : answer?.res,
      network.mock.calls.filter(([{ method }]) => method === 'POST').length,
    ]
  }

  line = 'deaf'
  expect([await tap('a'), await tap('a'), await tap('b', true)]).toEqual([
    [undefined, 1],
    [undefined, 0],
    [undefined, 1],
  ])
  line = 'sound'
  expect([await tap('a'), await tap('a')]).toEqual([
    ['earlier', 0],
    ['s', 1], // now it is meant
  ])
  line = 'dead'
  await tap('c')
  line = 'sound'
  expect(await tap('c')).toEqual(['s', 1]) // the first never arrived

  // Nobody can tell for minutes: it goes out again, and where it costs money its user decides.
  line = 'dead'
  await tap('d')
  vi.setSystemTime(Date.now() + 200_000)
  expect([await tap('d'), await tap('d'), await tap('b', true)]).toEqual([
    [undefined, 1],
    [undefined, 0],
    [undefined, 1],
  ])
  expect(anew).toHaveBeenCalledOnce()
  anew.mockResolvedValue(false)
  vi.setSystemTime(Date.now() + 200_000)
  expect(await tap('b', true)).toEqual([undefined, 0])
  vi.useRealTimers()
})

test.each([
  ['{"res":"s"}', null],
  ['{"res":"s","company":{"company_id":0}}', null],
  ['{"res":"s","company":{"company_id":7}}', { company_id: 7 }],
  ['{"response_status":"NO_ROLE","message":"您没有权限查看"}', null],
  ['{"res":"f","msg":"系统繁忙"}', null],
  ['<html>', unknown],
])('a company, none, or nobody knows: %s', async (text, company) => {
  answers(text)
  expect(await askCompany()).toEqual(company)
})
