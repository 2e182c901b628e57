import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { device } from '../../platform/device'
import { storage } from '../../platform/storage'
import { wechat } from '../../platform/wechat'
import { answerDialog, dialogs } from '../../shell/dialogs'
import { openScreen, restoreStack, type Screen, screenKey, screens, USER_LEFT } from '../../shell/navigation'
import { registerRoutes, TABS } from '../../shell/route_registry'
import { aiServer, type ApiResponse, server } from '../../shell/server'
import type { SaleName } from './api'
import { paymentMemory, setDeliveryHandlers, type StartedPayment, watchPayments } from './payment_delivery'
import { useWechatPay } from './wechat_pay'

const PAY = '/moduleIC/pages/list/balance_recharge'
const OVER = '/moduleIC/pages/list/account_balance'
vi.stubGlobal('history', { pushState: () => {}, replaceState: () => {} })
vi.stubGlobal('addEventListener', () => {})
const view = () => Promise.resolve({ default: {} })
registerRoutes(
  Object.fromEntries([...Object.values(TABS), PAY, OVER].map((path) => [path, { title: '', view }])),
  TABS.mall,
)

const paid = { state_pay: 2, pay_no: '4200' }
/**
 * The server's responses to queries of the payment, in order; null: no record, `undefined`: lost response. The last one
 * repeats.
 */
let serverRecords: (object | null | undefined)[] = []
let refusals: ApiResponse[] = []
const sent: [string, unknown][] = []
/** The phone's storage, which survives an app restart. */
const stored = new Map<string, string>()

