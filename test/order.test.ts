import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { changeState, scheduleTimeout } from '../sandbox/world/order_transitions'
import { type Trade, trades } from '../sandbox/world/orders'
import { screens } from '../src/order/screens'
import { TABS } from '../src/shell/route_registry'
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
} from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens), () => {
  const id = `id=${tradeIn(4).order.id_order}`
  return Object.fromEntries(Object.keys(screens).map((path) => [path, id]))
})

const BOUGHT = '/moduleIC/pages/list/buyer_order_list'
const SOLD = '/moduleIC/pages/list/seller_order_list'
const WAITS = '/moduleIC/pages/goods/wait_ship_buyer'

const card = (page: Page, { order }: Trade) => topScreen(page).locator('.drawn', { hasText: order.id_order })
/** Returns the first order of the test user "seller" that is in this state. */
const tradeIn = (state: number) =>
  phone
    .world()
    .data(trades)
    .find(({ order }) => order.state_order === state && order.id_saler === 2102)!

async function drawAside(page: Page, trade: Trade, way: number): Promise<void> {
  await card(page, trade).locator('article').hover() // waits until the list no longer moves
  const { x, y, width } = (await card(page, trade).boundingBox())!
  await page.mouse.move(x + width - 60, y + 20)
  await page.mouse.down()
  await page.mouse.move(x + width - 60 - way, y + 22, { steps: 4 })
  await page.mouse.up()
}

test('a buyer can filter his orders, open one, and delete those that may be deleted', async () => {
  const [unpaid, paid, bargained] = [tradeIn(1), tradeIn(3), tradeIn(22)]
  const page = await phone.open('buyer', TABS.mall)
  await page.evaluate((hash) => (location.hash = hash), BOUGHT)
  await card(page, unpaid).getByText('待付款').waitFor()
  // A bank transfer has a few extra fen, by which the platform recognises it.
  const { money_order, money_verify } = tradeIn(2).order
  await card(page, tradeIn(2))
    .getByText(`￥${(money_order + money_verify) / 100}`)
    .waitFor()
  // The list loads more rows when its end is visible.
  await topScreen(page).locator('.drawn').last().scrollIntoViewIfNeeded()
  await expect.poll(() => topScreen(page).locator('.drawn').count()).toBeGreaterThan(6)
  // When the user returns from another app, the list shows the order's new state and keeps the rows loaded so far.
  const shipped = tradeIn(4)
  changeState(phone.world(), shipped, 'received')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await card(page, shipped).getByText('交易结束').waitFor()
  expect(await topScreen(page).locator('.drawn').count()).toBeGreaterThan(6)

  await topScreen(page).getByRole('tab', { name: '待付款' }).click()
  await card(page, bargained).getByText('待付款').waitFor()
  await press(page, '更多')
  await topScreen(page).locator('.fall').getByRole('button', { name: '议价订单' }).click()
  await card(page, bargained).getByText('TPS5430DDAR').waitFor()
  await expect.poll(() => card(page, unpaid).count()).toBe(0)
  await topScreen(page).getByRole('tab', { name: '全部' }).click()

  // A short swipe must not uncover the delete button. Swiping one card closes the card that was swiped before.
  await card(page, unpaid).waitFor()
  await drawAside(page, unpaid, 38)
  await expect.poll(() => topScreen(page).getByRole('button', { name: '删除' }).count()).toBe(0)
  await drawAside(page, bargained, 60)
  await press(page, '删除')
  await waitForBanner(page, '该状态不能删除!')
  await drawAside(page, unpaid, 60)
  await press(page, '删除')
  await page.getByRole('button', { name: '确定' }).click()
  await waitForBanner(page, '删除成功!')
  await expect.poll(() => card(page, unpaid).count()).toBe(0)
  expect(await phone.requestsTo('/icorder/delete/')).toHaveLength(1)

  await topScreen(page).getByRole('tab', { name: '待发货' }).click()
  await card(page, paid).locator('article').click()
  await waitForScreen(page, '等待发货')
  await topScreen(page).locator('.part').getByText('STM32F103C8T6').waitFor()
  await topScreen(page).getByText('深圳市澜朵微电子有限公司').waitFor()
  await press(page, '返回')
  // The list still shows the tab that the user chose.
  await topScreen(page).getByRole('tab', { name: '待发货', selected: true }).waitFor()
  await page.goBack() // leads to the personal tab, although the user came from the mall
  await waitForScreen(page, '个人资料')
})

