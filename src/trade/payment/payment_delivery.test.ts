import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { device } from '../../platform/device'
import { storage } from '../../platform/storage'
import { type Screen, screens } from '../../shell/navigation'
import { aiServer, server } from '../../shell/server'
import {
  deliverPendingPurchases,
  findRecentPurchase,
  isPaidButNotDelivered,
  paymentMemory,
  pollingScreens,
  setDeliveryHandlers,
  type StartedPayment,
  watchPayments,
} from './payment_delivery'

const PAID = { state_pay: 2, pay_no: '4200' }
/** The server's responses to queries of the payment, in order; `undefined` is a lost response. The last one repeats. */
let paymentStates: (object | null | undefined)[] = []
const stored = new Map<string, string>()
vi.stubGlobal('addEventListener', () => {})
const queryCount = () =>
  vi.mocked(server.get).mock.calls.filter(([path]) => path.startsWith('/wechat/pay/query/')).length
const receiptCount = () => vi.mocked(server.get).mock.calls.filter(([path]) => path.startsWith('/payment/get/')).length
const showBanner = vi.fn()
const storePackage = vi.fn()
let resumeApp = () => {}

/** Simulates an app restart, which doesn't delete the device's storage. */
async function startApp(): Promise<void> {
  setDeliveryHandlers({ storePackage })
  watchPayments()
  await vi.advanceTimersByTimeAsync(0)
}

beforeEach(() => {
  vi.useFakeTimers()
  stored.clear()
  showBanner.mockClear()
  storePackage.mockReset().mockResolvedValue(true)
  vi.spyOn(storage, 'get').mockImplementation((key) => stored.get(key) ?? '')
  vi.spyOn(storage, 'set').mockImplementation((key, value) => void stored.set(key, value))
  vi.spyOn(device, 'onResume').mockImplementation((run) => (resumeApp = run))
  vi.spyOn(screens, 'top').mockReturnValue({ showBanner, state: {} } as unknown as Screen)
  vi.spyOn(server, 'get').mockImplementation((async (path: string) => {
    if (path === '/get/user') return { user: { id: 1 } }
    if (!path.startsWith('/wechat')) return { res: 's' }
    const data = paymentStates.length > 1 ? paymentStates.shift() : paymentStates[0]
    return data === undefined ? undefined : { res: 's', data }
  }) as never)
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const savePayment = (stands: StartedPayment['stands'], sale: StartedPayment['sale'] = 'storePackage') => {
  const memory = paymentMemory(sale, 1)
  memory.save({ id_payment: 7 }, stands)
  return memory
}

test('a paid purchase whose screen has closed is delivered when a feature needs it, and the user is told once', async () => {
  await startApp()
  const memory = savePayment('taken')
  paymentStates = [null, PAID]
  expect(await deliverPendingPurchases('ownCoins')).toBeUndefined()
  expect(await deliverPendingPurchases('storePackage')).toBe(false)
  expect(await Promise.all([deliverPendingPurchases('storePackage'), deliverPendingPurchases('storePackage')])).toEqual(
    [true, true],
  )
  expect(await deliverPendingPurchases('storePackage')).toBeUndefined()
  expect([queryCount(), storePackage.mock.calls.length, showBanner.mock.calls.length, receiptCount()]).toEqual([
    2, 1, 1, 1,
  ])
  expect(memory.get()?.stands).toBe('done')
  const isSoldAgain = (opened: number) => !findRecentPurchase(opened, 'storePackage', 1)
  expect([isSoldAgain(0), isSoldAgain(Date.now()), isSoldAgain(Date.now() + 10_000)]).toEqual([false, false, true])
  savePayment('taken')
  paymentMemory('storePackage', 2).save({ id_payment: 8 }, 'taken')
  paymentStates = [PAID, null]
  expect(await deliverPendingPurchases('storePackage')).toBe(false) // only one of the two is paid
})

test.each<
  [
    when: string,
    stands: StartedPayment['stands'],
    states: (object | null | undefined)[],
    queries: number,
    banners: number,
  ]
>([
  ['the payment is paid', 'open', [PAID], 1, 1],
  ['the server learns of the payment late', 'open', [null, PAID], 2, 1],
  ['the first response is lost', 'open', [undefined, PAID], 2, 1],
  ['WeChat was never opened for the payment', 'made', [PAID], 0, 0],
  ['WeChat had already taken the money', 'taken', [null, PAID], 2, 1],
])(
  'app restarts query a payment at most until it is paid, and announce it at most once: %s',
  async (_, stands, states, queries, banners) => {
    savePayment(stands)
    paymentStates = states
    for (let starts = 0; starts < 3; starts++) await startApp()
    expect([queryCount(), showBanner.mock.calls.length]).toEqual([queries, banners])
  },
)

test('if the delivery of a paid purchase is refused for good, the user is told once, and sees no success message', async () => {
  storePackage.mockResolvedValue({ refused: '交易已关闭', forGood: true })
  savePayment('taken')
  paymentStates = [PAID]
  await startApp()
  await startApp()
  expect(showBanner.mock.calls).toEqual([['交易已关闭']])
})

test('if a delivery is refused for now, the user is told once and can go on, and the app retries until it succeeds', async () => {
  const why = { refused: '系统繁忙', forGood: false }
  storePackage.mockResolvedValueOnce(why).mockResolvedValueOnce(why)
  const memory = savePayment('taken')
  paymentStates = [PAID]
  await startApp()
  expect(isPaidButNotDelivered(memory.get()!)).toBe(false)
  await startApp()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(showBanner.mock.calls).toEqual([['系统繁忙'], ['支付成功', 1]])
})

test('a payment for beans is queried only once, even if the app restarts', async () => {
  savePayment('taken', 'beans')
  const ask = vi.spyOn(aiServer, 'get').mockResolvedValue({ res: 's', data: {} })
  await startApp()
  await startApp()
  expect(ask).toHaveBeenCalledTimes(1)
})

test('payments are checked on return to the app and at intervals, but not while their own screen polls', async () => {
  await startApp()
  paymentStates = [PAID]
  const state = { shown: true }
  pollingScreens.set(7, { state } as Screen)
  savePayment('taken')
  resumeApp()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(queryCount()).toBe(0)
  state.shown = false
  storePackage.mockResolvedValueOnce(false)
  resumeApp()
  await vi.advanceTimersByTimeAsync(0)
  expect([queryCount(), showBanner.mock.calls.length]).toEqual([1, 0])
  await vi.advanceTimersByTimeAsync(60_000)
  expect([queryCount(), showBanner.mock.calls.length]).toEqual([2, 1])
})

test('a payment for which WeChat was opened is checked at growing intervals, and no longer after a day', async () => {
  const memory = savePayment('open')
  paymentStates = [null]
  await startApp()
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(queryCount()).toBeLessThan(25)
  expect(memory.save(memory.get()!, 'open').since).toBe(Date.now() - 3_600_000) // saving a payment again keeps its age
  await vi.advanceTimersByTimeAsync(30 * 86_400_000)
  expect(queryCount()).toBeLessThan(60)
})
