import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { enquiries } from '../sandbox/world/enquiries'
import { trades } from '../sandbox/world/orders'
import { purseOf } from '../sandbox/world/purses'
import {
  answerDialog,
  fillByPlaceholder,
  loseResponse,
  press,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
} from './phone'

const phone = usePhone()
const INBOX = '/moduleIC/pages/list/offer_list'

const cards = (page: Page) => topScreen(page).locator('main:visible .card:not(.bones)')
/** Opens the stock picker for a line of the quotation form. */
const openStockPicker = async (page: Page, line = 0) => {
  await topScreen(page)
    .getByRole('button', { name: /^库存数量/ })
    .nth(line)
    .click()
  await waitForScreen(page, '绑定库存')
}
const bind = async (page: Page, n = 0) => {
  await topScreen(page).getByRole('radio').nth(n).click()
  await topScreen(page).getByRole('button', { name: '确认绑定' }).dblclick()
  await waitForScreen(page, '商品报价')
}
const deliverIn = async (page: Page, days: string, line = 0) => {
  await topScreen(page).getByRole('button', { name: /^交期/ }).nth(line).click()
  await page.getByRole('dialog').getByRole('button', { name: days, exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}
const steps = (page: Page) => topScreen(page).locator('.ladder li .price').allTextContents()

test('a seller can send a quotation, the buyer a counter-offer, the seller can change it, and the buyer can pay', async () => {
  const seller = await phone.open('seller', INBOX)
  const asked = cards(seller).filter({ hasText: 'GRM188R71H104KA93D' }).first()
  await asked.getByText('展开询价').click()
  await asked.getByText('13800007704').waitFor()
  await asked.getByText('去报价').click()
  await openStockPicker(seller)
  await seller.reload()
  await waitForScreen(seller, '绑定库存')
  await phone.mockResponse('/anon/ic/price/*', { drop: true })
  await bind(seller)
  await waitForBanner(seller, '成功关联库存')
  await expect.poll(() => steps(seller)).toHaveLength(2)
  // A tap on the label of a row must focus the field, not press the button that explains the label.
  await topScreen(seller)
    .getByText('最小包装', { exact: true })
    .click({ position: { x: 9, y: 9 } })
  const field = topScreen(seller).getByRole('textbox', { name: /^最小包装/ })
  expect(await field.evaluate((one) => one === document.activeElement)).toBe(true)
  // The last price tier is sent with the quotation, although the seller doesn't tap "添加" for it.
  await topScreen(seller).getByRole('textbox', { name: '订单量', exact: true }).fill('500000')
  await topScreen(seller).getByRole('textbox', { name: '单价' }).fill('0.022')
  await deliverIn(seller, '7天')
  // The quotation is sent, but the response gets lost.
  await seller.route('**/quotation/do', loseResponse)
  await topScreen(seller).getByRole('button', { name: '下一步' }).dblclick()
  await answerDialog(seller, '确定')
  await waitForBanner(seller, '报价成功')
  await waitForScreen(seller, '收到询价')
  await expect.poll(() => cards(seller).filter({ hasText: '400000' }).count()).toBe(0)
  await expect.poll(() => seller.locator('.screen[data-title="收到询价"]').count()).toBe(1)
  const [quoted, ...more] = await phone.requestsTo('/quotation/do')
  expect(more).toEqual([])
  const { list } = (quoted!.body as unknown as { list: object[] }[])[0]!
  expect(list).toHaveLength(3)
  expect(list[2]).toEqual({ min_qty: '100000', max_qty: '500000', price: 220 })

  const enquiry = phone
    .world()
    .data(enquiries)
    .enquiries.find(({ uid, details }) => uid === 5101 && details[0]!.code === 'GRM188R71H104KA93D')!
  const buyer = await phone.open('buyer', `/moduleIC/pages/goods/bargaining?id=${enquiry.id}`)
  await topScreen(buyer).getByText('高新南一道').waitFor()
  await fillByPlaceholder(buyer, { 采购数量: '400000', '例如:0.01': '0.018' })
  await press(buyer, '下一步')
  await press(buyer, '确认创建议价单')
  await waitForScreen(buyer, '我的订单')
  const { order, bargain } = phone.world().data(trades)[0]!
  await topScreen(buyer).locator('.drawn', { hasText: order.id_order }).locator('article').click()
  await waitForScreen(buyer, '查看议价订单')
  await topScreen(buyer).getByText('核对购买商品信息').waitFor()

  await seller.evaluate((hash) => (location.hash = hash), '/moduleIC/pages/list/seller_order_list')
  await topScreen(seller).locator('.drawn', { hasText: order.id_order }).locator('article').click()
  await press(seller, '同意')
  const sheet = seller.getByRole('dialog', { name: '议价确认' })
  await sheet.getByRole('button', { name: '同意' }).click()
  await sheet.getByText('单价不能超过两位小数，请重新修改单价').waitFor()
  await sheet.getByLabel('单价').fill('0.02')
  await sheet.getByLabel('数量').fill('300000')
  await sheet.getByText('6000').waitFor()
  await sheet.getByRole('button', { name: '同意' }).click()
  await answerDialog(seller, '确定')
  await waitForScreen(seller, '已售管理')
  expect(bargain).toMatchObject({ price: 180, b_price: 180, s_price: 200, s_qty: 300_000 })

  await buyer.goBack()
  await topScreen(buyer).locator('.drawn', { hasText: order.id_order }).locator('article').click()
  await waitForScreen(buyer, '确认下单')
  await topScreen(buyer).getByText('卖家同意议价并修改产品信息').waitFor()
  await press(buyer, '下一步')
  await press(buyer, '确认付款')
  await buyer.getByRole('radio', { name: /余额支付/ }).click()
  await buyer.getByRole('textbox', { name: '6位数字' }).fill('246810')
  await buyer.getByRole('checkbox', { name: '我已阅读并同意' }).click()
  await press(buyer, '确定')
  await topScreen(buyer).getByRole('button', { name: '银行处理中' }).waitFor()
  // The payment is checked at once when the user returns from another app, not only at the next poll.
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  await buyer.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await waitForScreen(buyer, '等待发货')
  expect(order.money_order).toBe(600_000)
})

test("choosing stock for a quotation fills in its prices once, and two part numbers can't use the same stock", async () => {
  const page = await phone.open('seller', INBOX)
  await cards(page).filter({ hasText: '1个替换型号' }).first().getByText('去报价').click()
  await press(page, '添加其它型号报价')
  // The chosen stock is saved, but its prices can't be loaded. A second tap on the button loads them.
  await openStockPicker(page)
  await phone.mockResponse('/anon/ic/price/*', { drop: true, times: 2 })
  await topScreen(page).getByRole('radio').first().click()
  await press(page, '确认绑定')
  await waitForBanner(page, '成功关联库存')
  await press(page, '确认绑定')
  await waitForScreen(page, '商品报价')
  await expect.poll(() => steps(page)).toHaveLength(2)
  await topScreen(page).locator('.ladder').first().getByRole('button', { name: '删除' }).click()
  const own = topScreen(page).locator('.ladder').first()
  await own.getByRole('textbox', { name: '订单量', exact: true }).fill('5000')
  await own.getByRole('textbox', { name: '单价' }).fill('6.1')
  await own.getByRole('button', { name: '添加' }).click()
  const written = await steps(page)
  expect(written[1]).toBe('¥6.1')

  // If the user leaves the stock picker without a choice, the prices of the former stock must not be filled in again.
  await openStockPicker(page)
  await page.goBack()
  await waitForScreen(page, '商品报价')
  expect(await steps(page)).toEqual(written)

  // If the user chooses other stock, it replaces the former stock and its prices, even if the server returns the same
  // draft id, and if the prices of the other stock can't be loaded.
  const { drafts } = phone.world().data(enquiries)
  const id = [...drafts.keys()].at(-1)
  const other = String(
    await topScreen(page)
      .getByRole('button', { name: /^库存数量/ })
      .first()
      .textContent(),
  )
  await page.route(
    '**/quotation/connect/**',
    async (route) => {
      const answer = (await (await route.fetch()).json()) as { data: object }
      await route.fulfill({ json: { ...answer, data: { ...answer.data, id } } })
    },
    { times: 1 },
  )
  await openStockPicker(page)
  await phone.mockResponse('/anon/ic/price/*', { drop: true, times: 2 })
  await topScreen(page).getByRole('radio').nth(1).click()
  await press(page, '确认绑定')
  await waitForBanner(page, '成功关联库存')
  await page.goBack()
  await expect
    .poll(() =>
      topScreen(page)
        .getByRole('button', { name: /^库存数量/ })
        .first()
        .textContent(),
    )
    .not.toBe(other)
  expect(await steps(page)).toEqual([])
  await openStockPicker(page)
  await bind(page, 1)
  await expect.poll(() => steps(page)).toHaveLength(2)

  const taken = [...drafts.values()].at(-1)!.goods
  await phone.mockResponse('/quotation/connect/*', { body: { res: 's', data: { id: 7, id_goods: taken } }, times: 2 })
  for (let times = 0; times < 2; times++) {
    await openStockPicker(page, 1)
    await bind(page)
    await waitForBanner(page, '多型号报价时,不同报价型号不能同时绑定同一库存')
    await press(page, '关闭提示')
    await topScreen(page).getByRole('alert').waitFor({ state: 'detached' })
  }

  await openStockPicker(page, 1)
  await press(page, '新增库存')
  const sheet = page.getByRole('dialog', { name: '新增库存' })
  await sheet.getByRole('button', { name: '新增' }).click()
  await page.getByText('请完善红色提示区域内容').waitFor()
  await answerDialog(page, '确定')
  await sheet.getByLabel('数量').fill('800')
  await sheet.getByRole('button', { name: '新增' }).click()
  await sheet.waitFor({ state: 'hidden' })
  await bind(page)
  await topScreen(page).getByRole('button', { name: '库存数量 800' }).waitFor()

  await press(page, '下一步')
  await waitForBanner(page, '请填写价格信息')
  await topScreen(page).getByRole('button', { name: '删除' }).last().click()
  await press(page, '下一步')
  await waitForBanner(page, '请完善红色提示处的内容')
})

test("a seller whose deposit is too small can't send his quotation; the app leads him to his account and keeps his entries", async () => {
  const page = await phone.open('shopkeeper', INBOX)
  const asked = cards(page).filter({ hasText: 'TPS5430DDAR' })
  await asked.first().waitFor()
  const before = await asked.count()
  await asked.first().getByText('去报价').click()
  await openStockPicker(page)
  await press(page, '新增库存')
  await page.getByRole('dialog').getByLabel('数量').fill('9000')
  await page.getByRole('dialog').getByRole('button', { name: '新增' }).click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await bind(page)
  await deliverIn(page, '2天')
  await topScreen(page)
    .getByRole('button', { name: /^报价有效期/ })
    .click()
  await page.getByRole('dialog').getByRole('button', { name: '7天', exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await topScreen(page).getByRole('textbox', { name: '订单量', exact: true }).fill('9000')
  await topScreen(page).getByRole('textbox', { name: '单价' }).fill('4.2')
  await press(page, '下一步')
  await answerDialog(page, '确定')
  await page.getByText('店铺当前可用保证金不足，请充值保证金').waitFor()
  await answerDialog(page, '确定')
  await waitForScreen(page, '电子账户')
  await page.goBack()
  await waitForScreen(page, '商品报价')
  expect(await steps(page)).toEqual(['¥4.2'])
  expect(await phone.requestsTo('/quotation/do')).toEqual([])

  // With a sufficient deposit, the quotation is sent. The seller is back in the inbox before the response arrives.
  purseOf(phone.world(), 2114).account!.deposit = 500_000
  const pass = await phone.holdResponse('/quotation/do')
  await press(page, '下一步')
  await answerDialog(page, '确定')
  await expect.poll(() => phone.requestsTo('/quotation/do')).toHaveLength(1)
  expect((await phone.requestsTo('/quotation/do'))[0]!.body).toMatchObject([{ hour_expired: '168' }])
  await page.goBack()
  await waitForScreen(page, '收到询价')
  await pass()
  await expect.poll(() => asked.count()).toBe(before - 1)
})

test('a seller can ignore an enquiry, recall a quotation, and change the stock of a quotation', async () => {
  const page = await phone.open('seller', INBOX)
  await expect.poll(() => cards(page).count()).toBe(10)
  await cards(page).first().getByText('忽略').click()
  await answerDialog(page, '确定')
  await waitForBanner(page, '已忽略此询价')
  await expect.poll(() => cards(page).count()).toBe(9)

  await topScreen(page).getByRole('tab', { name: '已报价' }).click()
  // A new enquiry counts as read only when the seller returns to the tab with the received enquiries.
  const asked = phone
    .world()
    .data(enquiries)
    .enquiries.flatMap((enquiry) => enquiry.asked)
  const mark = asked.find((one) => one.id_company === 2102 && one.read && !one.ignored)!
  mark.read = false
  await phone.ask('/sandbox/push', { title: '收到新询价', content: '', payload: { type: 'ENQUIRY' } })
  const quoted = cards(page).filter({ hasText: 'STM32F407VGT6' }).first()
  await quoted.getByText('撤回报价').click()
  await waitForBanner(page, '已经撤回报价')
  await quoted.getByText('已撤回').waitFor()
  await quoted.getByText('修改库存').click()
  const sheet = page.getByRole('dialog', { name: '修改库存' })
  await sheet.getByLabel('库存数量').fill('007')
  await sheet.getByRole('button', { name: '确定' }).click()
  await sheet.getByText('请输入8位以内的正整数').waitFor()
  await sheet.getByLabel('库存数量').fill('99999')
  await sheet.getByRole('button', { name: '确定' }).click()
  await quoted.getByText('99999').waitFor()
  expect(mark.read).toBe(false)
  await topScreen(page).getByRole('tab', { name: '收到询价' }).click()
  await expect.poll(() => mark.read).toBe(true)
})

test('the list of enquiries fills a tall window with rows, even if the first rows arrive while another screen covers it', async () => {
  const pass = await phone.holdResponse('/quotation/enquiry/list')
  const page = await phone.open('seller', INBOX, { viewport: { width: 430, height: 2_000 } })
  const asked = async (path: string) => (await phone.requestsTo(path)).length
  await expect.poll(() => asked('/quotation/enquiry/list')).toBe(1)
  await page.evaluate(() => (location.hash = '/moduleIC/pages/goods/a_xy'))
  await waitForScreen(page, '交易协议')
  await pass()
  await page.waitForTimeout(500) // the first rows arrive
  expect(await asked('/quotation/enquiry/list')).toBe(1)
  await page.goBack()
  await expect.poll(() => asked('/quotation/enquiry/list')).toBeGreaterThan(1)

  await topScreen(page).getByRole('tab', { name: '已报价' }).click()
  await expect.poll(() => cards(page).count()).toBeGreaterThan(10)
})

test('a late response to a change of stock neither closes the sheet of another row nor changes that row', async () => {
  const page = await phone.open('seller', '/moduleIC/pages/goods/have_stock?id=90061&ls_id=1&code=STM32&index=0')
  const rows = topScreen(page).locator('.shelf li:not(.names)')
  const sheet = page.getByRole('dialog', { name: '修改库存' })
  const before = await rows.nth(1).locator('.num').textContent()
  const pass = await phone.holdResponse('/ic/update/stock/*')
  await rows.nth(0).getByRole('button', { name: '修改库存' }).click()
  await sheet.getByLabel('库存数量').fill('77700')
  await sheet.getByRole('button', { name: '确定' }).click()
  await sheet.getByRole('button', { name: '取消' }).click()
  await rows.nth(1).getByRole('button', { name: '修改库存' }).click()
  await pass()
  await expect.poll(() => rows.nth(0).locator('.num').textContent()).toBe('77700')
  expect(await rows.nth(1).locator('.num').textContent()).toBe(before)
  expect(await sheet.getByLabel('库存数量').inputValue()).toBe(before)
  expect(await sheet.evaluate((one) => (one as HTMLElement).inert)).toBe(false)
})