test('the list of sold orders marks and counts new orders until the seller has opened them', async () => {
  const page = await phone.open('seller', SOLD)
  const trade = tradeIn(22)
  await card(page, trade).getByText('new').waitFor()
  const count = async () =>
    Number((await topScreen(page).getByRole('tab', { name: '全部' }).textContent())!.replace('全部', ''))
  await expect.poll(count).toBeGreaterThan(1)
  const before = await count()
  await card(page, trade).locator('article').click()
  await expect.poll(() => trade.unread).toBe(false)
  await expect.poll(() => card(page, trade).count()).toBe(0) // the order's screen has opened
  await page.goBack()
  await expect.poll(count).toBe(before - 1)

  // A push message updates the list at once.
  changeState(phone.world(), trade, 'paid')
  await phone.ask('/sandbox/push', { title: '买家已付款，请发货', content: '', payload: { type: 'ORDER' } })
  await card(page, trade).getByText('待发货').waitFor()
  await expect.poll(count).toBe(before)
})

test('a buyer can remind the seller to ship, or ask him to cancel the order (the sandbox agrees for an absent seller)', async () => {
  const trade = tradeIn(3)
  const page = await phone.open('buyer', `${WAITS}?id=${trade.order.id_order}`)
  await press(page, '提醒卖家发货')
  await waitForBanner(page, '已提醒卖家尽快发货！')
  await press(page, '取消订单')
  await page.getByRole('button', { name: '是', exact: true }).click()
  await topScreen(page).getByText('等待卖家同意取消订单').waitFor()
  expect(await topScreen(page).getByRole('button', { name: '取消订单' }).count()).toBe(0)
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  expect(trade.order.state_order).toBe(-1)
})

test("if the other side has changed an order, or a response is lost, the next action opens the order's current state", async () => {
  const trade = tradeIn(3)
  const page = await phone.open('buyer', `${WAITS}?id=${trade.order.id_order}`)
  await topScreen(page).getByRole('button', { name: '取消订单' }).waitFor()
  changeState(phone.world(), trade, 'shipped')
  await press(page, '取消订单')
  await page.getByRole('button', { name: '是', exact: true }).click()
  await waitForScreen(page, '等待收货')
  await topScreen(page).getByRole('button', { name: '确认收货' }).waitFor()
  await waitForBanner(page, '订单状态已改变')

  await page.route('**/icorder/receive/*', loseResponse)
  await press(page, '确认收货')
  await page.locator('.van-dialog').getByRole('button', { name: '确认收货' }).click()
  await waitForScreen(page, '交易结束')
})

test('a dialog about an order closes when the other side changes the order', async () => {
  const trade = tradeIn(2)
  trade.order.type_pay = 2
  const page = await phone.open('buyer', `${WAITS}?id=${trade.order.id_order}`)
  await waitForText(page, '等待发货，交期还剩')
  // The seller opens the app now, because the sandbox ships the goods for sellers who aren't there.
  const seller = await phone.open('seller', `/moduleIC/pages/goods/ship_seller?id=${trade.order.id_order}`)
  // The buyer can cancel the order only after the platform has matched his payment to it.
  changeState(phone.world(), trade, 'paid')
  const news = () => phone.ask('/sandbox/push', { title: '订单', content: '', payload: { type: 'ORDER' } })
  await press(page, '取消订单')
  await page.locator('.van-dialog').getByText('您是否申请取消订单').waitFor()
  // The seller's dialog warns him of a penalty. It must close when the buyer asks to cancel the order.
  await news()
  await press(seller, '取消订单')
  await seller.locator('.van-dialog').getByText('您是否要取消订单').waitFor()
  // A response with the order's old state arrives late, when the next dialog is open. It must not close that dialog.
  let arrive: (() => Promise<void>) | undefined
  const hang = async (route: Route) => {
    const response = await route.fetch()
    arrive = () => route.fulfill({ response })
  }
  await seller.route('**/icorder/saler/*', hang, { times: 1 })
  await news()
  await expect.poll(() => arrive).toBeTruthy()
  changeState(phone.world(), trade, 'cancelling')
  await news()
  await waitForBanner(seller, '订单状态已改变')
  await waitForText(seller, '买家提交了取消订单申请')
  expect(await seller.locator('.van-dialog:visible').count()).toBe(0)
  await press(seller, '同意买家取消订单')
  await seller.locator('.van-dialog:visible').waitFor()
  await arrive!()
  await seller.waitForTimeout(300)
  await answerDialog(seller, '否')

  await press(seller, '继续发货')
  changeState(phone.world(), trade, 'shipped')
  await news()
  await waitForScreen(page, '等待收货')
  await waitForBanner(page, '订单状态已改变')
  expect(await page.locator('.van-dialog:visible').count()).toBe(0)
})