beforeEach(() => {
  vi.useFakeTimers()
  serverRecords = [paid]
  refusals = []
  sent.length = 0
  stored.clear()
  vi.spyOn(storage, 'get').mockImplementation((key) => stored.get(key) ?? '')
  vi.spyOn(storage, 'set').mockImplementation((key, value) => void stored.set(key, value))
  vi.spyOn(wechat, 'signIn').mockResolvedValue({ unionid: '', openid: '', nickname: '' })
  vi.spyOn(wechat, 'pay').mockResolvedValue()
  vi.spyOn(server, 'post').mockImplementation((async (path: string, body: object) => {
    sent.push([path, JSON.parse(JSON.stringify(body))])
    if (path.startsWith('/payment')) return { res: 's', data: { id_payment: 7, id_use: 3 } }
    return refusals.shift() ?? { res: 's', data: { prepay_id: 'p' } }
  }) as never)
  vi.spyOn(server, 'get').mockImplementation((async (path: string) => {
    if (path === '/get/user') return { user: {} }
    sent.push([path, undefined])
    const data = serverRecords.length > 1 ? serverRecords.shift() : serverRecords[0]
    return data === undefined ? undefined : { res: 's', data }
  }) as never)
  vi.spyOn(aiServer, 'post').mockImplementation((...request) => server.post(...request))
  vi.spyOn(aiServer, 'get').mockImplementation((...request) => server.get(...request))
})
afterEach(() => {
  while (dialogs.questions.length) answerDialog(true)
  while (screens.top()?.route.path === PAY) screens.top()!.back()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

const createdCount = () => sent.filter(([path]) => path.startsWith('/payment/create')).length
const order = async () => ({ id_ref: 5 })

function openPaymentScreen(above?: 'above') {
  if (!above) openScreen(TABS.mall)
  openScreen(PAY, { balance: Math.random() })
  const screen = screens.top() as Screen
  screen.markBuilt()
  const app = createApp({})
  app.provide(screenKey, screen)
  const banner = vi.spyOn(screen, 'showBanner').mockReturnValue()
  return { screen, banner, pay: app.runWithContext(() => useWechatPay(() => {})) }
}

test.each([
  ['companyCoins', { price: 1_500 }, 'recharge', { money: 50_000 }, { body: '平台充值', total_fee: 1 }],
  ['ownCoins', { price: 50_000 }, 'user/recharge', {}, { body: '平台充值', total_fee: 50 }],
  [
    'storePackage',
    { price: 1_500, body: ({ id_use }: { id_use?: number }) => ['', '', '', 'IC保证金'][id_use!]! },
    'icshop',
    {},
    { body: 'IC保证金', total_fee: 1_500, spbill_create_ip: '' },
  ],
  [
    'storeDeposit',
    { price: 5_000_999, body: '保证金充值费用' },
    'icshop',
    {},
    { body: '保证金充值费用', total_fee: 5_000 },
  ],
  ['auctionService', { body: '代拍照' }, 'serv', {}, { body: '代拍照' }],
  ['consulting', {}, 'consult', {}, { body: '平台咨询服务费' }],
] as const)('%s: the app sends the right requests for a payment', async (name, purchase, kind, record, prepay) => {
  const { pay } = openPaymentScreen()
  const done = pay(name, { item: 1, order: async () => ({ id_ref: 5, money: 50_000 }), ...purchase })
  await vi.advanceTimersByTimeAsync(5_000)
  expect(await done).toBe(true)
  expect(sent.filter(([path]) => path).slice(0, 2)).toEqual([
    [`/payment/create/${kind}/payment`, { id_ref: 5, ...record }],
    ['/wechat/pay/getapp', { out_trade_no: 7, ...prepay }],
  ])
  // For the consulting fee, the app polls two records. The fee's own record is polled more often, so the last request is
  // for that.
  const asked = name === 'consulting' ? '/consult/payment/1' : `/wechat/pay/query/${kind}`
  expect(sent.at(-1)![0]).toBe(asked)
})

const coins: SaleName = 'ownCoins'
const fee: SaleName = 'auctionService'
const fails = { errMsg: '微信返回失败' }
const lost = undefined

test.each<{
  when: string
  sale?: SaleName
  /** State of an earlier payment that the device has stored, e.g. from before an app restart. */
  before?: StartedPayment['stands']
  states: (object | null | undefined)[]
  refusal?: object
  prepay?: ApiResponse
  /** Expected: result of `pay`, number of created payments, number of times WeChat opened, last stored state. */
  then: [paid: boolean, created: number, opened: number, after?: StartedPayment['stands']]
  told?: string
  /** True if a message must say that an earlier payment succeeded and that nothing was paid now. */
  former?: true
}>([
  { when: 'no payment was started before', states: [paid], then: [true, 1, 1] },
  {
    when: 'the fee is stored as paid',
    sale: fee,
    before: 'done',
    states: [lost],
    then: [true, 0, 0],
    former: true,
  },
  {
    when: 'the user taps again right after the delivery',
    before: 'done',
    states: [lost],
    then: [true, 0, 0],
    former: true,
  },
  {
    when: 'the app ended in WeChat after the payment',
    before: 'open',
    states: [paid],
    then: [true, 0, 0],
    former: true,
  },
  { when: 'the app ended in WeChat before the payment', before: 'open', states: [null, paid], then: [true, 0, 1] },
  {
    when: 'the app ended in WeChat, and the response is lost',
    before: 'open',
    states: [lost],
    then: [false, 0, 0, 'open'],
    told: '网络',
  },
  {
    when: 'WeChat has the money, but the server learns of it late',
    before: 'taken',
    states: [null, lost, paid],
    then: [true, 0, 0],
    told: '您已付款',
    former: true,
  },
  {
    when: 'WeChat has the money for a fee, but the server does not know yet',
    sale: fee,
    before: 'taken',
    states: [null],
    then: [false, 0, 0, 'late'],
    told: '您已付款',
  },
  { when: 'WeChat reports a failure after taking the money', states: [paid], refusal: fails, then: [true, 1, 1] },
  { when: 'WeChat fails', states: [null], refusal: fails, then: [false, 1, 1, 'made'], told: '支付失败' },
  {
    when: 'WeChat fails again for a payment that it had opened before',
    before: 'open',
    states: [null],
    refusal: fails,
    then: [false, 0, 1, 'open'],
    told: '失败',
  },
  {
    when: 'WeChat fails, and the response about the payment is lost',
    states: [lost],
    refusal: fails,
    then: [false, 1, 1, 'open'],
    told: '网络',
  },
  {
    when: 'the server refuses the payment',
    states: [null],
    prepay: { res: 'f', msg: '维护中' },
    then: [false, 1, 0],
    told: '维护中',
  },
  {
    when: 'the server refuses because the payment is already paid',
    states: [paid],
    prepay: { res: 'f', msg: '已支付' },
    then: [true, 1, 0],
    former: true,
  },
  {
    when: 'the server sends no data for opening WeChat',
    states: [null],
    prepay: { res: 's' },
    then: [false, 1, 0],
    told: '创建支付失败',
  },
])('nothing is paid twice: $when', async ({ sale = coins, before, states, refusal, prepay, then, told, former }) => {
  const memory = paymentMemory(sale, 1)
  if (before) memory.save({ id_payment: 7 }, before)
  serverRecords = states
  if (refusal) vi.mocked(wechat.pay).mockRejectedValueOnce(refusal)
  if (prepay) refusals = [prepay]
  const { pay, banner } = openPaymentScreen()
  const done = pay(sale, { item: 1, order })
  await vi.advanceTimersByTimeAsync(10_000)
  const messages = [...banner.mock.calls.map(([text]) => text), ...dialogs.questions.map(({ text }) => text)]
  while (dialogs.questions.length) answerDialog(true)
  const [paid, records, opened, after = paid ? 'done' : undefined] = then
  expect([!!(await done), createdCount(), vi.mocked(wechat.pay).mock.calls.length, memory.get()?.stands]).toEqual([
    paid,
    records,
    opened,
    after,
  ])
  expect(messages).toEqual([told, former && '本次未付款'].filter(Boolean).map((text) => expect.stringContaining(text!)))
})

test.each<[what: string, stands: StartedPayment['stands'], response: ApiResponse]>([
  ['refuses to report an earlier payment', 'open', { res: 'f', msg: '订单不存在' }],
  ['still does not know of the money a day after WeChat took it', 'taken', { res: 's', data: null }],
])('when the server %s, the user decides whether to pay again', async (_, stands, response) => {
  paymentMemory(coins, 1).save({ id_payment: 6 }, stands)
  vi.setSystemTime(Date.now() + 86_400_001)
  const { pay } = openPaymentScreen()
  // After the first tap, creating the order fails. After the second tap, the app must ask the user again and call
  // `order(true)` again.
  const order = vi.fn(async (anew: boolean) => (anew ? { id_ref: 5 } : undefined)).mockResolvedValueOnce(undefined)
  for (const online of [false, true]) {
    serverRecords = [null]
    vi.mocked(server.get).mockResolvedValueOnce(response as never)
    const done = pay(coins, { item: 1, order })
    await vi.advanceTimersByTimeAsync(1_000)
    expect([dialogs.questions[0]?.text, createdCount()]).toEqual([
      expect.stringContaining(response.msg ?? '是否重新支付'),
      0,
    ])
    serverRecords = [online ? paid : null]
    answerDialog(true)
    await vi.advanceTimersByTimeAsync(5_000)
    expect([await done, createdCount()]).toEqual([online, Number(online)])
  }
})

test.each<[refusal: ApiResponse, text: string]>([
  [{ res: 'f', msg: '订单已关闭' }, '订单已关闭\n无法确认上次支付的结果，是否重新支付？'],
  [{ res: 's', msg: '10700' }, '无法确认上次支付的结果，是否重新支付？'],
])(
  'if WeChat was opened before and the server no longer accepts money, the user decides whether to pay again: %j',
  async (refusal, text) => {
    paymentMemory(coins, 1).save({ id_payment: 6 }, 'open')
    serverRecords = [null]
    refusals = [refusal]
    const { pay } = openPaymentScreen()
    const done = pay(coins, { item: 1, order })
    await vi.advanceTimersByTimeAsync(1_000)
    expect([dialogs.questions[0]?.text, createdCount()]).toEqual([text, 0])
    serverRecords = [paid]
    answerDialog(true)
    await vi.advanceTimersByTimeAsync(5_000)
    expect([await done, createdCount()]).toEqual([true, 1])
  },
)

test('after a price change, a new payment is created once the earlier one is known to be unpaid', async () => {
  paymentMemory(fee, 1).save({ id_payment: 6, price: 68_000 }, 'open')
  serverRecords = [null]
  const { pay } = openPaymentScreen()
  for (const [price, records] of [
    [68_000, 0],
    [98_000, 1],
  ] as const) {
    vi.mocked(wechat.pay).mockRejectedValueOnce(fails)
    void pay(fee, { item: 1, price, order })
    await vi.advanceTimersByTimeAsync(1_000)
    answerDialog(true)
    await vi.advanceTimersByTimeAsync(1_000)
    expect(createdCount()).toBe(records)
  }
})

test('the app waits for a payment despite missing records, lost responses and a covered screen', async () => {
  const { screen, pay } = openPaymentScreen()
  serverRecords = [null, { state_pay: 2 }, undefined, paid]
  const then = vi.fn()
  void pay('priceIndex', { item: 1, order }).then(then)
  await vi.advanceTimersByTimeAsync(4_500)
  openScreen(OVER)
  screens.top()!.markBuilt()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(then).not.toHaveBeenCalled()
  screens.top()!.back()
  await vi.advanceTimersByTimeAsync(1_500)
  expect(then).toHaveBeenCalledWith(true)
  expect(createdCount()).toBe(1)
  expect(screen.state.shown).toBe(true)
})

test('a user who leaves during the delivery gets a banner on his current screen, and the receipt counts as read', async () => {
  let delivered = (_: boolean) => {}
  setDeliveryHandlers({ ownCoins: () => new Promise((done) => (delivered = done)) })
  const { screen, pay } = openPaymentScreen()
  void pay('ownCoins', { item: 1, order })
  await vi.advanceTimersByTimeAsync(2_000)
  screen.back()
  const news = vi.spyOn(screens.top()!, 'showBanner').mockReturnValue()
  delivered(true)
  await vi.advanceTimersByTimeAsync(0)
  expect(news).toHaveBeenCalledExactlyOnceWith('支付成功', 1)
  expect(sent.at(-1)![0]).toBe('/payment/get/7')
  setDeliveryHandlers({})
})

/** Simulates a page reload that restores the payment screen with this id. Returns its mocked `onPaid` callback. */
async function reload(id: number) {
  restoreStack([{ id, owner: '', path: PAY, query: {} }])
  const screen = screens.top()!
  const onPaid = vi.fn()
  createApp({})
    .provide(screenKey, screen)
    .runWithContext(() => useWechatPay(onPaid))
  screen.markBuilt()
  watchPayments()
  await vi.advanceTimersByTimeAsync(9_000)
  screen.emit('show')
  await vi.advanceTimersByTimeAsync(2_000)
  return onPaid
}

test.each(['open', 'taken', 'done'] as const)(
  'after a page reload, the restored screen calls `onPaid` exactly once for a payment in the state "%s"',
  async (stands) => {
    vi.spyOn(device, 'onResume').mockReturnValue()
    paymentMemory(coins, 1).save({ id_payment: 7, from: 5 }, stands)
    if (stands === 'open') serverRecords = [null, null, paid] // the server learns of the payment late
    expect(await reload(5)).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id_payment: 7 }))
  },
)

