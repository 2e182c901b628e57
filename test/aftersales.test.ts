/*
 * Follows orders through returns, disputes, arbitration and invoices, usually with the buyer and
 * the seller on separate pages of the same simulated world. A test picks an order by its state,
 * acts on one side, and makes the other side load the order again through a push message or a
 * visibility change. Steps taken by the platform happen when the sandbox clock is moved forward.
 * The results are checked on the screens and in the world itself: the state of the order, the
 * uploaded photos, the invoice, and the money moved between the purses.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { complain } from '../sandbox/world/disputes'
import { enquiries } from '../sandbox/world/enquiries'
import { type Trade, trades } from '../sandbox/world/orders'
import { accountOf } from '../sandbox/world/purses'
import { screens } from '../src/aftersales/screens'
import type { OrderLine } from '../src/trade/order/record'
import { testEveryScreen } from './every_screen'
import {
  fillByPlaceholder,
  loseResponse,
  press,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
  waitForText,
} from './phone'

const phone = usePhone()
/**
 * The ids of the two companies whose purses are compared. The seller's id also limits which orders
 * tradeIn can find.
 */
const [BUYER, SELLER] = [2101, 2102]
const GOODS = '/moduleIC/pages/goods/'
const INVOICES = '/moduleAuction/pages/ic_goods_jieyong/'

/**
 * Searches inside the dialog, because the screen behind it may have a button with a similar name:
 * 发起争议 is also part of 不同意，发起争议.
 */
const agree = (page: Page, name: string) =>
  page.locator('.van-dialog').getByRole('button', { name, exact: true }).click()

/** Returns the first order of the test user "seller" that is in this state and for which `fits` is true. */
const tradeIn = (state: number, fits: (trade: Trade) => unknown = () => true) =>
  phone
    .world()
    .data(trades)
    .find((trade) => trade.order.state_order === state && trade.order.id_saler === SELLER && fits(trade))!
/**
 * The side appears twice, as the user and as the end of the path. With 'seller' and 'wait_agree'
 * this opens `/moduleIC/pages/goods/wait_agree_seller` with the order's id. Screens named
 * differently must be opened with phone.open.
 */
const opened = (as: 'buyer' | 'seller', name: string, { order }: Trade) =>
  phone.open(as, `${GOODS}${name}_${as}?id=${order.id_order}`)

/** Sends a push message that an order has changed, so that the app loads it again. */
const pushOrderChange = () =>
  phone.ask('/sandbox/push', { title: '订单有更新', content: '', payload: { type: 'ORDER' } })

/** Returns the buyer's balance, and the seller's balance, frozen amount and deposit, in fen. */
function purses() {
  const [buyer, seller] = [BUYER, SELLER].map((company) => accountOf(phone.world(), company))
  return [buyer!.balance, seller!.balance, seller!.frozenAmount, seller!.deposit]
}
/**
 * Gives the change of each amount since `before`, in the order used by purses(). A result of [500,
 * 0, -500, 0] means that 500 fen went from the seller's frozen amount to the buyer's balance.
 */
const moved = (before: number[]) => purses().map((fen, n) => fen - before[n]!)

const DRAWN = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><path d="M0 0h40v30H0z"/></svg>'

/**
 * Uploads one picture. `place` counts the add buttons on the top screen from 0, and each button
 * belongs to its own category of photos.
 */
async function addPhoto(page: Page, place: number): Promise<void> {
  // The wait for the file chooser starts together with the click. If it started afterwards, the
  // event could already be over.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    topScreen(page).getByRole('button', { name: '添加图片' }).nth(place).click(),
  ])
  await chooser.setFiles({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(DRAWN) })
  // A slot is disabled while its upload is running. Going on earlier could submit the form before
  // the photo has been stored.
  await topScreen(page).locator('.slot:disabled').waitFor({ state: 'detached' })
}
/**
 * Returns the positions of the photos in one group. Photos of other groups yield an empty array,
 * which flatMap drops.
 */
const places = ({ pictures }: Trade, group: number) =>
  pictures.flatMap(({ p_group, p_index }) => (p_group === group ? p_index : []))