test('an order opens the screen of its current state, and a closed order shows why it was closed', async () => {
  const trade = tradeIn(4)
  const page = await phone.open('buyer', `${WAITS}?id=${trade.order.id_order}`)
  await waitForText(page, '您的货物已发出')
  // The seller has just agreed to a return, but the order still has its former state. The screen that belongs to the
  // new state must stay open nevertheless.
  const seller = await phone.open('seller', `/moduleIC/pages/goods/wait_goods_seller?id=${tradeIn(32).order.id_order}`)
  for (const [state, why] of [[9, '卖家逾期未发货'] as const, [-5, '交易终止'] as const])
    await waitForText(await phone.open('buyer', `${WAITS}?id=${tradeIn(state).order.id_order}`), why)
  await waitForText(seller, '已同意退货申请')
  // Unlike other closed orders, an order that goes to arbitration opens a screen of its own.
  changeState(phone.world(), trade, 'arbitrating')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await waitForScreen(page, '仲裁结果')
  // The bank is the first to know that an order is paid. Without the bank's response, the app must not show it as paid.
  const asked = async () => (await phone.requestsTo('/icorder/paystate/')).length
  await phone.mockResponse('/icorder/paystate/*', { drop: true, times: 0 })
  const paid = await phone.open('buyer', `${WAITS}?id=${tradeIn(1).order.id_order}`)
  await waitForText(paid, '请检查网络后重试')
  await phone.mockResponse('/icorder/paystate/*', {
    body: { res: 's', data: { code: '2000', status: '30' } },
    times: 0,
  })
  await waitForText(paid, '等待发货，交期还剩')
  // A single lost response of the bank must not send the buyer back to the checkout.
  const before = await asked()
  await phone.mockResponse('/icorder/paystate/*', { drop: true })
  await phone.mockResponse('/icorder/paystate/*', { held: true })
  await expect.poll(asked).toBe(before + 2)
  await waitForScreen(paid, '等待发货')
})

test("when the seller's time to ship runs out, the open order shows this without a reload", async () => {
  const trade = tradeIn(3)
  const page = await phone.open('buyer') // opens before the deadline is set, because the start of the app takes time
  trade.order.ltm_receive = phone.world().now() + 5_000
  scheduleTimeout(phone.world(), trade)
  await page.evaluate((hash) => (location.hash = hash), `${WAITS}?id=${trade.order.id_order}`)
  await topScreen(page).getByRole('button', { name: '提醒卖家发货' }).waitFor()
  await topScreen(page).getByText('卖家逾期未发货').waitFor()
})

test('a seller who cancels an order is warned of a penalty, unless the buyer has changed the address', async () => {
  const trade = tradeIn(3)
  const { order } = trade
  const asks = async () => {
    const page = await phone.open('seller', `/moduleIC/pages/goods/ship_seller?id=${order.id_order}`)
    await press(page, '取消订单')
    return page.locator('.van-dialog').textContent()
  }
  for (const line of order.details) line.id_addr = order.id_division
  expect(await asks()).toContain('0.5%的违约金')
  order.details[0]!.id_addr = '110101'
  expect(await asks()).not.toContain('违约金')

  // The seller can also agree to a cancellation that the buyer has asked for.
  changeState(phone.world(), trade, 'cancelling')
  const page = await phone.open('seller', `/moduleIC/pages/goods/ship_seller?id=${order.id_order}`)
  await press(page, '同意买家取消订单')
  await page.getByRole('button', { name: '是', exact: true }).click()
  await expect.poll(() => order.state_order).toBe(-1)
})