test('a user who has covered the payment screen gets no receipt for coins, not even after a page reload', async () => {
  vi.spyOn(device, 'onResume').mockReturnValue()
  const { screen, pay } = openPaymentScreen()
  serverRecords = [null]
  void pay('ownCoins', { item: 1, order })
  await vi.advanceTimersByTimeAsync(2_000)
  openScreen(OVER)
  screens.top()!.markBuilt()
  serverRecords = [paid]
  expect(await reload(screen.id)).not.toHaveBeenCalled()
})

test('covering the screen ends the wait for coins and frees the button, and WeChat does not open over another screen', async () => {
  const { pay } = openPaymentScreen()
  serverRecords = [null]
  const paying = pay('ownCoins', { item: 1, order })
  await vi.advanceTimersByTimeAsync(2_000)
  openScreen(OVER)
  screens.top()!.markBuilt()
  expect(await paying).toBe(false)
  screens.top()!.back()

  let sendOrder = (_: { id_ref: number }) => {}
  const other = pay('ownCoins', { item: 2, order: () => new Promise((done) => (sendOrder = done)) })
  await vi.advanceTimersByTimeAsync(0)
  openScreen(OVER)
  screens.top()!.markBuilt()
  sendOrder({ id_ref: 5 })
  await expect(other).rejects.toBe(USER_LEFT)
  expect(wechat.pay).toHaveBeenCalledTimes(1)
  screens.top()!.back()
})

