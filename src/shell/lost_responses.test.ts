import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { http } from '../platform/http'
import { storage } from '../platform/storage'
import { NOT_APPLIED, verifyAddedIfLost, verifyIfLost } from './lost_responses'
import { type Screen, screens } from './navigation'
import { server } from './server'
import { logout } from './store'

const answers = (text: string, status = 200) => vi.spyOn(http, 'send').mockResolvedValue({ status, text })
afterEach(() => void vi.restoreAllMocks())

test('a change is looked for only when no answer came, and never in another session', async () => {
  const arrived = vi.fn(async () => 'found' as const)
  const send = (n: number) => verifyIfLost(server.post<string>('/a', { n }), arrived)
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
  arrived.mockResolvedValueOnce(NOT_APPLIED as never)
  expect(await send(5)).toEqual({ res: 'f', msg: '请检查网络后重试' })
  vi.spyOn(console, 'error').mockReturnValue()
  arrived.mockRejectedValueOnce(new TypeError('a bad record'))
  expect([await send(6), (await send(6))?.data]).toEqual([undefined, 'found'])
})

test('a change is looked for once more when the look got lost as well', async () => {
  const network = answers('', 502)
  const sent = verifyIfLost(
    server.post<string>('/a', { once: 'more' }),
    async () => (await server.get<string>('/b'))?.data,
  )
  await vi.waitFor(() => expect(network).toHaveBeenCalledTimes(2))
  answers('{"res":"s","data":"found"}')
  await vi.runAllTimersAsync()
  expect(await sent).toEqual({ res: 's', data: 'found' })
})

/** What the server has been sent. */
const there: { id: number; sum: number }[] = []
/** What gets through: everything, the way there alone, or nothing. */
let line: 'sound' | 'deaf' | 'dead' = 'sound'
const anew = vi.fn(async () => true)

/** Adds a sum, by which alone its record can be known. Gives whether it was done, or had been before, and how many went out. */
async function pay(what: string, { paid = true, sum = 20 } = {}) {
  const network = vi.spyOn(http, 'send').mockImplementation(async ({ method }) => {
    if (method === 'POST' && line !== 'dead') there.push({ id: there.length, sum })
    return line === 'sound' ? { status: 200, text: JSON.stringify({ res: 's', data: there }) } : undefined
  })
  network.mockClear()
  const asked = verifyAddedIfLost(
    server.post<unknown>('/a', { drawn: Math.random() }),
    {
      duplicateKey: `sum ${sum}`,
      rowsBefore: [...there],
      ask: () => server.list<(typeof there)[0]>('/a'),
      matches: (one) => one.sum === sum,
    },
    { changeKey: what, confirmResend: paid ? anew : undefined },
  )
  await vi.runAllTimersAsync()
  const response = await asked
  const out = network.mock.calls.filter(([{ method }]) => method === 'POST').length
  return [response?.fromEarlierTry ? 'earlier' : response?.res, out]
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'Date'] })
  vi.setSystemTime((now += 86_400_001)) // what the test before has left is over
  anew.mockReset().mockResolvedValue(true)
})
let now = Date.now()
afterEach(() => void vi.useRealTimers())

test('as long as nobody knows what has become of a change, the same is looked for, by what stood there before the first try', async () => {
  line = 'deaf'
  expect([await pay('a'), await pay('a')]).toEqual([
    [undefined, 1],
    [undefined, 0],
  ])
  line = 'sound'
  expect([await pay('a'), await pay('a')]).toEqual([
    ['earlier', 0],
    ['s', 1], // now it is meant
  ])
  line = 'dead'
  await pay('b')
  vi.setSystemTime(Date.now() + 180_000)
  line = 'sound'
  expect(await pay('b')).toEqual(['s', 1]) // the first never arrived
  expect(anew).not.toHaveBeenCalled()

  // The servers can still be at work on what has just been sent, also from another window.
  for (const windows of [1, 2]) {
    line = 'dead'
    await pay('c')
    const key = `unclear ${storage.get('userId')}`
    if (windows > 1) storage.set(key, storage.get(key).replace(/"page":[\d.e-]+/, '"page":1'))
    line = 'sound'
    expect([await pay('c'), anew.mock.calls.length]).toEqual([['s', 1], windows])
  }
})