test("the screens of an order still work if its quotation can't be loaded", async () => {
  await phone.mockResponse('/get/quotation/*', { body: { res: 'f', msg: '报价单不存在' }, times: 0 })
  const trade = tradeIn(3)
  const page = await phone.open('buyer', `${WAITS}?id=${trade.order.id_order}`)
  await topScreen(page).getByText(trade.order.id_order).waitFor()
  await press(page, '提醒卖家发货')
  await waitForBanner(page, '已提醒卖家尽快发货！')
  const { id_order, details } = tradeIn(1).order
  await page.evaluate((hash) => (location.hash = hash), `/moduleIC/pages/goods/confirm_order_buyer?id=${id_order}`)
  await topScreen(page).getByText(`${details[0]!.quantity} - *`).waitFor()
})

test('a seller can ship once he has uploaded the required photos, and each photo keeps its place', async () => {
  const trade = tradeIn(3)
  const page = await phone.open('seller', `/moduleIC/pages/goods/ship_seller?id=${trade.order.id_order}`)
  const add = async (group: number) => {
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      topScreen(page).getByRole('button', { name: '添加图片' }).nth(group).click(),
    ])
    const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><path d="M0 0h40v30H0z"/></svg>'
    await chooser.setFiles({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(picture) })
  }
  const places = () => trade.pictures.map(({ p_group, p_index }) => `${p_group}/${p_index}`).join(' ')

  await press(page, '下一步')
  await press(page, '确认发货')
  await waitForBanner(page, '请上传物流凭证')
  for (const [group, all] of [
    [0, '1/1'],
    [0, '1/1 1/2'],
    [1, '1/1 1/2 2/1'],
    [2, '1/1 1/2 2/1 3/1'],
  ] as const) {
    await add(group)
    await expect.poll(places).toBe(all)
    await topScreen(page).locator('.slot:disabled').waitFor({ state: 'detached' })
  }
  await topScreen(page).getByRole('button', { name: '删除' }).first().click()
  await waitForBanner(page, '删除成功')
  await topScreen(page).locator('.slot:disabled').waitFor({ state: 'detached' })
  await add(0)
  await expect.poll(places).toBe('1/2 2/1 3/1 1/1')

  // As all photos are uploaded, the first tap on "下一步" puts the button that ships under the finger. The second of two
  // quick taps must not press that button.
  await page.goBack()
  await card(page, trade).locator('article').click()
  const next = topScreen(page).getByRole('button', { name: '下一步' })
  await next.click({ trial: true }) // waits until the button no longer moves
  const { x, y } = (await next.boundingBox())!
  await page.touchscreen.tap(x + 20, y + 20)
  await page.waitForTimeout(150)
  await page.touchscreen.tap(x + 20, y + 20)
  await page.waitForTimeout(500)
  expect(await phone.requestsTo('/icorder/send/goods')).toHaveLength(0)
  // Even on the last step before shipping, the seller learns that the buyer wants to cancel.
  changeState(phone.world(), trade, 'cancelling')
  await phone.ask('/sandbox/push', { title: '买家申请取消订单', content: '', payload: { type: 'ORDER' } })
  await press(page, '继续发货')
  // The order is shipped with one tap, even if a photo is still uploading and an earlier one of another group has failed.
  await phone.mockResponse('/icorder/picfile/*', { body: { res: 'f', msg: '图片上传失败' } })
  await add(4)
  await waitForBanner(page, '图片上传失败')
  const pass = await phone.holdResponse('/icorder/picfile/*')
  await add(3)
  await topScreen(page).locator('.slot:disabled').waitFor()
  await press(page, '确认发货')
  await pass()
  await waitForScreen(page, '等待收货')
  expect(trade.order.state_order).toBe(4)
})

test('a buyer can extend the time to confirm the receipt once, and can confirm the receipt', async () => {
  const trade = tradeIn(4)
  const page = await phone.open('buyer', `/moduleIC/pages/goods/wait_receipt_buyer?id=${trade.order.id_order}`)
  await press(page, '延长收货时间')
  await press(page, '完成')
  await waitForBanner(page, '成功延长收货时间')
  await expect.poll(() => topScreen(page).getByRole('button', { name: '延长收货时间' }).count()).toBe(0)
  expect(trade.order.delay_days).toBe(7)
  await press(page, '确认收货')
  await page.locator('.van-dialog').getByRole('button', { name: '确认收货' }).click()
  await waitForScreen(page, '交易结束')
  expect(trade.order.state_order).toBe(5)
})