test('beans that arrive late: only a user whose balance has grown pays again, others get the receipt of the earlier payment', async () => {
  const { pay } = openPaymentScreen()
  const buy = async (has?: number) => {
    const done = pay('beans', { item: 'p1', has, order })
    await vi.advanceTimersByTimeAsync(1_000)
    return [!!(await done), vi.mocked(wechat.pay).mock.calls.length]
  }
  serverRecords = [{ state: 1 }, { state: 3 }]
  expect(await buy(8)).toEqual([false, 1])
  expect(await buy(8)).toEqual([true, 1])
  serverRecords = [{ state: 1 }, { state: 3 }]
  expect(await buy(8)).toEqual([false, 2])
  expect(await buy(108)).toEqual([true, 3])
})

test.each<[sale: SaleName, what: string, item: number]>([
  [coins, 'the same plan', 1],
  ['storePackage', 'another plan where one is enough', 2],
])(
  '%s: after another window has paid for %s, a screen that was already open charges nothing, a newer screen does',
  async (sale, _, item) => {
    const { pay } = openPaymentScreen()
    vi.advanceTimersByTime(60_000)
    paymentMemory(sale, item).save({ id_payment: 7 }, 'done')
    vi.advanceTimersByTime(60_000)
    for (const [tap, opened] of [
      [pay, 0],
      [openPaymentScreen('above').pay, 1],
    ] as const) {
      const done = tap(sale, { item: 1, order })
      await vi.advanceTimersByTimeAsync(5_000)
      expect([await done, vi.mocked(wechat.pay).mock.calls.length]).toEqual([true, opened])
    }
  },
)

