import { expect, test } from 'vitest'
import { bid } from '../sandbox/auction/bidding'
import { lotOf } from '../sandbox/auction/lots'
import { auctionOrders } from '../sandbox/auction/order_data'
import { notices } from '../sandbox/world/notices'
import { screens } from '../src/auction/screens'
import { testEveryScreen } from './every_screen'
import {
  answerDialog,
  loseResponse,
  press,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
  waitForText,
  waitForToast,
} from './phone'

const phone = usePhone()
const BUYERS = '/moduleAuction/pages/order/order'
const SELLERS = '/moduleAuction/pages/order/sole_order'

const wechat = (outcome: string) => phone.ask('/sandbox/wechat', { outcome })
const sent = async (path: string) => (await phone.requestsTo(path)).length

/** Returns an order in this state between the test users "buyer" and "seller". */
const inState = (state: number) =>
  [...phone.world().data(auctionOrders).values()].find(
    (order) => order.state_flow === state && order.id_company_sales === 2102 && order.id_company_buyer === 2101,
  )!

test('the winner of a lot can confirm, pay and receive it, and the seller can confirm the payment', async () => {
  const world = phone.world()
  const lot = lotOf(world, 70001)!
  lot.limit = 0
  bid(world, lot, 2101, 9_000)
  await phone.ask('/sandbox/clock', { now: lot.ltm_auction_end + 1_000 })
  expect(world.data(notices).get(5101)![0]).toMatchObject({ type_msg: 20, id_ref: lot.id_order })
  const list = await phone.open('buyer', '/moduleAuction/pages/list/my_auction')
  await waitForText(list, `订单编号：${lot.id_order}`)
  await topScreen(list).getByRole('button', { name: '确认竞买', exact: true }).first().click()
  await waitForText(list, String(lot.id_order))
  await waitForText(list, /^苏\*{4}$/)

  await wechat('ok')
  const order = inState(1)
  const page = await phone.open('buyer', `${BUYERS}?id=${order.id_order}`)
  const waiting = await phone.open('seller', `${SELLERS}?id=${order.id_order}`)
  await waitForText(waiting, '等待对方操作')
  await waitForText(page, '56400.000')
  await press(page, '确认竞买商品')
  await waitForText(page, '564.00')
  await press(page, '微信支付')
  await waitForText(page, '待付款/收货')
  await phone.mockResponse('/buyers/order/deal/done', { body: { res: 'f', msg: '卖家还没有备好货' } })
  await press(page, '已支付并收货')
  await answerDialog(page, '确定')
  await page.waitForTimeout(500)
  expect(await page.locator('.toast', { hasText: '卖家还没有备好货' }).isVisible()).toBe(true) // visible long enough to be read
  await press(page, '已支付并收货')
  await answerDialog(page, '确定')
  await waitForText(page, '待卖家确认收款')

  await waiting.reload()
  await waitForText(waiting, '深圳市海图智能设备有限公司')
  await press(waiting, '确认收款')
  await answerDialog(waiting, '确定')
  await waitForText(waiting, '交易完成')
})

