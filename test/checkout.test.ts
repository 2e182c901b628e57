import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { addressesOf } from '../sandbox/world/addresses'
import { confirmTransaction, transactionOf } from '../sandbox/world/bank'
import { changeState } from '../sandbox/world/order_transitions'
import { tradeOf, trades } from '../sandbox/world/orders'
import { payments } from '../sandbox/world/payments'
import { accountOf } from '../sandbox/world/purses'
import { fillByPlaceholder, loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const CART = '/moduleAuction/pages/ic_goods_jieyong/buy_car'
const CHECKOUT = '/moduleIC/pages/goods/confirm_order_buyer'
const BUYER = 2101

const lot = (page: Page, code: string, n = 0) => topScreen(page).locator('.lot', { hasText: code }).nth(n)
const sent = async (path: string) => (await phone.requestsTo(path)).length
const tradeIn = (state: number) =>
  phone
    .world()
    .data(trades)
    .find(({ order }) => order.state_order === state && order.id_buyer === BUYER)!.order

const orderLine = async (page: Page, code: string) => {
  await lot(page, code).getByRole('button', { name: '下单' }).click()
  await waitForScreen(page, '确认下单')
}
/** Fills in the open payment sheet and confirms it. `by` is the name of the payment method. */
async function payNow(page: Page, by: RegExp): Promise<void> {
  await page.getByRole('radio', { name: by }).click()
  await page.getByRole('textbox', { name: '6位数字' }).fill('246810')
  await page.getByRole('checkbox', { name: '我已阅读并同意' }).click()
  await press(page, '确定')
}
/** Orders a part from the cart and starts a card payment. The bank then waits for the code that it has sent. */
async function payByCard(): Promise<Page> {
  const page = await phone.open('trader', CART)
  await orderLine(page, 'TPS5430DDAR')
  await press(page, '下一步')
  await page.getByRole('radio', { name: /招商银行/ }).click()
  await payNow(page, /快捷支付/)
  return page
}

test('a line of the cart becomes only one order and one payment, even if the buttons are tapped twice', async () => {
  const page = await phone.open('buyer', CART)
  const world = phone.world()
  const [buyer, seller] = [accountOf(world, BUYER), accountOf(world, 2102)]
  const [balance, waiting] = [buyer.balance, seller.frozenAmount]

  await lot(page, 'LM358DR').getByLabel('购买数量').fill('3000')
  await lot(page, 'LM358DR').getByRole('button', { name: '下单' }).dblclick()
  await waitForScreen(page, '确认下单')
  // The user orders another line of the cart in another window. After a reload, this page must still show its own line.
  const other = await page.context().newPage()
  await other.goto(`${page.url()}#${CART}`)
  await orderLine(other, 'STM32F103C8T6')
  await page.reload()
  await topScreen(page).getByText('高新南一道').waitFor()
  await topScreen(page).getByRole('button', { name: '下一步' }).dblclick()
  await payNow(page, /余额支付/)
  await waitForScreen(page, '等待发货')

  expect([await sent('/icorder/create'), await sent('/icorder/pay/')]).toEqual([1, 1])
  expect([balance - buyer.balance, seller.frozenAmount - waiting]).toEqual([98_400, 98_400])
  const [payment] = await phone.requestsTo('/icorder/pay/')
  expect(payment!.body).toMatchObject({ paymentWay: '00', bankAccountType: '12' })
  // The bank knows of the payment before the order does. Until then, the buyer stays on this screen.
  const made = world.data(trades).find(({ order }) => order.money_order === 98_400)!
  await expect.poll(() => made.order.state_order, { timeout: 10_000 }).toBe(2)
  await waitForScreen(page, '等待发货')
  expect(await sent('/icorder/buyer/')).toBeLessThan(8)
})

test('a card payment needs a code from the bank, and if the bank refuses the payment, the buyer can use another card', async () => {
  const page = await payByCard()
  await page.getByText('订单金额￥9040.00').waitFor()
  await page.getByText('9067.12').waitFor()

  const code = page.getByRole('dialog', { name: '请输入短信验证码' }).getByRole('textbox')
  await code.fill('000000')
  await waitForBanner(page, '短信验证码错误')
  await code.fill(phone.world().codes[0]!.code)
  await waitForBanner(page, '支付失败，请重新发起支付')

  await press(page, '下一步')
  await page.getByRole('radio', { name: /建设银行/ }).click()
  expect(await page.getByRole('textbox', { name: '6位数字' }).inputValue()).toBe('')
  await page.getByRole('textbox', { name: '6位数字' }).fill('246810')
  await press(page, '确定')
  await page.getByText('订单金额￥9040.00').waitFor()
  // The buyer has already entered the code in another window, so it is refused here.
  const right = phone.world().codes[0]!.code
  confirmTransaction(phone.world(), transactionOf(phone.world(), phone.world().data(payments)[0]!.entry.id)!, right)
  await code.fill(right)

  // The bank needs a moment for a large amount. Until then, the buyer can do nothing else with the order.
  await topScreen(page).getByRole('button', { name: '银行处理中', disabled: true }).waitFor()
  await topScreen(page).getByRole('button', { name: '取消订单', disabled: true }).waitFor()
  // Any screen may follow, because the seller may have shipped already.
  await expect.poll(() => page.locator('.screen[data-title="确认下单"]').count(), { timeout: 20_000 }).toBe(0)
  expect(await sent('/icorder/repay/')).toBe(1)
  const own = phone
    .world()
    .data(payments)
    .filter(({ payer, entry }) => payer === 2112 && entry.type === 1)
  expect(own.map(({ entry }) => [entry.status, entry.amount])).toEqual([
    ['30', 904_000],
    ['40', 904_000],
  ])
})

test("a buyer who changes to another bank card isn't asked again for the code of the first card", async () => {
  const page = await payByCard()
  const box = page.getByRole('dialog', { name: '请输入短信验证码' })
  const state = '/icorder/paystate/*'
  const pass = await phone.holdResponse(state)
  await box.getByRole('textbox').fill('000000')
  await waitForBanner(page, '短信验证码错误')
  await page.goBack()
  await box.waitFor({ state: 'hidden' })
  const heard = page.waitForResponse(`**${state}`)
  await pass()
  await heard

  await press(page, '下一步')
  await page.getByRole('radio', { name: /建设银行/ }).click()
  const password = page.getByRole('textbox', { name: '6位数字' })
  await password.fill('111111')
  const asked = page.waitForResponse(`**${state}`)
  await press(page, '确定')
  await waitForBanner(page, '支付密码错误')
  await asked
  await phone.mockResponse('/icorder/pay/*', { drop: true })
  await password.fill('246810')
  await press(page, '确定')
  await waitForBanner(page, '支付失败，请重新发起支付')
  expect(await box.count()).toBe(0)
})

test("an order or a payment whose response got lost isn't sent again", async () => {
  const page = await phone.open('buyer', CART)
  await lot(page, 'NE555DR').getByRole('button', { name: '下单' }).click()
  await page.getByRole('button', { name: '确定' }).click() // accepts that the seller is an individual business
  await waitForScreen(page, '确认下单')
  // The order is created, but its response and the response to the following check get lost. The next tap finds the
  // order, even if the pictures of the dialog about unpaid orders can't be loaded.
  await page.route('**/weifu*', (route) => route.abort())
  await page.route('**/icorder/create', async (route) => {
    await phone.mockResponse('/icorder/orders/quotation/*', { drop: true, times: 2 })
    await loseResponse(route)
  })
  await press(page, '下一步')
  await waitForBanner(page, '网络出错，请重试')
  await press(page, '下一步')
  await press(page, '去支付')
  await topScreen(page).getByText('自动关闭订单').waitFor()

  await page.route('**/icorder/pay/*', loseResponse)
  await press(page, '下一步')
  await payNow(page, /余额支付/)
  await waitForScreen(page, '等待发货')
  expect([await sent('/icorder/create'), await sent('/icorder/pay/')]).toEqual([1, 1])

  // This order never reaches the server. An earlier order from the same quotation must not count as its success.
  const former = { ...tradeIn(4), details: [{ ...tradeIn(4).details[0], quantity: 5_000 }] }
  await phone.mockResponse('/icorder/orders/quotation/*', { body: { res: 's', data: [former] }, times: 0 })
  await phone.mockResponse('/icorder/is/deposit/enough/*', { body: { res: 's', data: 0 } })
  await phone.mockResponse('/icorder/create', { drop: true })
  const other = await phone.open('buyer', CART)
  await orderLine(other, 'LM358DR')
  await press(other, '下一步')
  await other.getByRole('button', { name: '继续交易' }).click()
  await other.getByText('店铺押金不足，如果卖家违约无法获得足够赔偿！').waitFor()
  await other.locator('.van-dialog').getByRole('button', { name: '确定' }).click()
  await waitForBanner(other, '网络出错，请重试')
})

test("a buyer who leaves the checkout during a payment and comes back can't pay again", async () => {
  const { id_order } = tradeIn(1)
  const page = await phone.open('buyer', '/moduleIC/pages/list/buyer_order_list')
  const card = topScreen(page).locator('.drawn', { hasText: id_order }).locator('article')
  await card.click()
  await waitForScreen(page, '确认下单')
  await press(page, '下一步')
  const pass = await phone.holdResponse('/icorder/pay/*')
  await payNow(page, /余额支付/)
  await topScreen(page).getByRole('button', { name: '正在支付' }).waitFor()
  await page.goBack() // closes the sheet
  await page.goBack()
  await card.click()
  await topScreen(page).getByRole('button', { name: '银行处理中', disabled: true }).waitFor()
  await pass()
  await waitForScreen(page, '等待发货')
  expect(await sent('/icorder/pay/')).toBe(1)
})

test("a buyer who reloads the page during a payment can't pay again, and sees the result of the payment", async () => {
  // Until the bank knows of the new payment, it reports an earlier one that failed: now, and after the page reload.
  const failed = { code: '2000', status: '40', id: 1, message: '余额不足' }
  await phone.mockResponse('/icorder/paystate/*', { times: 2, body: { res: 's', data: failed } })
  const page = await phone.open('buyer', `${CHECKOUT}?id=${tradeIn(1).id_order}`)
  await waitForBanner(page, '余额不足')
  await press(page, '下一步')
  await phone.mockResponse('/icorder/pay/*', { delay: 6_000 })
  const paying = page.waitForRequest('**/icorder/pay/*')
  await payNow(page, /余额支付/)
  await paying
  await page.reload()
  await topScreen(page).getByRole('button', { name: '银行处理中', disabled: true }).waitFor()
  await waitForScreen(page, '等待发货')
  expect(await sent('/icorder/pay/')).toBe(1)
})

test('a payment that never reached the bank can be made again', async () => {
  const page = await phone.open('buyer', `${CHECKOUT}?id=${tradeIn(1).id_order}`)
  await phone.mockResponse('/icorder/pay/*', { drop: true })
  await press(page, '下一步')
  await payNow(page, /余额支付/)
  await waitForBanner(page, '支付失败，请重新发起支付')
  await press(page, '下一步')
  await page.getByRole('textbox', { name: '6位数字' }).waitFor()
})

test("a buyer learns why he can't pay: wrong password, too little money, or a colleague who has already paid", async () => {
  const { id_order } = tradeIn(1)
  const page = await phone.open('buyer', `${CHECKOUT}?id=${id_order}`)
  await press(page, '下一步')
  const password = page.getByRole('textbox', { name: '6位数字' })
  await password.fill('111111')
  await page.getByRole('checkbox', { name: '我已阅读并同意' }).click()
  await press(page, '确定')
  await waitForBanner(page, '支付密码错误')
  expect(await password.inputValue()).toBe('')
  const account = accountOf(phone.world(), BUYER)
  account.balance = 0
  await password.fill('246810')
  await press(page, '确定')
  await waitForBanner(page, '账户余额不足')
  await expect.poll(() => account.balance).toBeGreaterThan(0) // the sandbox tops up the balance, as on the PC site
  changeState(phone.world(), tradeOf(phone.world(), id_order)!, 'paid')
  await password.fill('246810')
  await press(page, '确定')
  await waitForScreen(page, '等待发货')
  await waitForBanner(page, '订单状态已改变')
})

test.each([
  [3, '等待发货'],
  [-8, '交易结束'],
])("an order in state %s can't be paid, and opens its own screen instead of the checkout", async (state, title) => {
  const page = await phone.open('buyer', `${CHECKOUT}?id=${tradeIn(state).id_order}`)
  await waitForScreen(page, title)
  await expect.poll(() => page.locator('.screen[data-title="确认下单"]').count()).toBe(0)
})

test('in the cart, a quantity must fit the stock and the prices, and all lines of one seller can be deleted together', async () => {
  const page = await phone.open('buyer', CART)
  const line = lot(page, 'STM32F103C8T6')
  const entry = line.getByLabel('购买数量')
  await entry.fill('50000')
  await line.getByRole('button', { name: '下单' }).click()
  await waitForBanner(page, '该商品最大库存数量')
  await expect.poll(() => entry.inputValue()).toBe('3000')
  expect(await sent('/icorder/orders/quotation/')).toBe(0)

  await phone.mockResponse('/icbuyer/addic', { body: { res: 'f', msg: '报价已更新' } })
  await line.getByRole('button', { name: '增加' }).click()
  await waitForBanner(page, '报价已更新')
  await expect.poll(() => entry.inputValue()).toBe('3000')

  // Two sellers with this name, a company and an individual business, share one group.
  const group = topScreen(page).locator('.cart', { hasText: '长沙榆舟电子商行' })
  await expect.poll(() => group.locator('.lot').count()).toBe(2)
  await group.getByRole('checkbox', { name: '选择 SS34' }).click()
  await group.getByRole('checkbox', { name: /全选/, checked: 'mixed' as never }).click()
  await topScreen(page).getByText('已选中2个').waitFor()
  await press(page, '删除')
  await page.getByRole('button', { name: '确定' }).click()
  await expect.poll(() => group.count()).toBe(0)
  // The quantity that was refused earlier doesn't prevent the order.
  await line.getByRole('button', { name: '下单' }).click()
  await waitForScreen(page, '确认下单')

  // The cart hides lines that are no longer on sale. If all others are deleted, it counts as empty.
  const all = await phone.open('buyer', CART)
  await topScreen(all).getByRole('checkbox', { name: '全选', exact: true }).click()
  await press(all, '删除')
  await all.getByRole('button', { name: '确定' }).click()
  await topScreen(all).getByText('您的购物车是空的哦~去逛逛吧~').waitFor()
})

test('the buyer can send an unpaid order to an address that he has just added', async () => {
  const { id_order } = tradeIn(1)
  const person = phone.world().person('buyer')
  const [city] = addressesOf(phone.world(), person)
  city!.id_division = '440300'
  const page = await phone.open('buyer', `${CHECKOUT}?id=${id_order}`)
  await press(page, '选择或新增收货地址')
  await waitForScreen(page, '收货地址')
  await press(page, '新增')
  await press(page, '确认添加')
  await waitForBanner(page, '收件人不能为空')
  await topScreen(page).getByLabel('收件人姓名').fill('赵&=50%#')
  await fillByPlaceholder(page, { 请输入收货人电话: '+86 199-0000 1234', 请输入详细地址: '科苑路 15 号' })
  await press(page, '确认添加')
  await waitForBanner(page, '请选择城市')
  await topScreen(page)
    .getByRole('button', { name: /选择收货地址/ })
    .click()
  await page.getByRole('button', { name: '北京市' }).first().click()
  await page.getByRole('button', { name: '完成' }).click()
  await topScreen(page).getByRole('button', { name: '确认添加' }).dblclick()
  await waitForBanner(page, '添加成功~')

  await waitForScreen(page, '收货地址')
  expect(addressesOf(phone.world(), person).filter(({ uname }) => uname === '赵&=50%#')).toHaveLength(1)
  await press(page, '修改 赵&=50%#')
  await expect.poll(() => topScreen(page).getByLabel('收件人姓名').inputValue()).toBe('赵&=50%#')
  expect(await topScreen(page).getByLabel('收货人电话').inputValue()).toBe('19900001234')
  await page.goBack()

  // This address has a city, but no district. Opening and confirming the region picker must not add one.
  await press(page, `修改 ${city!.uname}`)
  await topScreen(page)
    .getByRole('button', { name: /选择收货地址/ })
    .click()
  await page.getByRole('button', { name: '完成' }).click()
  const pass = await phone.holdResponse('/company/address/list')
  await press(page, '确认修改')
  await waitForBanner(page, '修改成功~')
  expect(city!.id_division).toBe('440300')

  // The buyer chooses an address before the list has reloaded. The reload must not undo his choice.
  await waitForScreen(page, '收货地址')
  await topScreen(page).getByRole('button', { name: /^赵/ }).click()
  const read = page.waitForResponse('**/company/address/list')
  await pass()
  await read
  await press(page, '确认选择')
  await waitForScreen(page, '确认下单')
  await topScreen(page).getByText('科苑路 15 号').waitFor()
  expect(tradeIn(1).addr).toContain('科苑路 15 号')
  await page.reload()
  await topScreen(page).getByText('科苑路 15 号').waitFor()

  // If the server refuses the new address, the order keeps the old one.
  await phone.mockResponse('/icorder/update', { body: { res: 'f', msg: '卖家已备货' } })
  await press(page, '选择或新增收货地址')
  await topScreen(page)
    .getByRole('button', { name: /^林晓航/ })
    .click()
  await press(page, '确认选择')
  await waitForBanner(page, '卖家已备货')
  await topScreen(page).getByText('科苑路 15 号').waitFor()
  expect(await sent('/icorder/update')).toBe(2)
})

test("a new order is sent to the address that the buyer chose for it, unless that address was deleted or isn't allowed", async () => {
  const page = await phone.open('buyer', CART)
  await orderLine(page, 'LM358DR')
  await press(page, '选择或新增收货地址')
  await topScreen(page)
    .getByRole('button', { name: /^苏州分厂仓库/ })
    .click()
  await press(page, '确认选择')
  await topScreen(page).getByText('桦林路 66 号').waitFor()
  await page.goBack()
  await expect.poll(() => page.locator('.screen[data-title="确认下单"]').count()).toBe(1)

  // An address that is deleted after the buyer has chosen it can't be used.
  const book = addressesOf(phone.world(), phone.world().person('buyer'))
  const [chosen] = book.splice(
    book.findIndex(({ address }) => address.includes('桦林路')),
    1,
  )
  await press(page, '选择或新增收货地址')
  await waitForScreen(page, '收货地址')
  await press(page, '返回')
  await waitForBanner(page, '收货地址不存在')
  await expect.poll(() => topScreen(page).getByText('桦林路 66 号').count()).toBe(0)
  await press(page, '下一步')
  await waitForBanner(page, '请选择收货地址')

  // The address exists again, but the buyer must see it on this screen before the order can be sent to it.
  book.push(Object.assign(chosen!, { id_division: '810000' }))
  await press(page, '下一步')
  await waitForBanner(page, '请核对收货地址')
  await topScreen(page).getByText('桦林路 66 号').waitFor()
  // Orders with a tax invoice can be sent only to mainland China.
  await press(page, '下一步')
  await waitForBanner(page, '您只能选择中国大陆的收货地址')
  chosen!.id_division = '320505'
  await press(page, '选择或新增收货地址')
  await topScreen(page)
    .getByRole('button', { name: /^苏州分厂仓库/ })
    .click()
  await press(page, '确认选择')
  await topScreen(page).getByText('江苏省').waitFor()
  await press(page, '下一步')
  await page.getByRole('textbox', { name: '6位数字' }).waitFor()
  expect(tradeIn(1).addr).toContain('桦林路 66 号')

  // If the order can't be loaded when the user returns, the checkout must still show the right address.
  await topScreen(page).getByText('自动关闭订单').waitFor()
  await phone.mockResponse('/icorder/buyer/*', { drop: true, times: 2 })
  await press(page, '重置密码')
  await waitForScreen(page, '设置支付密码')
  await press(page, '返回')
  await topScreen(page).getByText('请检查网络后重试').waitFor()
  await topScreen(page).getByText('桦林路 66 号').waitFor()
})
