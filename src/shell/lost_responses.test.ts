import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { http } from '../platform/http'
import { storage } from '../platform/storage'
import { NOT_APPLIED, verifyAddedIfLost, verifyIfLost } from './lost_responses'
import { type Screen, screens } from './navigation'
import { server } from './server'
import { logout } from './store'

const respondWith = (text: string, status = 200) => vi.spyOn(http, 'send').mockResolvedValue({ status, text })
afterEach(() => void vi.restoreAllMocks())

test('the result of a change is looked up only if the response was lost, and never in another session', async () => {
  const check = vi.fn(async () => 'found' as const)
  const send = (n: number) => verifyIfLost(server.post<string>('/a', { n }), check)
  respondWith('{"res":"f","msg":"已被取消"}')
  expect((await send(1))?.msg).toBe('已被取消')
  respondWith('', 502)
  const pending = send(2)
  logout()
  expect(await pending).toBeUndefined()
  expect(check).not.toHaveBeenCalled()
  expect(await send(3)).toEqual({ res: 's', data: 'found' })
  check.mockResolvedValueOnce(undefined as never)
  expect(await send(4)).toBeUndefined()
  check.mockResolvedValueOnce(NOT_APPLIED as never)
  expect(await send(5)).toEqual({ res: 'f', msg: '请检查网络后重试' })
  vi.spyOn(console, 'error').mockReturnValue()
  check.mockRejectedValueOnce(new TypeError('a bad record'))
  expect([await send(6), (await send(6))?.data]).toEqual([undefined, 'found'])
})

test('the check after a lost response is repeated once if its own response is lost too', async () => {
  const network = respondWith('', 502)
  const sent = verifyIfLost(
    server.post<string>('/a', { once: 'more' }),
    async () => (await server.get<string>('/b'))?.data,
  )
  await vi.waitFor(() => expect(network).toHaveBeenCalledTimes(2))
  respondWith('{"res":"s","data":"found"}')
  await vi.runAllTimersAsync()
  expect(await sent).toEqual({ res: 's', data: 'found' })
})

/** Payments that the server has received. */
const payments: { id: number; sum: number }[] = []
let connection: 'ok' | 'loses responses' | 'loses requests' = 'ok'
const confirmResend = vi.fn(async () => true)

/**
 * Pays a sum. The check recognises the payment only by this sum, so it can confuse equal sums. Returns the result
 * ('earlier' if an earlier try had worked) and the number of payments sent.
 */
async function pay(changeKey: string, { paid = true, sum = 20 } = {}) {
  const network = vi.spyOn(http, 'send').mockImplementation(async ({ method }) => {
    if (method === 'POST' && connection !== 'loses requests') payments.push({ id: payments.length, sum })
    return connection === 'ok' ? { status: 200, text: JSON.stringify({ res: 's', data: payments }) } : undefined
  })
  network.mockClear()
  const sending = verifyAddedIfLost(
    server.post<unknown>('/a', { drawn: Math.random() }),
    {
      duplicateKey: `sum ${sum}`,
      rowsBefore: [...payments],
      ask: () => server.list<(typeof payments)[0]>('/a'),
      matches: (one) => one.sum === sum,
    },
    { changeKey, confirmResend: paid ? confirmResend : undefined },
  )
  await vi.runAllTimersAsync()
  const response = await sending
  const requestCount = network.mock.calls.filter(([{ method }]) => method === 'POST').length
  return [response?.fromEarlierTry ? 'earlier' : response?.res, requestCount]
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  vi.setSystemTime((now += 86_400_001)) // a day later, so that changes of the previous test no longer matter
  confirmResend.mockReset().mockResolvedValue(true)
})
let now = Date.now()
afterEach(() => void vi.useRealTimers())

test('repeating a change with an unknown result first looks for records that are new since the first try', async () => {
  connection = 'loses responses'
  expect([await pay('a'), await pay('a')]).toEqual([
    [undefined, 1],
    [undefined, 0],
  ])
  connection = 'ok'
  expect([await pay('a'), await pay('a')]).toEqual([
    ['earlier', 0],
    ['s', 1], // the first payment's result is known, so this is a new payment
  ])
  connection = 'loses requests'
  await pay('b')
  vi.setSystemTime(Date.now() + 180_000)
  connection = 'ok'
  expect(await pay('b')).toEqual(['s', 1]) // the first request never arrived
  expect(confirmResend).not.toHaveBeenCalled()

  // A recent request may still reach the servers, so the user is asked before the payment is sent again: first after a
  // request of this window, then after one of another window.
  for (const windows of [1, 2]) {
    connection = 'loses requests'
    await pay('c')
    const key = `unclear ${storage.get('userId')}`
    if (windows > 1) storage.set(key, storage.get(key).replace(/"page":[\d.e-]+/, '"page":1'))
    connection = 'ok'
    expect([await pay('c'), confirmResend.mock.calls.length]).toEqual([['s', 1], windows])
  }
})

