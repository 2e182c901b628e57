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
/** What the server says of a payment; nothing: no answer. The last one holds on. */
let says: (object | null | undefined)[] = []
const kept = new Map<string, string>()
vi.stubGlobal('addEventListener', () => {})
const asked = () => vi.mocked(server.get).mock.calls.filter(([path]) => path.startsWith('/wechat/pay/query/')).length
const read = () => vi.mocked(server.get).mock.calls.filter(([path]) => path.startsWith('/payment/get/')).length
const showBanner = vi.fn()
const storePackage = vi.fn()
let comeBack = () => {}

/** The app starts anew; what the device has kept is there. */
async function start(): Promise<void> {
  setDeliveryHandlers({ storePackage })
  watchPayments()
  await vi.advanceTimersByTimeAsync(0)
}

beforeEach(() => {
  vi.useFakeTimers()
  kept.clear()
  showBanner.mockClear()
  storePackage.mockReset().mockResolvedValue(true)
  vi.spyOn(storage, 'get').mockImplementation((key) => kept.get(key) ?? '')
  vi.spyOn(storage, 'set').mockImplementation((key, value) => void kept.set(key, value))
  vi.spyOn(device, 'onResume').mockImplementation((run) => (comeBack = run))
  vi.spyOn(screens, 'top').mockReturnValue({ showBanner, state: {} } as unknown as Screen)
  vi.spyOn(server, 'get').mockImplementation((async (path: string) => {
    if (path === '/get/user') return { user: { id: 1 } }
    if (!path.startsWith('/wechat')) return { res: 's' }
    const data = says.length > 1 ? says.shift() : says[0]
    return data === undefined ? undefined : { res: 's', data }
  }) as never)
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const begun = (stands: StartedPayment['stands'], sale: StartedPayment['sale'] = 'storePackage') => {
  const memory = paymentMemory(sale, 1)
  memory.save({ id_payment: 7 }, stands)
  return memory
}

test('what was paid and left is delivered for whoever depends on it, and told once', async () => {
  await start()
  const memory = begun('taken')
  says = [null, PAID]
  expect(await deliverPendingPurchases('ownCoins')).toBeUndefined()
  expect(await deliverPendingPurchases('storePackage')).toBe(false)
  expect(await Promise.all([deliverPendingPurchases('storePackage'), deliverPendingPurchases('storePackage')])).toEqual(
    [true, true],
  )
  expect(await deliverPendingPurchases('storePackage')).toBeUndefined()
  expect([asked(), storePackage.mock.calls.length, showBanner.mock.calls.length, read()]).toEqual([2, 1, 1, 1])
  expect(memory.get()?.stands).toBe('done')
  const sells = (opened: number) => !findRecentPurchase(opened, 'storePackage', 1)
  expect([sells(0), sells(Date.now()), sells(Date.now() + 10_000)]).toEqual([false, false, true]) // whoever comes later buys anew
  begun('taken')
  paymentMemory('storePackage', 2).save({ id_payment: 8 }, 'taken')
  says = [PAID, null]
  expect(await deliverPendingPurchases('storePackage')).toBe(false) // only one of the two has
})

test.each<
  [when: string, stands: StartedPayment['stands'], says: (object | null | undefined)[], asked: number, told: number]
>([
  ['it was paid', 'open', [PAID], 1, 1],
  ['nobody has heard of it at first', 'open', [null, PAID], 2, 1],
  ['nobody answers at first', 'open', [undefined, PAID], 2, 1],
  ['it was broken off', 'made', [PAID], 0, 0],
  ['WeChat had the money', 'taken', [null, PAID], 2, 1],
])('the phone has ended the app, and %s', async (_, stands, given, questions, told) => {
  begun(stands)
  says = given
  for (let starts = 0; starts < 3; starts++) await start()
  expect([asked(), showBanner.mock.calls.length]).toEqual([questions, told])
})

test('what was paid for and can no longer be had is told once, and never called a success', async () => {
  storePackage.mockResolvedValue({ refused: '交易已关闭', forGood: true })
  begun('taken')
  says = [PAID]
  await start()
  await start()
  expect(showBanner.mock.calls).toEqual([['交易已关闭']])
})

test('what is refused for now is told once and holds nobody up, until it succeeds', async () => {
  const why = { refused: '系统繁忙', forGood: false }
  storePackage.mockResolvedValueOnce(why).mockResolvedValueOnce(why)
  const memory = begun('taken')
  says = [PAID]
  await start()
  expect(isPaidButNotDelivered(memory.get()!)).toBe(false)
  await start()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(showBanner.mock.calls).toEqual([['系统繁忙'], ['支付成功', 1]])
})

test('beans are asked for once, also when the phone has ended the app before', async () => {
  begun('taken', 'beans')
  const ask = vi.spyOn(aiServer, 'get').mockResolvedValue({ res: 's', data: {} })
  await start()
  await start()
  expect(ask).toHaveBeenCalledTimes(1)
})

test('it is done on the return to the app, and without any; never while its own screen asks, and until it is done', async () => {
  await start()
  says = [PAID]
  const state = { shown: true }
  pollingScreens.set(7, { state } as Screen)
  begun('taken')
  comeBack()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(asked()).toBe(0)
  state.shown = false
  storePackage.mockResolvedValueOnce(false)
  comeBack()
  await vi.advanceTimersByTimeAsync(0)
  expect([asked(), showBanner.mock.calls.length]).toEqual([1, 0])
  await vi.advanceTimersByTimeAsync(60_000)
  expect([asked(), showBanner.mock.calls.length]).toEqual([2, 1])
})

test('whoever has opened WeChat gets what he has paid for, however late that is heard of: it is asked for ever more rarely', async () => {
  const memory = begun('open')
  says = [null]
  await start()
  await vi.advanceTimersByTimeAsync(3_600_000)
  expect(asked()).toBeLessThan(25)
  expect(memory.save(memory.get()!, 'open').since).toBe(Date.now() - 3_600_000) // its day doesn't begin anew
  await vi.advanceTimersByTimeAsync(30 * 86_400_000)
  expect(asked()).toBeLessThan(60) // it ends with the day
})
