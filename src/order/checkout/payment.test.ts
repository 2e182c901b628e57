import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createApp, reactive } from 'vue'
import { storage } from '../../platform/storage'
import { openScreen, type Screen, screenKey, screens } from '../../shell/navigation'
import { registerRoutes, TABS } from '../../shell/route_registry'
import { server } from '../../shell/server'
import { userStorage } from '../../shell/user_storage'
import { usePayment } from './payment'

const CHECKOUT = '/moduleIC/pages/goods/confirm_order_buyer'
const PAID = '/moduleIC/pages/goods/wait_ship_buyer'
const view = () => Promise.resolve({ default: {} })
vi.stubGlobal('history', { pushState: () => {}, replaceState: () => {} })
vi.stubGlobal('addEventListener', () => {})
vi.stubGlobal('document', {})
vi.stubGlobal('HTMLElement', class {})
registerRoutes(
  Object.fromEntries([...Object.values(TABS), CHECKOUT, PAID].map((path) => [path, { title: '', view }])),
  TABS.mall,
)

const reply = (status: string, id = 5) => ({ code: '2000', status, id, paymentWay: '10' })
const NONE = { code: '-1' }
const PREVIOUS = reply('40', 4)
const LOST = undefined
const [QUERYING, FAILED, RETRY] = ['网络出错，正在查询支付结果', '支付失败，请重新发起支付', '网络出错，请重试']

const kept = new Map<string, string>()
beforeEach(() => {
  vi.useFakeTimers()
  kept.clear()
  vi.spyOn(storage, 'get').mockImplementation((key) => kept.get(key) ?? '')
  vi.spyOn(storage, 'set').mockImplementation((key, value) => void kept.set(key, value))
})
afterEach(() => {
  screens.top()?.back()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test.each<{
  when: string
  /** The bank's response to status queries until a response in `bank` replaces it. Default: there is no payment. */
  before?: object
  /** Later responses to status queries, keyed by the seconds since the buyer last sent a payment or an SMS code. */
  bank?: Record<number, object>
  /** Delay of the first status response after the buyer has sent a payment, in seconds. */
  hangs?: number
  /** If set, `hangs` delays the response to the app's very first status query, which is sent before the payment. */
  early?: true
  /** The responses to the payments and SMS codes that the buyer sends, in this order. */
  answers: (object | undefined)[]
  /**
   * The order number that `renewPayment` returns. Another window has sent a payment for this number 10 s before the
   * test starts. The buyer pays 8 s after the start.
   */
  other?: string
  /** The messages in the banner, one after the other. An empty text: the message was hidden. */
  reads: string[]
  ends: 'can pay again' | 'waits for the bank' | 'is asked for the SMS code' | 'has paid'
}>([
  { when: 'a payment never arrives', answers: [LOST], reads: [QUERYING, FAILED], ends: 'can pay again' },
  {
    when: 'a payment never arrives, and the bank still reports the previous one',
    before: PREVIOUS,
    answers: [LOST],
    reads: ['支付失败', '', QUERYING, FAILED],
    ends: 'can pay again',
  },
  {
    when: 'the bank is too busy for a payment, and the next one never arrives',
    before: PREVIOUS,
    answers: [{ code: '5000', message: '系统繁忙' }, LOST],
    reads: ['支付失败', '', '系统繁忙', '', QUERYING, FAILED],
    ends: 'can pay again',
  },
  {
    when: 'a payment fails with the same result as the previous one',
    before: PREVIOUS,
    answers: [PREVIOUS],
    reads: ['支付失败', '', '支付失败'],
    ends: 'can pay again',
  },
  {
    when: 'a payment needs its SMS code, and a late status response still reports the previous payment',
    before: PREVIOUS,
    hangs: 3,
    early: true,
    answers: [reply('21')],
    reads: [],
    ends: 'is asked for the SMS code',
  },
  {
    when: 'a payment arrives late, after the bank has already been asked for its status',
    bank: { 0: NONE, 6: reply('30') },
    hangs: 9,
    answers: [LOST],
    reads: [QUERYING],
    ends: 'has paid',
  },
  {
    when: 'a payment arrives but its response is lost, and it needs its SMS code',
    bank: { 0: NONE, 1: reply('21') },
    answers: [LOST],
    reads: [QUERYING, ''],
    ends: 'is asked for the SMS code',
  },
  {
    when: 'an SMS code never arrives',
    bank: { 0: reply('21') },
    answers: [reply('21'), LOST],
    reads: [QUERYING, RETRY],
    ends: 'is asked for the SMS code',
  },
  {
    when: 'an SMS code arrives late, after the buyer has already waited for the payment',
    before: reply('21'),
    bank: { 0: reply('21'), 3: reply('20') },
    hangs: 3,
    answers: [LOST],
    other: '90',
    reads: [QUERYING],
    ends: 'waits for the bank',
  },
  {
    when: 'the order gets a new number, under which a payment is already running',
    before: PREVIOUS,
    answers: [],
    other: '91',
    reads: ['支付失败', ''],
    ends: 'waits for the bank',
  },
])('$when: the buyer $ends', async ({ before = NONE, bank = {}, hangs = 0, early, answers, other, reads, ends }) => {
  let [sent, since] = [0, Infinity]
  vi.spyOn(server, 'post').mockImplementation((async () => {
    since = Date.now()
    const data = answers[sent++]
    return data && { res: 's', data }
  }) as never)
  vi.spyOn(server, 'get').mockImplementation((async (path: string) => {
    if (path.includes('repay')) return { res: 's', data: { id_order: other ?? 90 } }
    if (path.includes('91')) return { res: 's', data: reply('20', 6) }
    const seconds = (Date.now() - since) / 1_000
    const data = Object.entries(bank).findLast(([from]) => Number(from) <= seconds)?.[1] ?? before
    if (sent || early) await new Promise((done) => setTimeout(done, hangs * 1_000)).then(() => (hangs = 0))
    return { res: 's', data }
  }) as never)
  if (other) userStorage('order payment').save(other, { before: '' }, Date.now() - 10_000)

  openScreen(TABS.mall)
  openScreen(CHECKOUT, { id: '90' })
  const screen = screens.top() as Screen
  const read: (string | undefined)[] = []
  const hide = () => void (read.at(-1) && read.push(''))
  screen.frame = { cmfToast: ({ mes }) => read.push(mes), cmfToastHide: hide }
  screen.markBuilt()
  const app = createApp({})
  app.provide(screenKey, screen)
  const pay = app.runWithContext(() => usePayment(reactive({ id_order: '90', load: () => {} }) as never))

  pay.zj_sure_check_do()
  await vi.advanceTimersByTimeAsync(other ? 8_000 : 0)
  for (let tries = 0; !pay.askingForCode && !pay.working && (!tries || sent < answers.length); tries++) {
    Object.assign(pay.zj_pay_data, { bindingTxSN: 'SN', payPwd: '246810', xy_agree: true })
    await pay.zj_sure_pay()
  }
  if (pay.askingForCode && sent < answers.length) await pay.zj_pay_sms('123456')
  // After this time, the app must have stopped waiting, unless the bank is still processing the payment.
  await vi.advanceTimersByTimeAsync(19_500)

  expect([read, sent]).toEqual([reads, answers.length])
  const unpaid = pay.askingForCode ? 'is asked for the SMS code' : pay.working ? 'waits for the bank' : 'can pay again'
  expect(screens.top()!.route.path === PAID ? 'has paid' : unpaid).toBe(ends)
})