test('a buyer can return goods: the seller agrees, the buyer sends them back with photos, and gets all his money back', async () => {
  // This is the world's own object and no copy, so its fields show later changes by the server. It
  // must be fetched before the first step, because after that the order is no longer in state 32.
  const trade = tradeIn(32)
  const before = purses()
  // The seller needs the buyer's photos for his decision, so he must see an error if they can't be loaded.
  await phone.mockResponse('/icorder/pics/*', { drop: true, times: 1 })
  const seller = await opened('seller', 'wait_agree', trade)
  await press(seller, '重新加载')
  await expect.poll(() => topScreen(seller).locator('.shots img').count()).toBe(3)
  const buyer = await opened('buyer', 'wait_agree', trade)
  await waitForText(buyer, '等待卖家同意退货，')
  await waitForText(seller, '申请整批退回')
  await press(seller, '同意退货')
  await waitForText(seller, '已同意退货申请，等待买家上传退货物流信息')

  // Every push message makes the app load the open order again, whatever its type.
  await phone.ask('/sandbox/push', { title: '卖家同意退货', content: '' })
  await waitForText(buyer, '剩余上传物流信息时间：')
  // A period of five days that has just begun is shown as 4 days and 23 hours.
  await waitForText(buyer, '4天23小时')
  await press(buyer, '下一步')
  await waitForBanner(buyer, '请上传物流凭证')
  await addPhoto(buyer, 0)
  // Two photos in one category still count as one category, so the next press must be refused.
  await addPhoto(buyer, 0)
  await press(buyer, '下一步')
  await waitForBanner(buyer, '请至少上传三个类目图片')
  await addPhoto(buyer, 1)
  await addPhoto(buyer, 2)
  // Button 0 fills group 11, button 1 group 12 and button 2 group 13. Positions start at 1 within
  // each group, so the second photo of the first category is number 2.
  expect([11, 12, 13].map((group) => places(trade, group))).toEqual([[1, 2], [1], [1]])
  await press(buyer, '下一步')
  await waitForText(buyer, '等待卖家收货')

  // After the push message, the seller's app shows the next step of the order.
  await pushOrderChange()
  await press(seller, '确定收货')
  await agree(seller, '确认收货')
  await waitForText(seller, '订单货款已退还买家')
  expect(trade.order.state_order).toBe(35)
  // The money moves some time after the state has changed, so the purses are compared only after
  // the clock has advanced.
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  const { money_order } = trade.order
  // The refund comes out of the seller's frozen amount. His balance and his deposit must stay as
  // they were.
  expect(moved(before)).toEqual([money_order, 0, -money_order, 0])
  await buyer.reload()
  // Two photos in the first category and one in each of the other two make four, and all must
  // survive a reload.
  await expect.poll(() => topScreen(buyer).locator('.shots img').count()).toBe(4)
})

test('if an order was paid by bank transfer, both sides see that the refund is pending until the money has arrived', async () => {
  // Picks an order whose `state_payment` isn't zero, which is what makes the screen announce a
  // refund by the original route.
  const trade = tradeIn(34, ({ order }) => order.state_payment)
  const buyer = await opened('buyer', 'wait_return_receipt', trade)
  await waitForText(buyer, '货款将在1-3工作日内原路退回，请查收。')
  // A colleague confirms the receipt while this seller's dialog is open. The dialog must close by itself.
  trade.order.state_payment = 0
  const seller = await opened('seller', 'wait_return_receipt', trade)
  await press(seller, '确定收货')
  await seller.locator('.van-dialog:visible').waitFor()
  // Changes the order behind the open dialog. The page learns of it through the push message that
  // follows.
  trade.order.state_payment = 2
  await pushOrderChange()
  await waitForText(seller, '等待平台退回货款')
  await waitForBanner(seller, '订单状态已改变')
  expect(await seller.locator('.van-dialog:visible').count()).toBe(0)
  // One second more than a day, after which the transfer is finished and the order is closed.
  await phone.ask('/sandbox/clock', { advance: 24 * 3_600_000 + 1_000 })
  expect(trade.order).toMatchObject({ state_order: 35, state_payment: 3 })
  await waitForText(await opened('buyer', 'return_price', trade), '退货结束')
})