test("the fee for a won lot isn't paid twice if the user taps again, or leaves before the server knows of his payment", async () => {
  const { id_order } = inState(1)
  const address = `${BUYERS}?id=${id_order}`
  const page = await phone.open('buyer', address)
  await wechat('cancel')
  await press(page, '确认竞买商品')
  await press(page, '微信支付')
  await page.locator('.van-dialog', { hasText: '支付失败' }).waitFor()
  await answerDialog(page, '确定')

  // WeChat has taken the money, but the server doesn't know of it yet.
  const fee = await phone.ask<object>('/sandbox/journal').then(() => inState(1).fee!)
  await phone.mockResponse(`/consult/payment/${id_order}`, {
    body: { res: 's', data: { ...fee, pay_flag: 1 } },
    times: 0,
  })
  await phone.mockResponse('/wechat/pay/query/consult', { body: { res: 's' }, times: 0 })
  await wechat('ok')
  const taken = page.waitForResponse('**/sandbox/paid/*')
  await press(page, '微信支付')
  await waitForText(page, '正在支付，请稍候')
  await taken
  await press(page, '关闭')
  const refused = '您已付款，正在等待支付结果，请勿重复支付'
  await press(page, '取消订单')
  await waitForBanner(page, refused)
  await press(page, '确认竞买商品')
  await page.goBack()
  await page.evaluate((hash) => (location.hash = hash), address)
  await waitForScreen(page, '订单详情')
  await press(page, '取消订单')
  await waitForBanner(page, refused)
  await press(page, '确认竞买商品')
  await press(page, '取消订单')
  await waitForBanner(page, refused)
  expect(await page.getByText(/应收咨询费|您确定要取消该订单吗/).count()).toBe(0)
  expect([await sent('/consult/order/'), await sent('/payment/create/')]).toEqual([1, 1])

  await phone.mockResponse('/wechat/pay/query/consult', { body: { res: 's', data: { pay_flag: 2 } }, times: 0 })
  await waitForText(page, '待付款/收货')
  expect([await sent('/wechat/pay/getapp'), await sent('/buyers/order/confirm')]).toEqual([1, 1])
})

test('the fee for a won lot can be paid even if the server refuses to report what became of an earlier attempt', async () => {
  const page = await phone.open('buyer', `${BUYERS}?id=${inState(1).id_order}`)
  await wechat('cancel')
  await press(page, '确认竞买商品')
  await press(page, '微信支付')
  await answerDialog(page, '确定')
  await press(page, '关闭')
  await phone.mockResponse('/wechat/pay/query/consult', { body: { res: 'f', msg: '支付单不存在' }, times: 2 })
  await wechat('ok')
  await press(page, '确认竞买商品')
  await press(page, '微信支付')
  await page.locator('.van-dialog', { hasText: '是否重新支付？' }).waitFor()
  await answerDialog(page, '确定')
  await waitForText(page, '待付款/收货')
})

test("the fee for a won lot isn't paid again if the phone closed the app right after the payment", async () => {
  const order = inState(1)
  const { id_order } = order
  const page = await phone.open('buyer', `${BUYERS}?id=${id_order}`)
  await press(page, '确认竞买商品')
  await waitForText(page, '应收咨询费')
  const unheard = { res: 's', data: { ...order.fee!, pay_flag: 1 } }
  await phone.mockResponse(`/consult/payment/${id_order}`, { body: unheard, times: 0 })
  await wechat('ok')
  await press(page, '微信支付')
  await expect.poll(() => order.fee!.pay_flag).toBe(2)
  await page.reload()
  await waitForText(page, '待付款/收货') // the app has found the payment and confirmed the order
  expect(await sent('/payment/create/')).toBe(1)
})

test('a buyer who pays the fee for a won lot after the deadline learns that it will be refunded', async () => {
  const order = inState(1)
  const page = await phone.open('buyer', `${BUYERS}?id=${order.id_order}`)
  await press(page, '确认竞买商品')
  await press(page, '微信支付')
  await page.getByRole('dialog', { name: '微信登录' }).getByRole('button', { name: '成功' }).click()
  const paying = page.getByRole('dialog', { name: '微信支付' }).getByRole('button', { name: '成功' })
  await paying.waitFor()
  await phone.ask('/sandbox/clock', { now: order.ltm_expired_at + 1_000 })
  await paying.click()
  await waitForBanner(page, '已付的咨询费将在1-3个工作日内原路退还')
  await waitForText(page, '买家超时未确认竞买商品')
})

test('if the server refuses to confirm a won lot after its fee was paid, the app repeats this until the buyer has the lot', async () => {
  const page = await phone.open('buyer', `${BUYERS}?id=${inState(1).id_order}`)
  await wechat('ok')
  await phone.mockResponse('/buyers/order/confirm', { body: { res: 'f', msg: '系统繁忙，请稍后重试' }, times: 0 })
  await press(page, '确认竞买商品')
  await press(page, '微信支付')
  await waitForBanner(page, '系统繁忙，请稍后重试')
  await press(page, '取消订单')
  await answerDialog(page, '关闭')
  await phone.mockResponse('/buyers/order/confirm', { times: 0 }) // accepted from now on
  await waitForText(page, '待付款/收货')
})