test('only one screen pays at a time: a second screen can pay once the first has closed', async () => {
  let sendOrder = (_: { id_ref: number }) => {}
  const first = openPaymentScreen()
  const left = first.pay('ownCoins', { item: 1, order: () => new Promise((done) => (sendOrder = done)) })
  const second = openPaymentScreen('above')
  expect(await second.pay('ownCoins', { item: 1, order })).toBe(false)
  expect(second.banner.mock.lastCall![0]).toBe('正在支付，请勿重复支付')
  first.screen.back()
  sendOrder({ id_ref: 5 })
  await expect(left).rejects.toBe(USER_LEFT)
  void second.pay('ownCoins', { item: 1, order })
  await vi.advanceTimersByTimeAsync(5_000)
  expect([createdCount(), vi.mocked(wechat.pay).mock.calls.length]).toEqual([1, 1])
})

test('a payment belongs to the user who made it, and stays stored until it is settled, whatever the clock says', () => {
  stored.set('userId', '1')
  const [own, other] = [paymentMemory('ownCoins', 1), paymentMemory('ownCoins', 2)]
  stored.set('userId', '2')
  own.save({ id_payment: 7 }, 'taken')
  expect(paymentMemory('ownCoins', 1).get()).toBeUndefined()
  stored.set('userId', '1')
  expect(paymentMemory('ownCoins', 1).get()?.stands).toBe('taken')
  own.remove({ id_payment: 6 }) // not the stored payment, so nothing is removed
  other.save({ id_payment: 8 }, 'made') // unpaid, so it is deleted after a day
  vi.setSystemTime(Date.now() + 400 * 86_400_000)
  expect([own.get()?.id_payment, other.get()]).toEqual([7, undefined])
})

test('if the server refuses an outdated consulting fee, the app creates at most two new ones, and none if the fee is paid', async () => {
  const { pay, banner } = openPaymentScreen()
  const anew = vi.fn()
  const purchase = {
    item: 1,
    order: async (again: boolean) => {
      if (again) anew()
      return { id_ref: 5 }
    },
  }
  serverRecords = [null]
  refusals = [{ res: 'f' }, { res: 'f' }, { res: 'f' }, { res: 'f' }]
  for (let taps = 0; taps < 2; taps++) {
    expect(await pay('consulting', purchase)).toBe(false)
    expect(banner.mock.lastCall![0]).toBe('系统异常')
    expect(anew).toHaveBeenCalledTimes(2)
  }
  refusals = [{ res: 's', msg: '10700' }]
  expect(await pay('consulting', purchase)).toBe(false)
  expect(banner.mock.lastCall![0]).toBe('创建支付失败，请重新点击支付')
  expect(anew).toHaveBeenCalledTimes(3)

  serverRecords = [null, paid]
  refusals = [{ res: 'f' }]
  expect(await pay('consulting', purchase)).toBeTruthy()
  expect(anew).toHaveBeenCalledTimes(3)
  expect(wechat.pay).not.toHaveBeenCalled()
})
