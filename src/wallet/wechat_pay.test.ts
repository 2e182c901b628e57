import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { wechat } from '../platform/wechat'
import { screenKey, open, type Screen, screens } from '../shell/navigation'
import { over, settle } from '../shell/over'
import { register, TABS } from '../shell/registry'
import { type Answer, server } from '../shell/server'
import { useWechatPay } from './wechat_pay'

const PAY = '/moduleIC/pages/list/balance_recharge'
const OVER = '/moduleIC/pages/list/account_balance'
vi.stubGlobal('history', { pushState: () => {}, replaceState: () => {} })
const view = () => Promise.resolve({ default: {} })
register(
  ([...Object.values(TABS), PAY, OVER] as const).map((path) => ({ path, title: '', view })),
  TABS.mall,
)

const paid = { state_pay: 2, pay_no: '4200' }
let states: (object | null | undefined)[] = []
let refusals: Answer[] = []
const sent: [string, unknown][] = []

beforeEach(() => {
  vi.useFakeTimers()
  states = [paid]
  refusals = []
  sent.length = 0
  vi.spyOn(wechat, 'signIn').mockResolvedValue({ unionid: '', openid: '', nickname: '' })
  vi.spyOn(wechat, 'pay').mockResolvedValue()
  vi.spyOn(server, 'post').mockImplementation((async (path: string, body: object) => {
    sent.push([path, JSON.parse(JSON.stringify(body))])
    if (path.startsWith('/payment')) return { res: 's', data: { id_payment: 7, id_use: 3 } }
    return refusals.shift() ?? { res: 's', data: { prepay_id: 'p' } }
  }) as never)
  vi.spyOn(server, 'get').mockImplementation((async (path: string) => {
    sent.push([path, undefined])
    const data = states.length > 1 ? states.shift() : states[0]
    return data === undefined ? undefined : { res: 's', data }
  }) as never)
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

function begin(above?: 'above') {
  if (!above) open(TABS.mall)
  open(PAY, { balance: Math.random() })
  const screen = screens.top() as Screen
  screen.ready()
  const app = createApp({})
  app.provide(screenKey, screen)
  const banner = vi.spyOn(screen, 'banner').mockReturnValue()
  return { screen, banner, pay: app.runWithContext(() => useWechatPay()) }
}

test.each([
  ['companyCoins', { price: 1_500, money: 50_000 }, 'recharge', { money: 50_000 }, { body: '平台充值', total_fee: 1 }],
  ['ownCoins', { price: 50_000, money: 1 }, 'user/recharge', {}, { body: '平台充值', total_fee: 50 }],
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
] as const)('%s: what goes out', async (name, purchase, kind, record, order) => {
  const { pay } = begin()
  const done = pay(name, { id_ref: 5, ...purchase })
  await vi.advanceTimersByTimeAsync(5_000)
  expect(await done).toBe(7)
  expect(sent.filter(([path]) => path).slice(0, 3)).toEqual([
    [`/payment/create/${kind}/payment`, { id_ref: 5, ...record }],
    ['/wechat/pay/getapp', { out_trade_no: 7, ...order }],
    [`/wechat/pay/query/${kind}`, undefined],
  ])
})

test('who has paid is waited for: no record, no number, no answer, and a covered screen between', async () => {
  const { screen, pay } = begin()
  states = [null, { state_pay: 2 }, undefined, paid]
  const then = vi.fn()
  void pay('ownCoins', { id_ref: 5, price: 1_000 }).then(then)
  await vi.advanceTimersByTimeAsync(4_500)
  open(OVER)
  screens.top()!.ready()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(then).not.toHaveBeenCalled()
  screens.top()!.back()
  await vi.advanceTimersByTimeAsync(1_500)
  expect(then).toHaveBeenCalledWith(7)
  expect(sent.filter(([path]) => path.startsWith('/payment'))).toHaveLength(1)
  expect(screen.state.shown).toBe(true)
})

test('a payment that was broken off can be begun again, and nothing opens for who has left', async () => {
  const { screen, pay } = begin()
  vi.mocked(wechat.pay).mockRejectedValueOnce({})
  const done = pay('ownCoins', { id_ref: 5 })
  await vi.advanceTimersByTimeAsync(0)
  expect(over.questions[0]!.text).toBe('支付失败')
  settle(true)
  expect(await done).toBeUndefined()
  void pay('ownCoins', { id_ref: 5 })
  screen.back()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(wechat.pay).toHaveBeenCalledTimes(1)
})

test('a service is asked about once; whoever has paid for it is not made to pay again, on a new screen either', async () => {
  const { screen, pay } = begin()
  states = [undefined, { state_pay: 1 }, paid]
  const first = pay('auctionService', { id_ref: 6 })
  await vi.advanceTimersByTimeAsync(0)
  expect(over.questions[0]!.text).toBe('刷新数据失败')
  settle(true)
  expect(await first).toBeUndefined()
  screen.back()
  const later = begin()
  expect(await later.pay('auctionService', { id_ref: 6 })).toBeUndefined()
  expect(later.banner).toHaveBeenLastCalledWith('您已付款，正在等待支付结果，请稍后再试')
  expect(await later.pay('auctionService', { id_ref: 6 })).toBe(7)
  expect(await later.pay('auctionService', { id_ref: 6 })).toBe(7)
  expect(wechat.pay).toHaveBeenCalledTimes(1)
})

test('what is being paid on two screens is paid once, on the later one', async () => {
  const covered = begin().pay('auctionService', { id_ref: 8 })
  const later = begin('above').pay('auctionService', { id_ref: 8 })
  expect([await covered, await later]).toEqual([undefined, 7])
  expect(wechat.pay).toHaveBeenCalledTimes(1)
})

test('a consulting fee whose record has grown old is made anew, twice at most, and never when it had been paid', async () => {
  const { pay, banner } = begin()
  const renew = vi.fn(async () => ({ id_ref: 6 }))
  states = [null]
  refusals = [{ res: 'f' }, { res: 'f' }, { res: 'f' }, { res: 'f' }]
  for (let taps = 0; taps < 2; taps++) {
    expect(await pay('consulting', { id_ref: 5, renew })).toBeUndefined()
    expect(banner).toHaveBeenLastCalledWith('系统异常')
    expect(renew).toHaveBeenCalledTimes(2)
  }
  refusals = [{ res: 's', msg: '10700' }]
  expect(await pay('consulting', { id_ref: 5, renew })).toBeUndefined()
  expect(banner).toHaveBeenLastCalledWith('创建支付失败，请重新点击支付')
  expect(renew).toHaveBeenCalledTimes(3)

  states = [paid]
  refusals = [{ res: 'f' }]
  const done = pay('consulting', { id_ref: 6, renew, also: { pace: 2_000, ask: async () => true } })
  await vi.advanceTimersByTimeAsync(2_000)
  expect(await done).toBe(7)
  expect(renew).toHaveBeenCalledTimes(3)
  expect(wechat.pay).not.toHaveBeenCalled()
})
