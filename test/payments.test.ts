import { expect, test } from 'vitest'
import { auctionOrders } from '../sandbox/auction/order_data'
import { services } from '../sandbox/auction/service_data'
import { TABS } from '../src/shell/route_registry'
import type { SaleName } from '../src/trade/payment/api'
import {
  fillByPlaceholder,
  press,
  type ReceivedRequest,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
  waitForText,
} from './phone'

const phone = usePhone()
const LIST = '/moduleIC/pages/list/'
const ORDER = '/moduleAuction/pages/order/'
const PLANS = '/subPages/views/ai_personal/'

const sent = async (path: string) => (await phone.requestsTo(path)).length
const wonOrder = () =>
  [...phone.world().data(auctionOrders).values()].find((one) => one.state_flow === 1 && one.id_company_buyer === 2101)!
    .id_order

/** Makes the servers report an ordered auction service as unpaid, even after its payment. Returns the order's id. */
async function lateService(): Promise<number> {
  const known = phone.world().data(services)
  const { id_serv_order } = known.find((one) => one.order_ref === 70016)!
  const unpaid = { id_serv_order, id_serv: 2, order_ref: 70016, pay_flag: 1, state_order: 1, amount: 68_000 }
  await phone.mockResponse(`/serv/${id_serv_order}/order`, { body: { res: 's', data: unpaid }, times: 0 })
  return id_serv_order
}

interface Sold {
  as: string
  route: string | (() => Promise<string>)
  /** Names of the buttons that the user taps to pay. */
  taps: string[]
  /** The amount in the request to WeChat. Its unit depends on the kind of purchase. */
  fee?: number
  done: string
}

const SOLD: Record<SaleName, Sold> = {
  companyCoins: {
    as: 'admin',
    route: `${LIST}balance_recharge`,
    taps: ['立即充值', '微信支付'],
    fee: 100,
    done: '支付成功！',
  },
  ownCoins: {
    as: 'buyer',
    route: `${LIST}balance_recharge`,
    taps: ['立即充值', '微信支付'],
    fee: 50,
    done: '支付成功！',
  },
  storePackage: {
    as: 'starter',
    route: `${LIST}store_pay?id=502`,
    taps: ['微信支付'],
    fee: 3_000_000,
    done: '交易成功！',
  },
  storeDeposit: { as: 'seller', route: `${LIST}store_deposit_pay`, taps: ['立即充值'], fee: 3_000, done: '交易成功！' },
  priceIndex: {
    as: 'admin',
    route: `${PLANS}buy_set_meal?id=901`,
    taps: ['确定购买', '微信支付'],
    fee: 198_000,
    done: '支付成功！',
  },
  prospecting: {
    as: 'buyer',
    route: `${PLANS}took_set_meal?id=911`,
    taps: ['确定购买', '微信支付'],
    fee: 3_980_000,
    done: '支付成功',
  },
  auctionService: {
    as: 'buyer',
    route: async () => `${ORDER}service_buy?serv_id=${await lateService()}`,
    taps: ['微信支付'],
    done: '订单状态',
  },
  beans: {
    as: 'buyer',
    route: '/subPages/views/aiQA/topUp',
    taps: ['立即充值', '微信支付'],
    fee: 9.9,
    done: '充值成功',
  },
  consulting: {
    as: 'buyer',
    route: async () => `${ORDER}order?id=${wonOrder()}`,
    taps: ['确认竞买商品', '微信支付'],
    done: '待付款/收货',
  },
}

