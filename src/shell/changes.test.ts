import { afterEach, expect, test, vi } from 'vitest'
import { http } from '../platform/http'
import { NOT_ARRIVED, orArrived, tells } from './changes'
import { server } from './server'
import { logout } from './store'

const answers = (text: string, status = 200) => vi.spyOn(http, 'send').mockResolvedValue({ status, text })
afterEach(() => void vi.restoreAllMocks())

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