test("the fee for a won lot isn't paid again if a colleague has paid it meanwhile", async () => {
  const address = `${BUYERS}?id=${inState(1).id_order}`
  const [page, other] = [await phone.open('buyer', address), await phone.open('admin', address)]
  for (const each of [page, other]) {
    await press(each, '确认竞买商品')
    await waitForText(each, '应收咨询费')
  }
  await wechat('ok')
  for (const each of [page, other]) {
    await press(each, '微信支付')
    await waitForText(each, '待付款/收货')
  }
  expect([await sent('/wechat/pay/getapp'), await sent('/buyers/order/confirm')]).toEqual([1, 1])
})

test('the winner of a lot can cancel his order with a reason, or dispute it and withdraw the dispute', async () => {
  const [first, second] = [inState(1), inState(2)]
  const page = await phone.open('buyer', `${BUYERS}?id=${first.id_order}`)
  await press(page, '取消订单')
  await answerDialog(page, '确定')
  await press(page, '无法按时提货')
  await waitForText(page, '买家取消订单')
  const list = await phone.open('buyer', '/moduleAuction/pages/list/my_auction')
  await topScreen(list)
    .locator('article', { hasText: String(first.id_order) })
    .getByText('罚没保证金')
    .waitFor()
  expect((await phone.requestsTo('/buyers/order/giveup'))[0]!.body).toEqual({
    id_order: String(first.id_order),
    id_giveup_reason: '4',
  })

  await page.evaluate((hash) => (location.hash = hash), `${BUYERS}?id=${second.id_order}`)
  await press(page, '有争议')
  await waitForScreen(page, '订单有争议')
  await press(page, '确定')
  await waitForToast(page, '请输入争议内容')
  await topScreen(page).getByLabel('争议内容').fill('数量不足')
  await press(page, '确定')
  await waitForBanner(page, '反馈成功')
  await waitForScreen(page, '订单详情')
  await waitForText(page, '数量不足')
  await phone.mockResponse(`/buyers/order/${second.id_order}/confirm`, { drop: true })
  await press(page, '撤销争议')
  await answerDialog(page, '确定')
  await waitForBanner(page, '网络出错，请重试')
  await press(page, '撤销争议')
  await answerDialog(page, '确定')
  await waitForText(page, '待付款/收货')

  await page.route('**/buyers/feedback/order', loseResponse)
  await press(page, '有争议')
  await topScreen(page).getByLabel('争议内容').fill('批次不符')
  await press(page, '确定')
  await waitForBanner(page, '反馈成功')
})

test("an auction order can't be cancelled while it is being confirmed, and shows a dispute even if the user leaves early", async () => {
  const page = await phone.open('buyer', `${BUYERS}?id=${inState(2).id_order}`)
  const done = await phone.holdResponse('/buyers/order/deal/done', { body: { res: 'f', msg: '卖家还没有备好货' } })
  await press(page, '已支付并收货')
  await answerDialog(page, '确定')
  expect(await topScreen(page).getByRole('button', { name: '取消订单' }).isDisabled()).toBe(true)
  await done()
  await waitForToast(page, '卖家还没有备好货')

  const heard = await phone.holdResponse('/buyers/feedback/order')
  await press(page, '有争议')
  await topScreen(page).getByLabel('争议内容').fill('数量不足')
  await press(page, '确定')
  await page.goBack()
  await waitForScreen(page, '订单详情')
  await heard()
  await waitForText(page, '数量不足')
})