test('a new record does not count as the result of a change if another change may have created it', async () => {
  connection = 'loses responses'
  await pay('ten', { paid: false, sum: 10 })
  await pay('eleven', { paid: false, sum: 11 })
  connection = 'ok'
  // These two payments have different sums, so their records can't be confused.
  expect(await pay('ten', { paid: false, sum: 10 })).toEqual(['earlier', 0])
  expect(await pay('eleven', { paid: false, sum: 11 })).toEqual(['earlier', 0])

  connection = 'loses requests'
  await pay('never arrived')
  connection = 'loses responses'
  await pay('arrived')
  connection = 'ok'
  expect(await pay('another')).toEqual(['s', 1])
  // Only one of the two payments has arrived, but it isn't known which: the user is asked.
  expect([await pay('never arrived'), confirmResend.mock.calls.length]).toEqual([['s', 1], 1])
  expect([await pay('arrived'), confirmResend.mock.calls.length]).toEqual([['earlier', 0], 1])
})

test('after three minutes, a change with an unknown result is sent again; if it costs money, the user is asked first', async () => {
  const later = () => vi.setSystemTime(Date.now() + 200_000)
  for (const failure of ['loses requests', 'loses responses'] as const) {
    connection = failure
    await pay(failure)
    await pay(`free ${failure}`, { paid: false, sum: 0 })
    later()
    if (failure === 'loses responses') connection = 'ok'
    // After three minutes, the app sends the change again, even if the server has already recorded the first try.
    expect(await pay(`free ${failure}`, { paid: false, sum: 0 })).toEqual([
      failure === 'loses responses' ? 's' : undefined,
      1,
    ])
    confirmResend.mockResolvedValueOnce(false)
    expect([await pay(failure), confirmResend.mock.calls.length]).toEqual([[undefined, 0], 1])
    expect(await pay(failure)).toEqual([failure === 'loses responses' ? 's' : undefined, 1])
    confirmResend.mockClear()
  }
})

test('the record of a later payment is not taken for that of an earlier one, which never arrived', async () => {
  connection = 'loses requests'
  await pay('first')
  connection = 'ok'
  await pay('second')
  expect([await pay('first'), confirmResend.mock.calls.length]).toEqual([['s', 1], 1])
})

test('a repeated change counts as successful if it was refused because the first try had worked', async () => {
  const check = vi.fn(async () => undefined as string | undefined)
  const send = async () => {
    const sending = verifyIfLost(server.post<string>('/a', { once: 'refused' }), check)
    await vi.runAllTimersAsync()
    return sending
  }
  respondWith('', 502)
  expect(await send()).toBeUndefined()
  vi.setSystemTime(Date.now() + 200_000)
  respondWith('{"res":"f","msg":"已处理"}')
  check.mockResolvedValueOnce(undefined).mockResolvedValue('found')
  expect(await send()).toEqual({ res: 's', data: 'found', fromEarlierTry: true })
})

test('an addition to a list is not sent if loading the list fails, and the next try loads the list again', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const network = respondWith('{"res":"s"}')
  const ask = vi.fn(async () => ({ res: 's' as const, data: [] as { id: number }[] }))
  const send = () =>
    verifyAddedIfLost(server.post('/a', { bad: 'list' }), { duplicateKey: 'bad list', ask, matches: () => true })
  ask.mockRejectedValueOnce(new TypeError('a bad record'))
  expect([(await send())?.res, network.mock.calls.length]).toEqual(['f', 0])
  expect([(await send())?.res, network.mock.calls.length]).toEqual(['s', 1])
})

test('a change is sent even if the user leaves the screen at once, unless it costs money', async () => {
  connection = 'ok'
  const topScreen = vi.spyOn(screens, 'top')
  for (const paid of [false, true]) {
    topScreen.mockReturnValueOnce({} as Screen)
    expect(await pay('left', { paid })).toEqual(paid ? ['f', 0] : ['s', 1])
  }
})