test.each(Object.entries(SOLD))('%s: an interrupted payment is continued, not made twice', async (_, sold) => {
  const { as, route, taps, fee, done } = sold
  const page = await phone.open(as, typeof route === 'string' ? route : await route())
  const tap = async () => {
    for (const name of taps) await topScreen(page).getByRole('button', { name, exact: true }).first().click()
  }
  const inWechat = async () => {
    await page.getByRole('dialog', { name: '微信登录' }).getByRole('button', { name: '成功' }).click()
    await page.getByRole('dialog', { name: '微信支付' }).waitFor()
  }
  await tap()
  await inWechat()
  await page.reload()

  // Nothing has been paid yet, so the next tap must continue the same payment.
  await tap()
  await inWechat()
  const prepared = [
    ...(await phone.requestsTo('/wechat/pay/getapp')),
    ...(await phone.requestsTo('/api/wechat/pay/getapp')),
  ]
  const [first, second] = prepared
  expect(second!.body.out_trade_no).toBe(first!.body.out_trade_no)
  expect(first!.body.total_fee).toBe(fee)
  await phone.ask(`/sandbox/paid/${first!.body.out_trade_no}`, {})
  await page.reload()

  // WeChat now has the money, so the reloaded app must deliver the purchase without a new payment.
  await topScreen(page).getByText(done).first().waitFor()
  expect([await sent('/payment/create/'), await sent('/api/payment/create')].sort()).toEqual([0, 1])
})

test("beans that were bought on the assistant's tab arrive even if the page was reloaded while WeChat was open", async () => {
  await phone.mockResponse('/api/balance/get', { body: { balance: 0, freeTimes: 0 }, times: 0 })
  const page = await phone.open('buyer')
  await page.getByPlaceholder('给KalvoAI发送消息').fill('LM358 有什么替代料？')
  for (const name of ['发送', '立即充值体验', '微信支付']) await press(page, name)
  await page.getByRole('dialog', { name: '微信登录' }).getByRole('button', { name: '成功' }).click()
  await page.getByRole('dialog', { name: '微信支付' }).waitFor()
  const [{ body }] = (await phone.requestsTo('/api/wechat/pay/getapp')) as [ReceivedRequest]
  await phone.ask(`/sandbox/paid/${body.out_trade_no}`, {})
  await page.reload()
  await page.getByRole('dialog').getByText('充值成功').waitFor()
})

test("a payment that one user has started isn't continued for another user who then signs in on the same phone", async () => {
  const page = await phone.open('buyer', `${LIST}balance_recharge`)
  const begin = async () => {
    await topScreen(page).getByRole('button', { name: '立即充值' }).first().click()
    await press(page, '微信支付')
    await page.getByRole('dialog', { name: '微信登录' }).getByRole('button', { name: '成功' }).click()
    await page.getByRole('dialog', { name: '微信支付' }).waitFor()
  }
  await begin()
  await page.reload()
  const go = (address: string) => page.evaluate((hash) => (location.hash = hash), address)
  await go(TABS.personal)
  await press(page, '设置')
  await press(page, '退出')
  await waitForScreen(page, '登录')
  await fillByPlaceholder(page, { 请输入您的手机号或邮箱: '17600006638', 请输入您的密码: 'kalvo2026' })
  await topScreen(page).getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '登录')
  await waitForScreen(page, '个人资料')
  await go(`${LIST}balance_recharge`)
  await begin()
  expect(await sent('/payment/create/')).toBe(2)
})

test("a paid store package isn't offered again, and the store opens as soon as the servers know of the payment", async () => {
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  await phone.mockResponse('/wechat/pay/query/icshop', { body: { res: 's' }, times: 0 })
  const page = await phone.open('starter', `${LIST}store_pay?id=502`)
  const taken = page.waitForResponse('**/sandbox/paid/*')
  await press(page, '微信支付')
  await taken
  await press(page, '返回')
  await waitForScreen(page, '个人资料')
  await press(page, '切换卖家')
  await press(page, '收到询价')
  await waitForBanner(page, '您已付款，正在等待支付结果，请勿重复支付')
  expect(await page.getByRole('dialog').count()).toBe(0)

  await phone.mockResponse('/wechat/pay/query/icshop', {
    body: { res: 's', data: { state_pay: 2, pay_no: '4200' } },
    times: 0,
  })
  await press(page, '收到询价')
  await waitForScreen(page, '收到询价')
  expect(phone.world().person('starter').roles).toContain(9)
  expect(await sent('/wechat/pay/getapp')).toBe(1)
})

