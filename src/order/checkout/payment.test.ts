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

const says = (status: string, id = 5) => ({ code: '2000', status, id, paymentWay: '10' })
const NONE = { code: '-1' }
const FORMER = says('40', 4)
const LOST = undefined
const [SEEKS, FAILS, AGAIN] = ['网络出错，正在查询支付结果', '支付失败，请重新发起支付', '网络出错，请重试']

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
  /** What the bank says before anything is sent, and from so many seconds after that on. */
  before?: object
  bank?: Record<number, object>
  /** For so many seconds its first answer after that hangs, or its very first one. */
  hangs?: number
  early?: true
  /** The answers to what is sent: to a payment, and to the code for one. */
  answers: (object | undefined)[]
  /** Another window has sent a payment of such an order ten seconds ago; here something is sent eight seconds later. */
  other?: string
  /** In the banner, which is empty in the end where the last of it is. */
  reads: string[]
  ends: 'free' | 'waits' | 'code' | 'paid'
}>([
  { when: 'a payment never arrives', answers: [LOST], reads: [SEEKS, FAILS], ends: 'free' },
  {
    when: 'it never arrives, and the bank tells of the one before',
    before: FORMER,
    answers: [LOST],
    reads: ['支付失败', '', SEEKS, FAILS],
    ends: 'free',
  },
  {
    when: 'the bank is too busy for it, and the next one never arrives',
    before: FORMER,
    answers: [{ code: '5000', message: '系统繁忙' }, LOST],
    reads: ['支付失败', '', '系统繁忙', '', SEEKS, FAILS],
    ends: 'free',
  },
  {
    when: 'it fails in the same words as the one before',
    before: FORMER,
    answers: [FORMER],
    reads: ['支付失败', '', '支付失败'],
    ends: 'free',
  },
  {
    when: 'it wants its code, and only now the bank tells of the one before',
    before: FORMER,
    hangs: 3,
    early: true,
    answers: [says('21')],
    reads: [],
    ends: 'code',
  },
  {
    when: 'it arrives late, and the bank had been asked before that',
    bank: { 0: NONE, 6: says('30') },
    hangs: 9,
    answers: [LOST],
    reads: [SEEKS],
    ends: 'paid',
  },
  {
    when: 'it has arrived without an answer, and wants its code',
    bank: { 0: NONE, 1: says('21') },
    answers: [LOST],
    reads: [SEEKS, ''],
    ends: 'code',
  },
  {
    when: 'a code never arrives',
    bank: { 0: says('21') },
    answers: [says('21'), LOST],
    reads: [SEEKS, AGAIN],
    ends: 'code',
  },
  {
    when: 'a code arrives late, after an earlier wait',
    before: says('21'),
    bank: { 0: says('21'), 3: says('20') },
    hangs: 3,
    answers: [LOST],
    other: '90',
    reads: [SEEKS],
    ends: 'waits',
  },
  {
    when: 'the order has another number now, and is being paid under that',
    before: FORMER,
    answers: [],
    other: '91',
    reads: ['支付失败', ''],
    ends: 'waits',
  },
])('$when', async ({ before = NONE, bank = {}, hangs = 0, early, answers, other, reads, ends }) => {
  let [sent, since] = [0, Infinity]
  vi.spyOn(server, 'post').mockImplementation((async () => {
    since = Date.now()
    const data = answers[sent++]
    return data && { res: 's', data }
  }) as never)
  vi.spyOn(server, 'get').mockImplementation((async (path: string) => {
    if (path.includes('repay')) return { res: 's', data: { id_order: other ?? 90 } }
    if (path.includes('91')) return { res: 's', data: says('20', 6) }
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
  await vi.advanceTimersByTimeAsync(19_500) // nobody waits longer

  expect([read, sent]).toEqual([reads, answers.length])
  const free = pay.askingForCode ? 'code' : pay.working ? 'waits' : 'free'
  expect(screens.top()!.route.path === PAID ? 'paid' : free).toBe(ends)
})