test('when the deadline of an open auction order passes, the screen shows at once that the order is closed', async () => {
  const order = inState(1)
  await phone.ask('/sandbox/clock', { now: order.ltm_expired_at - 9_000 })
  const page = await phone.open('buyer', `${BUYERS}?id=${order.id_order}`)
  await topScreen(page).getByRole('timer').waitFor()
  await waitForText(page, '买家超时未确认竞买商品')
  await page.waitForTimeout(2_500)
  expect(await sent(`/trade/get/order/${order.id_order}`)).toBe(2)
})

test('a buyer can order the pick-up service for his lot only once, unless it was refunded', async () => {
  const order = inState(2)
  const page = await phone.open('buyer', `${BUYERS}?id=${order.id_order}`)
  const path = `/serv/order/${order.id_goods_revision}`
  const VOID = 0
  const pickUps = (...flags: number[]) => {
    const data = flags.map((pay_flag, n) => {
      return { id_serv_order: n + 7, id_serv: 4, pay_flag, state_order: pay_flag === VOID ? -1 : 1 }
    })
    return phone.mockResponse(path, { body: { res: 's', data } })
  }
  await pickUps(3, 1, 2)
  await press(page, '陪提货')
  await waitForToast(page, '您已购买过该服务，不可重复购买')
  await pickUps(3, 1)
  await press(page, '陪提货')
  await page.locator('.van-dialog', { hasText: '您目前还有服务未完成购买，是否前往查看详情？' }).waitFor()
  await answerDialog(page, '取消')
  await pickUps(VOID, 3)
  await press(page, '陪提货')
  await page.locator('.van-dialog', { hasText: '您购买的陪提货服务已退款，是否要再次购买？' }).waitFor()
  await answerDialog(page, '确定')
  await waitForScreen(page, '购买服务')
  expect((await phone.requestsTo('/serv/order/add'))[0]!.body).toMatchObject({ id_serv: 4 })
})

test('a user who opens another screen before the app has ordered an auction service orders nothing, and stays on that screen', async () => {
  const page = await phone.open('buyer', `${BUYERS}?id=${inState(2).id_order}`)
  const pass = await phone.holdResponse('/contact/default')
  await press(page, '陪提货')
  await press(page, '有争议')
  await pass()
  await page.waitForTimeout(500)
  await waitForScreen(page, '订单有争议')
  expect(await sent('/serv/order/add')).toBe(0)
})

test.each([
  ['buyer', 'my_auction', '存在争议', '罚没保证金'],
  ['seller', 'sold_manage', '竞买结束', '争议判定买家责任，交易终止'],
])('the auction orders of the %s are listed under the tabs of their states', async (as, list, tab, tag) => {
  const { id_order, id_goods_revision } = inState(7)
  const page = await phone.open(as, `/moduleAuction/pages/list/${list}`)
  const cards = topScreen(page).locator('article')
  await expect.poll(() => cards.count()).toBe(7)
  await cards.last().scrollIntoViewIfNeeded()
  await topScreen(page).getByRole('tab', { name: tab, exact: true }).click()
  const card = cards.filter({ hasText: String(id_order) })
  await card.getByText(tag).waitFor()
  await card.getByText('数量：5000个').waitFor()
  expect(await cards.filter({ hasText: '待' }).count()).toBe(0)

  // The lot on a card is loaded only once, even if the user returns to the tab.
  await topScreen(page).getByRole('tab', { name: '全部', exact: true }).click()
  await expect.poll(() => cards.count()).toBe(7)
  await topScreen(page).getByRole('tab', { name: tab, exact: true }).click()
  await card.getByText('数量：5000个').waitFor()
  expect(await sent(`/anon/goods/auction/get/pros/${id_goods_revision}`)).toBe(1)
})

const of = (path: string) => Object.keys(screens).filter((one) => one.endsWith(path))
testEveryScreen(phone, ['order/order', 'sole_order', 'argue', 'my_auction', 'sold_manage'].flatMap(of), () => {
  const id = `id=${inState(2).id_order}`
  return { [BUYERS]: id, [SELLERS]: id, '/moduleAuction/pages/order/argue': `${id}&type=1` }
})