test("a buyer who wins the arbitration gets his money back, and also a penalty paid from the seller's deposit", async () => {
  const trade = tradeIn(4)
  const before = purses()
  const buyer = await phone.open(
    'buyer',
    `${GOODS}disputed_buyer?id=${trade.order.id_order}&url_name=wait_receipt_buyer`,
  )
  // The form asks for the text first and for a picture second, so the two messages below come in
  // this order.
  await press(buyer, '提交争议')
  await waitForBanner(buyer, '请填写争议内容')
  await topScreen(buyer).getByRole('textbox', { name: '争议内容' }).fill('其中一盘的标签批号为 2019')
  await press(buyer, '提交争议')
  await waitForBanner(buyer, '请上传争议图片')
  await addPhoto(buyer, 0)
  await press(buyer, '提交争议')
  await waitForText(buyer, '买家有争议，客服正在介入…')
  await waitForText(buyer, '待平台处理')

  // Long enough for the platform to handle the dispute, which here ends in arbitration and not in
  // a decision.
  await phone.ask('/sandbox/clock', { advance: 20_500 })
  expect(trade.order.state_order).toBe(-5)
  // When the buyer returns from another app, the order is loaded again.
  await buyer.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await waitForText(buyer, '双方协商未果，转入仲裁。')
  const waiting = await opened('seller', 'arbitrate_result', trade)
  await waitForText(waiting, '买家有争议，客服介入中，正在等待仲裁...')
  await phone.ask('/sandbox/clock', { advance: 20_500 })
  // A second step after the ruling, as long as the one that completes the refund in the first
  // test. The purses are compared further down.
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  await waiting.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await waitForText(waiting, '仲裁反馈图')
  const seller = await opened('seller', 'arbitrate_result', trade)
  const { money_order } = trade.order
  // The penalty is 3% of the order in whole fen, rounded down. For 12345 fen that is 370.35, so
  // 370 fen, shown as ¥3.70.
  const forfeit = Math.floor((money_order * 3) / 100)
  await waitForText(seller, '订单货款将退还买家')
  await waitForText(seller, `¥${(forfeit / 100).toFixed(2)}`)
  // The buyer receives the price and the penalty. The price leaves the seller's frozen amount and
  // the penalty leaves his deposit, while his balance doesn't change.
  expect(moved(before)).toEqual([money_order + forfeit, 0, -money_order, -forfeit])
  expect(await topScreen(seller).getByRole('button', { name: '发票' }).count()).toBe(0)
})

test("after the platform has rejected a dispute, the order continues, and the dispute can't be withdrawn any more", async () => {
  const trade = tradeIn(32)
  const seller = await opened('seller', 'wait_agree', trade)
  await press(seller, '不同意，发起争议')
  await agree(seller, '发起争议')
  await fillByPlaceholder(seller, { 请使用文字简单描述您的争议内容: '批号与订单一致' })
  await addPhoto(seller, 0)
  await press(seller, '提交争议')
  await waitForText(seller, '卖家有争议，客服正在介入…')
  await topScreen(seller).getByRole('button', { name: '撤销争议，并同意退货' }).waitFor()
  await phone.ask('/sandbox/clock', { advance: 20_500 })
  // The state is the same as after a seller's agreement to a return, so the order goes on with the
  // goods being sent back.
  expect(trade.order.state_order).toBe(33)
  await pushOrderChange()
  await waitForText(seller, '【争议结束】')
  // `count` doesn't wait, so the text above must have appeared first. Otherwise the button could
  // be counted before the order was loaded again.
  expect(await topScreen(seller).getByRole('button', { name: '撤销争议，并同意退货' }).count()).toBe(0)
})

test('both sides see a dispute that the buyer opened before he confirmed the receipt', async () => {
  const trade = tradeIn(41)
  for (const side of ['buyer', 'seller'] as const)
    await waitForText(await opened(side, 'wait_receipt', trade), '到货数量与订单不符')
})

test('the buyer and the seller can each end a dispute by giving in, but only once', async () => {
  // Both orders are chosen before the first one changes its state.
  const [mine, his] = [tradeIn(31), tradeIn(36)]
  const buyer = await opened('buyer', 'dispute_result', mine)
  await press(buyer, '撤销争议，确认收货')
  await agree(buyer, '确定')
  await waitForText(buyer, '交易结束')
  expect(mine.order.state_order).toBe(5)

  const other = await opened('buyer', 'dispute_result', his)
  await press(other, '取消退货，确认收货')
  await agree(other, '确认收货')
  await waitForText(other, '交易结束')
  expect(his.order.state_order).toBe(5)
  await press(other, '查看余额')
  await waitForScreen(other, '账户余额')
  // Going back shows a screen that was opened while the dispute was still running. It must not
  // offer to end the dispute a second time.
  await other.goBack()
  await waitForText(other, '【争议结束】')
  expect(await topScreen(other).getByRole('button', { name: '取消退货，确认收货' }).count()).toBe(0)

  const own = tradeIn(32)
  // Opens the dispute directly in the world, so the test needn't go through the form. It must
  // happen before the screen is opened.
  complain(phone.world(), own, 2, '标签批号与订单一致')
  const seller = await opened('seller', 'dispute_result', own)
  await press(seller, '撤销争议，并同意退货')
  await agree(seller, '确定')
  // Giving in means agreeing to the return here, so the order moves on to 33 and isn't closed like
  // the buyer's orders above.
  await expect.poll(() => own.order.state_order).toBe(33)

  // The platform refunds a bank transfer by hand. Until then, the order stays in dispute.
  const back = tradeIn(34, ({ order }) => !order.state_payment)
  back.order.type_pay = 1
  complain(phone.world(), back, 3, '标签批号与订单一致')
  const waits = await opened('seller', 'dispute_result', back)
  await press(waits, '撤销争议，并确认收货')
  await agree(waits, '确定')
  await waitForText(waits, '等待平台退回货款')
})