test('what only is new proves no change that another one can have made', async () => {
  line = 'deaf'
  await pay('ten', { paid: false, sum: 10 })
  await pay('eleven', { paid: false, sum: 11 })
  line = 'sound'
  // Their records can't be taken for each other's.
  expect(await pay('ten', { paid: false, sum: 10 })).toEqual(['earlier', 0])
  expect(await pay('eleven', { paid: false, sum: 11 })).toEqual(['earlier', 0])

  line = 'dead'
  await pay('never arrived')
  line = 'deaf'
  await pay('arrived')
  line = 'sound'
  expect(await pay('another')).toEqual(['s', 1])
  // One of both has arrived, and nobody can tell which: their user decides.
  expect([await pay('never arrived'), anew.mock.calls.length]).toEqual([['s', 1], 1])
  expect([await pay('arrived'), anew.mock.calls.length]).toEqual([['earlier', 0], 1])
})

test('what nobody can tell after minutes goes out again; where it costs money, its user decides', async () => {
  const later = () => vi.setSystemTime(Date.now() + 200_000)
  for (const left of ['dead', 'deaf'] as const) {
    line = left
    await pay(left)
    await pay(`free ${left}`, { paid: false, sum: 0 })
    later()
    if (left === 'deaf') line = 'sound' // it is there, and can be anybody's by now
    expect(await pay(`free ${left}`, { paid: false, sum: 0 })).toEqual([left === 'deaf' ? 's' : undefined, 1])
    anew.mockResolvedValueOnce(false)
    expect([await pay(left), anew.mock.calls.length]).toEqual([[undefined, 0], 1])
    expect(await pay(left)).toEqual([left === 'deaf' ? 's' : undefined, 1])
    anew.mockClear()
  }
})

test('what a later one has added is not taken for the first, which never arrived', async () => {
  line = 'dead'
  await pay('first')
  line = 'sound'
  await pay('second')
  expect([await pay('first'), anew.mock.calls.length]).toEqual([['s', 1], 1])
})

test('a second try that is refused because the first has succeeded, has succeeded', async () => {
  const arrived = vi.fn(async () => undefined as string | undefined)
  const send = async () => {
    const asked = verifyIfLost(server.post<string>('/a', { once: 'refused' }), arrived)
    await vi.runAllTimersAsync()
    return asked
  }
  answers('', 502)
  expect(await send()).toBeUndefined()
  vi.setSystemTime(Date.now() + 200_000)
  answers('{"res":"f","msg":"已处理"}')
  arrived.mockResolvedValueOnce(undefined).mockResolvedValue('found')
  expect(await send()).toEqual({ res: 's', data: 'found', fromEarlierTry: true })
})

test('a list that made no sense once keeps nothing from going out later', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const out = answers('{"res":"s"}')
  const ask = vi.fn(async () => ({ res: 's' as const, data: [] as { id: number }[] }))
  const send = () =>
    verifyAddedIfLost(server.post('/a', { bad: 'list' }), { duplicateKey: 'bad list', ask, matches: () => true })
  ask.mockRejectedValueOnce(new TypeError('a bad record'))
  expect([(await send())?.res, out.mock.calls.length]).toEqual(['f', 0])
  expect([(await send())?.res, out.mock.calls.length]).toEqual(['s', 1])
})

test('a finished tap goes out although its user has left at once, unless it costs money', async () => {
  line = 'sound'
  const left = vi.spyOn(screens, 'top')
  for (const paid of [false, true]) {
    left.mockReturnValueOnce({} as Screen)
    expect(await pay('left', { paid })).toEqual(paid ? ['f', 0] : ['s', 1])
  }
})
