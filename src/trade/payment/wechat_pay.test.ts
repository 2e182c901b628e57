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
/** What the server says of a payment: its record, null for none, nothing for no answer. The last one holds on. */
let states: (object | null | undefined)[] = []
let refusals: ApiResponse[] = []
const sent: [string, unknown][] = []
/** The phone's, which outlives the app. */
const kept = new Map<string, string>()

beforeEach(() => {
  vi.useFakeTimers()
  states = [paid]
  refusals = []
  sent.length = 0
  kept.clear()
  vi.spyOn(storage, 'get').mockImplementation((key) => kept.get(key) ?? '')
  vi.spyOn(storage, 'set').mockImplementation((key, value) => void kept.set(key, value))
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
    const data = states.length > 1 ? states.shift() : states[0]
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

const made = () => sent.filter(([path]) => path.startsWith('/payment/create')).length
const order = async () => ({ id_ref: 5 })

function begin(above?: 'above') {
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
] as const)('%s: what goes out', async (name, purchase, kind, record, prepay) => {
  const { pay } = begin()
  const done = pay(name, { item: 1, order: async () => ({ id_ref: 5, money: 50_000 }), ...purchase })
  await vi.advanceTimersByTimeAsync(5_000)
  expect(await done).toBe(true)
  expect(sent.filter(([path]) => path).slice(0, 2)).toEqual([
    [`/payment/create/${kind}/payment`, { id_ref: 5, ...record }],
    ['/wechat/pay/getapp', { out_trade_no: 7, ...prepay }],
  ])
  // Of the consulting fee its own record tells too, and sooner.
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
  /** How a payment of an earlier run of the app stands on the device. */
  before?: StartedPayment['stands']
  says: (object | null | undefined)[]
  refusal?: object
  prepay?: ApiResponse
  /** Whether it ends as paid, how often a payment was made and WeChat opened, and what is remembered then. */
  then: [paid: boolean, made: number, opened: number, after?: StartedPayment['stands']]
  told?: string
  /** He reads that he hasn't paid now, but before. */
  former?: true
}>([
  { when: 'nothing was begun', says: [paid], then: [true, 1, 1] },
  { when: 'a fee is known as paid', sale: fee, before: 'done', says: [lost], then: [true, 0, 0], former: true },
  { when: 'it is tapped again as soon as it has come', before: 'done', says: [lost], then: [true, 0, 0], former: true },
  { when: 'the app ended, and the money had gone', before: 'open', says: [paid], then: [true, 0, 0], former: true },
  { when: 'the app ended, and it had not', before: 'open', says: [null, paid], then: [true, 0, 1] },
  {
    when: 'the app ended, and nobody answers',
    before: 'open',
    says: [lost],
    then: [false, 0, 0, 'open'],
    told: '网络',
  },
  {
    when: 'WeChat had the money',
    before: 'taken',
    says: [null, lost, paid],
    then: [true, 0, 0],
    told: '您已付款',
    former: true,
  },
  {
    when: 'the same of a fee',
    sale: fee,
    before: 'taken',
    says: [null],
    then: [false, 0, 0, 'late'],
    told: '您已付款',
  },
  { when: 'WeChat fails, and the money has gone', says: [paid], refusal: fails, then: [true, 1, 1] },
  { when: 'WeChat fails', says: [null], refusal: fails, then: [false, 1, 1, 'made'], told: '支付失败' },
  {
    when: 'it fails once more',
    before: 'open',
    says: [null],
    refusal: fails,
    then: [false, 0, 1, 'open'],
    told: '失败',
  },
  { when: 'WeChat fails, and nobody answers', says: [lost], refusal: fails, then: [false, 1, 1, 'open'], told: '网络' },
  { when: 'it is refused', says: [null], prepay: { res: 'f', msg: '维护中' }, then: [false, 1, 0], told: '维护中' },
  {
    when: 'it is refused as paid',
    says: [paid],
    prepay: { res: 'f', msg: '已支付' },
    then: [true, 1, 0],
    former: true,
  },
  {
    when: 'there is nothing to pay with',
    says: [null],
    prepay: { res: 's' },
    then: [false, 1, 0],
    told: '创建支付失败',
  },
])('when $when', async ({ sale = coins, before, says, refusal, prepay, then, told, former }) => {
  const memory = paymentMemory(sale, 1)
  if (before) memory.save({ id_payment: 7 }, before)
  states = says
  if (refusal) vi.mocked(wechat.pay).mockRejectedValueOnce(refusal)
  if (prepay) refusals = [prepay]
  const { pay, banner } = begin()
  const done = pay(sale, { item: 1, order })
  await vi.advanceTimersByTimeAsync(10_000)
  const words = [...banner.mock.calls.map(([text]) => text), ...dialogs.questions.map(({ text }) => text)]
  while (dialogs.questions.length) answerDialog(true)
  const [paid, records, opened, after = paid ? 'done' : undefined] = then
  expect([!!(await done), made(), vi.mocked(wechat.pay).mock.calls.length, memory.get()?.stands]).toEqual([
    paid,
    records,
    opened,
    after,
  ])
  expect(words).toEqual([told, former && '本次未付款'].filter(Boolean).map((text) => expect.stringContaining(text!)))
})

test.each<[what: string, stands: StartedPayment['stands'], says: ApiResponse]>([
  ['refuses to speak of an earlier payment', 'open', { res: 'f', msg: '订单不存在' }],
  ['has heard nothing for a day of money that has gone', 'taken', { res: 's', data: null }],
])('when the server %s, the user decides whether to pay anew', async (_, stands, says) => {
  paymentMemory(coins, 1).save({ id_payment: 6 }, stands)
  vi.setSystemTime(Date.now() + 86_400_001)
  const { pay } = begin()
  // He is asked again when the line was dead just then. What still holds the former payment is told that it is given up.
  const order = vi.fn(async (anew: boolean) => (anew ? { id_ref: 5 } : undefined)).mockResolvedValueOnce(undefined)
  for (const online of [false, true]) {
    states = [null]
    vi.mocked(server.get).mockResolvedValueOnce(says as never)
    const done = pay(coins, { item: 1, order })
    await vi.advanceTimersByTimeAsync(1_000)
    expect([dialogs.questions[0]?.text, made()]).toEqual([expect.stringContaining(says.msg ?? '是否重新支付'), 0])
    states = [online ? paid : null]
    answerDialog(true)
    await vi.advanceTimersByTimeAsync(5_000)
    expect([await done, made()]).toEqual([online, Number(online)])
  }
})

test.each<[refusal: ApiResponse, text: string]>([
  [{ res: 'f', msg: '订单已关闭' }, '订单已关闭\n无法确认上次支付的结果，是否重新支付？'],
  [{ res: 's', msg: '10700' }, '无法确认上次支付的结果，是否重新支付？'],
])(
  'so he does when WeChat was opened for it before, and the server takes no money for it any more: %j',
  async (refusal, text) => {
    paymentMemory(coins, 1).save({ id_payment: 6 }, 'open')
    states = [null]
    refusals = [refusal]
    const { pay } = begin()
    const done = pay(coins, { item: 1, order })
    await vi.advanceTimersByTimeAsync(1_000)
    expect([dialogs.questions[0]?.text, made()]).toEqual([text, 0])
    states = [paid]
    answerDialog(true)
    await vi.advanceTimersByTimeAsync(5_000)
    expect([await done, made()]).toEqual([true, 1])
  },
)

test('what has got another price since is paid at that, once the earlier payment is known as unpaid', async () => {
  paymentMemory(fee, 1).save({ id_payment: 6, price: 68_000 }, 'open')
  states = [null]
  const { pay } = begin()
  for (const [price, records] of [
    [68_000, 0],
    [98_000, 1],
  ] as const) {
    vi.mocked(wechat.pay).mockRejectedValueOnce(fails)
    void pay(fee, { item: 1, price, order })
    await vi.advanceTimersByTimeAsync(1_000)
    answerDialog(true)
    await vi.advanceTimersByTimeAsync(1_000)
    expect(made()).toBe(records)
  }
})

test('who has paid is waited for: no record, no number, no answer, and a covered screen between', async () => {
  const { screen, pay } = begin()
  states = [null, { state_pay: 2 }, undefined, paid]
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
  expect(made()).toBe(1)
  expect(screen.state.shown).toBe(true)
})

test('who leaves while his purchase is being delivered reads of it where he is, and its receipt counts as read', async () => {
  let delivered = (_: boolean) => {}
  setDeliveryHandlers({ ownCoins: () => new Promise((done) => (delivered = done)) })
  const { screen, pay } = begin()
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

/** The page is loaded anew with this screen on top. Gives what follows a payment there. */
async function reload(id: number) {
  restoreStack([{ id, owner: '', path: PAY, query: {} }])
  const screen = screens.top()!
  const goOn = vi.fn()
  createApp({})
    .provide(screenKey, screen)
    .runWithContext(() => useWechatPay(goOn))
  screen.markBuilt()
  watchPayments()
  await vi.advanceTimersByTimeAsync(9_000)
  screen.emit('show')
  await vi.advanceTimersByTimeAsync(2_000)
  return goOn
}

test.each(['open', 'taken', 'done'] as const)(
  'a screen that is opened anew with its page goes on from what was paid there, once: %s',
  async (stands) => {
    vi.spyOn(device, 'onResume').mockReturnValue()
    paymentMemory(coins, 1).save({ id_payment: 7, from: 5 }, stands)
    if (stands === 'open') states = [null, null, paid] // the marketplace hears of it later
    expect(await reload(5)).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id_payment: 7 }))
  },
)

test('who has gone on to another screen gets no receipt of his coins, also when the page is loaded anew', async () => {
  vi.spyOn(device, 'onResume').mockReturnValue()
  const { screen, pay } = begin()
  states = [null]
  void pay('ownCoins', { item: 1, order })
  await vi.advanceTimersByTimeAsync(2_000)
  openScreen(OVER)
  screens.top()!.markBuilt()
  states = [paid]
  expect(await reload(screen.id)).not.toHaveBeenCalled()
})

test('coins are not waited for on a covered screen, whose button is free then; nor does WeChat open over another', async () => {
  const { pay } = begin()
  states = [null]
  const paying = pay('ownCoins', { item: 1, order })
  await vi.advanceTimersByTimeAsync(2_000)
  openScreen(OVER)
  screens.top()!.markBuilt()
  expect(await paying).toBe(false)
  screens.top()!.back()

  let answer = (_: { id_ref: number }) => {}
  const other = pay('ownCoins', { item: 2, order: () => new Promise((done) => (answer = done)) })
  await vi.advanceTimersByTimeAsync(0)
  openScreen(OVER)
  screens.top()!.markBuilt()
  answer({ id_ref: 5 })
  await expect(other).rejects.toBe(USER_LEFT)
  expect(wechat.pay).toHaveBeenCalledTimes(1)
  screens.top()!.back()
})

test('beans that have come late: who has seen them buys anew, whoever has not is led to what he has paid', async () => {
  const { pay } = begin()
  const buy = async (has?: number) => {
    const done = pay('beans', { item: 'p1', has, order })
    await vi.advanceTimersByTimeAsync(1_000)
    return [!!(await done), vi.mocked(wechat.pay).mock.calls.length]
  }
  states = [{ state: 1 }, { state: 3 }]
  expect(await buy(8)).toEqual([false, 1])
  expect(await buy(8)).toEqual([true, 1])
  states = [{ state: 1 }, { state: 3 }]
  expect(await buy(8)).toEqual([false, 2])
  expect(await buy(108)).toEqual([true, 3])
})

test.each<[sale: SaleName, what: string, item: number]>([
  [coins, 'the same', 1],
  ['storePackage', 'another one where one is enough', 2],
])('a screen sells no %s once another window has paid for %s since; a later screen does', async (sale, _, item) => {
  const { pay } = begin()
  vi.advanceTimersByTime(60_000)
  paymentMemory(sale, item).save({ id_payment: 7 }, 'done')
  vi.advanceTimersByTime(60_000)
  for (const [tap, opened] of [
    [pay, 0],
    [begin('above').pay, 1],
  ] as const) {
    const done = tap(sale, { item: 1, order })
    await vi.advanceTimersByTimeAsync(5_000)
    expect([await done, vi.mocked(wechat.pay).mock.calls.length]).toEqual([true, opened])
  }
})

test('one payment at a time: a second screen waits for the first, and begins when that has closed', async () => {
  let answer = (_: { id_ref: number }) => {}
  const first = begin()
  const left = first.pay('ownCoins', { item: 1, order: () => new Promise((done) => (answer = done)) })
  const second = begin('above')
  expect(await second.pay('ownCoins', { item: 1, order })).toBe(false)
  expect(second.banner.mock.lastCall![0]).toBe('正在支付，请勿重复支付')
  first.screen.back()
  answer({ id_ref: 5 })
  await expect(left).rejects.toBe(USER_LEFT)
  void second.pay('ownCoins', { item: 1, order })
  await vi.advanceTimersByTimeAsync(5_000)
  expect([made(), vi.mocked(wechat.pay).mock.calls.length]).toEqual([1, 1])
})

test('a payment belongs to its user, also when somebody else has signed in since, and stays until it is settled, whatever the clock says', () => {
  kept.set('userId', '1')
  const [mine, other] = [paymentMemory('ownCoins', 1), paymentMemory('ownCoins', 2)]
  kept.set('userId', '2')
  mine.save({ id_payment: 7 }, 'taken')
  expect(paymentMemory('ownCoins', 1).get()).toBeUndefined()
  kept.set('userId', '1')
  expect(paymentMemory('ownCoins', 1).get()?.stands).toBe('taken')
  mine.remove({ id_payment: 6 }) // an earlier one
  other.save({ id_payment: 8 }, 'made') // nobody has paid this one
  vi.setSystemTime(Date.now() + 400 * 86_400_000)
  expect([mine.get()?.id_payment, other.get()]).toEqual([7, undefined])
})

test('a consulting fee whose record has grown old is ordered anew, twice at most, and never when it had been paid', async () => {
  const { pay, banner } = begin()
  const anew = vi.fn()
  const purchase = {
    item: 1,
    order: async (again: boolean) => {
      if (again) anew()
      return { id_ref: 5 }
    },
  }
  states = [null]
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

  states = [null, paid]
  refusals = [{ res: 'f' }]
  expect(await pay('consulting', purchase)).toBeTruthy()
  expect(anew).toHaveBeenCalledTimes(3)
  expect(wechat.pay).not.toHaveBeenCalled()
})