test('an uploaded photo appears even if the response to the upload was lost', async () => {
  const trade = tradeIn(33)
  const page = await opened('buyer', 'wait_goods', trade)
  await page.route('**/icorder/picfile/**', loseResponse)
  await addPhoto(page, 0)
  await topScreen(page).locator('.photo img').waitFor()
  // The second upload must get its normal response, so the route is removed first.
  await page.unroute('**/icorder/picfile/**')
  await addPhoto(page, 0)
  // Exactly two photos are stored. If the app had sent the first one again after losing the
  // response, there would be a third position.
  expect(places(trade, 11)).toEqual([1, 2])
})

test('the buyer can request an invoice, and the seller can deliver it as a link or as a picture', async () => {
  const trade = tradeIn(4)
  const { id_order, money_order } = trade.order
  const seller = await phone.open('seller', `${INVOICES}want_tax_seller?id=${id_order}`)
  // The space, `&` and `#` would cut or change the link if it were put into a request without
  // encoding. The comparison further down requires it to arrive unchanged.
  const link = 'https://kalvo.test/a b?x=1&y=#2'
  await fillByPlaceholder(seller, { 粘贴电子发票票链接: link })
  await press(seller, '确认修改')
  await waitForBanner(seller, '等待买家填写开票资料')

  // The server refuses to return the invoice details. The buyer must be able to fill in the form
  // all the same.
  await phone.mockResponse('/icorder/tax/*/detail', { body: { res: 'f', msg: '系统繁忙' } })
  const buyer = await phone.open('buyer', `${GOODS}wait_receipt_buyer?id=${id_order}`)
  await press(buyer, '填写开票资料')
  await fillByPlaceholder(buyer, { 请填写准确的公司全称: '海', 请填写准确的开户行信息: '招' })
  await press(buyer, '提交申请')
  await waitForBanner(buyer, '请填写正确的公司全称')
  await fillByPlaceholder(buyer, {
    请填写准确的公司全称: '深圳市海图智能设备有限公司',
    请填写公司电话: '0755-86005168',
    请填写税号: '91440300MA5FHT2101',
    请填写准确的开户行信息: '招商银行深圳科技园支行',
    请填写准确的账号: '755921010108801',
    请输入详细地址: '高新南一道 66 号',
  })
  await press(buyer, '提交申请')
  await waitForBanner(buyer, '请选择公司地址')
  await topScreen(buyer).getByRole('button', { name: '公司地址' }).click()
  // Only the province is clicked. The picker supplies the first city and district itself, hence
  // 北京市 北京市 东城区 in the stored address, followed by the typed part without a space.
  await buyer.locator('.van-picker-column').first().getByText('北京市').click()
  await buyer.getByRole('button', { name: '确定', exact: true }).click()
  await press(buyer, '提交申请')
  await waitForBanner(buyer, '申请服务费发票成功')
  await waitForText(buyer, '您的货物已发出')
  expect(trade.tax).toMatchObject({
    money: money_order,
    bank_no: '755921010108801',
    addr_company: '北京市 北京市 东城区高新南一道 66 号',
  })

  // The unit price depends on the quantity. The invoice must use the right price tier.
  const [{ id_quotation, price }] = trade.order.details as [OrderLine]
  const quotation = phone
    .world()
    .data(enquiries)
    .quotations.find(({ id }) => id === id_quotation)!
  // The middle tier has the price that was really paid, and its neighbours have three times and
  // half that price. Taking the wrong tier therefore shows in the invoice.
  quotation.list = [
    { min_qty: 1, max_qty: 9, price: price * 3 },
    { min_qty: 10, max_qty: 9_999, price },
    { min_qty: 10_000, max_qty: 99_999, price: price / 2 },
  ]

  // Stays on the page that already has the invoice form open, so the app moves to the order
  // without restarting.
  await seller.evaluate((hash) => (location.hash = hash), `${GOODS}wait_receipt_seller?id=${id_order}`)
  await press(seller, '开增值税票')
  await waitForText(seller, '91440300MA5FHT2101')
  await waitForText(seller, '755921010108801')
  // The list must have exactly one unit price. Unit prices are divided by 10000 and totals by 100,
  // so a price of 25000 appears as ¥2.5 while a total of 25000 would be ¥250.00.
  await expect
    .poll(() => topScreen(seller).locator('.unit').allTextContents())
    .toEqual([expect.stringMatching(`¥${price / 10_000}`)])
  await waitForText(seller, `¥${(money_order / 100).toFixed(2)}`)
  await press(seller, '确认修改')
  await waitForBanner(seller, '您已选择发票链接方式')
  await fillByPlaceholder(seller, { 粘贴电子发票票链接: link })
  await press(seller, '确认修改')
  await waitForBanner(seller, '上传成功')
  expect(trade.tax).toMatchObject({ tax_file: link, type_tax_file: 1 })
  await waitForText(seller, '等待买家确认收货')

  await press(seller, '开增值税票')
  // Changes a delivery that was already made as a link. Pressing the button without a picture must
  // be refused before the new kind is accepted.
  await topScreen(seller).getByRole('radio', { name: /图片/ }).click()
  await press(seller, '确认修改')
  await waitForBanner(seller, '您已选择发票图片方式')
  const [chooser] = await Promise.all([seller.waitForEvent('filechooser'), press(seller, '上传发票图片')])
  await chooser.setFiles({ name: 'a.svg', mimeType: 'image/svg+xml', buffer: Buffer.from(DRAWN) })
  await topScreen(seller).locator('.slot img').waitFor()
  await press(seller, '确认修改')
  await waitForBanner(seller, '上传成功')
  expect(trade.tax).toMatchObject({ type_tax_file: 2 })
  // Once the invoice is there, a reloaded page must no longer ask the buyer for his details.
  await buyer.reload()
  await expect.poll(() => topScreen(buyer).getByRole('button', { name: '填写开票资料' }).count()).toBe(0)
})