test('a store membership is paid only once, even if the user buys different ones in two windows', async () => {
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  const page = await phone.open('starter', `${LIST}store_pay?id=502`)
  const other = await page.context().newPage()
  await other.goto(`${new URL(page.url()).origin}/?as=starter#${LIST}store_pay?id=501`)
  await waitForText(other, '普通店会员套餐')
  await phone.mockResponse('/icshop/create/payment/502', { delay: 3_000 })
  await press(page, '微信支付')
  await press(other, '微信支付')
  await waitForBanner(other, '正在支付，请勿重复支付')
  await waitForScreen(page, '支付成功')
  await waitForText(page, '4200') // the receipt is loaded
  await other.reload()
  await press(other, '微信支付')
  await waitForBanner(other, '上次支付成功，本次未付款')
  await waitForText(other, '旗舰店铺会员费')
  expect(await sent('/wechat/pay/getapp')).toBe(1)
})

test('a won lot is confirmed after its fee was paid, even if the app was closed and then opens on another screen', async () => {
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  const id = wonOrder()
  const order = phone.world().data(auctionOrders).get(id)!
  const page = await phone.open('buyer', `${ORDER}order?id=${id}`)
  await press(page, '确认竞买商品')
  await waitForText(page, '应收咨询费')
  await page.route('**/sandbox/paid/*', (route) => route.abort()) // the server doesn't learn of the payment
  const lost = page.waitForEvent('requestfailed', (request) => request.url().includes('/sandbox/paid/'))
  await press(page, '微信支付')
  await lost
  await page.close()
  expect(order.state_flow).toBe(1)

  await phone.mockResponse('/buyers/order/confirm', { body: { res: 'f', msg: '系统繁忙，请稍后重试' } })
  const again = await phone.open('buyer', `${LIST}balance_recharge`, {
    storageState: await page.context().storageState(),
  })
  await waitForBanner(again, '系统繁忙，请稍后重试')
  await waitForBanner(again, '支付成功')
  expect(order.state_flow).toBe(2)
})

test('a top-up that the user starts on two screens is paid only once, and the next tap continues it', async () => {
  const address = `${LIST}balance_recharge`
  const page = await phone.open('buyer', address)
  const buy = async () => {
    await topScreen(page).getByRole('button', { name: '立即充值' }).first().click()
    await press(page, '微信支付')
  }
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  await phone.mockResponse('/payment/create/user/recharge/payment', { delay: 5_000 })
  await phone.mockResponse('/wechat/pay/query/user/recharge', { body: { res: 's' }, times: 0 })
  const create = '**/payment/create/user/recharge/payment'
  const made = page.waitForResponse(create)
  await Promise.all([page.waitForRequest(create), buy()]) // a covered screen wouldn't send this request
  await page.evaluate((hash) => (location.hash = hash), `${address}?balance=1`)
  await page.locator('.screen.under[data-title="余额充值"]').waitFor({ state: 'attached' })
  await buy()
  await waitForBanner(page, '正在支付，请勿重复支付')
  await made
  // Waits until the action on the covered screen has ended, because only one payment can run at a time.
  await page.locator('.screen.under button:disabled').first().waitFor({ state: 'detached' })
  await press(page, '微信支付')
  await waitForBanner(page, '您已付款，正在等待支付结果，请勿重复支付')
  const [{ body }] = (await phone.requestsTo('/wechat/pay/getapp')) as [ReceivedRequest]
  await phone.mockResponse('/wechat/pay/query/user/recharge', {
    body: { res: 's', data: { id_payment: body.out_trade_no, state_pay: 2, pay_no: '4200' } },
    times: 0,
  })
  await waitForScreen(page, '充值成功')
  expect([await sent('/payment/create/'), await sent('/wechat/pay/getapp')]).toEqual([1, 1])
})