test("a seller can request an invoice for the platform's fees, but no fee is invoiced twice", async () => {
  const page = await phone.open('seller', `${INVOICES}request_invoice_seller?id=${tradeIn(6).order.id_order}`)
  await waitForText(page, '1265.50')
  // The other fields get a single character each, so the first complaint is about the bank, which
  // is still empty.
  await fillByPlaceholder(page, {
    请填写准确的公司全称: '澜',
    请填写准确的账号: '7',
    请填写公司电话: '1',
    请填写税号: '9',
  })
  await press(page, '提交申请')
  await waitForBanner(page, '请填写开户行')
  await topScreen(page).locator('.field.bad', { hasText: '开户行' }).waitFor()
  await topScreen(page).getByRole('textbox', { name: '开户行' }).fill('招')
  await topScreen(page).getByRole('button', { name: '公司地址' }).click()
  // This choice has no city or district below it, so the stored address is simply 海外 followed by
  // the typed part.
  await page.locator('.van-picker-column').first().getByText('海外').click()
  await page.getByRole('button', { name: '确定', exact: true }).click()
  await fillByPlaceholder(page, { 请输入详细地址: '科技园' })
  await press(page, '提交申请')
  await waitForBanner(page, '申请服务费发票成功')
  const [sent] = await phone.requestsTo('/icorder/tax/create/detail')
  expect(sent?.body).toMatchObject({ type_tax: 2, addr_company: '海外科技园', money: '' })
  // The order's id is different here, but the amount is zero. The fees already invoiced must not
  // be offered again through another order.
  const again = await phone.open('seller', `${INVOICES}request_invoice_seller?id=1`)
  await waitForText(again, '0.00')
})

// The queries are built in a function because tradeIn needs the world, which it reads when it is
// called and not while this module loads. All screens get the same order in state 32, including
// those meant for other states.
testEveryScreen(phone, Object.keys(screens), () => {
  const id = `id=${tradeIn(32).order.id_order}`
  return Object.fromEntries(Object.keys(screens).map((path) => [path, id]))
})
