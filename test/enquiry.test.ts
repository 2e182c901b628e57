import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { addressesOf } from '../sandbox/world/addresses'
import { carts } from '../sandbox/world/carts'
import { enquiries, type KeptQuotation } from '../sandbox/world/enquiries'
import { screens } from '../src/enquiry/screens'
import { testEveryScreen } from './every_screen'
import {
  fillByPlaceholder,
  loseResponse,
  press,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
  waitForToast,
} from './phone'

const phone = usePhone()
const LIST = '/moduleIC/pages/list/enquiry_list'
const FORM = '/moduleIC/pages/goods/q_price'

const BARGAIN = '/moduleIC/pages/goods/bargaining'

const sent = (code: string) =>
  phone
    .world()
    .data(enquiries)
    .enquiries.find(({ uid, details }) => uid === 5101 && details[0]!.code === code)!
testEveryScreen(phone, Object.keys(screens), {
  [FORM]: 'id=5',
  [BARGAIN]: 'id=90060',
  '/moduleIC/pages/list/enquiry_list_detail': 'id=90060&num=8',
  '/moduleIC/pages/goods/a_price': 'id=90060',
  '/moduleIC/pages/goods/have_stock': 'id=90061&ls_id=1&code=LM358DR&index=0',
})

const cards = (page: Page) => topScreen(page).locator('main:visible .card:not(.bones)')
const choose = async (page: Page, row: RegExp, name: string) => {
  await topScreen(page).getByRole('button', { name: row }).click()
  await page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

/** Fills in the fields that are still empty after the enquiry form was opened with a part number. */
async function fillOtherFields(page: Page): Promise<void> {
  await fillByPlaceholder(page, { 请输入品牌名称: 'ST', 请输入封装方式: 'LQFP-48', 请输入采购数量: '3000' })
  await topScreen(page).getByRole('textbox', { name: '产品描述' }).fill('全新原装')
  await choose(page, /^批号/, '2025+')
  await choose(page, /^到货日期/, '确定')
  await choose(page, /^询价有效期/, '7天')
  await choose(page, /^收货地址/, '确定')
}

test('a buyer can select sellers in a search, send them an enquiry and put a quotation into the cart', async () => {
  const page = await phone.open('buyer', '/moduleIC/pages/list/ic_search?code=STM32F103C8T6')
  for (let n = 1; n <= 4; n++)
    await topScreen(page).locator('main > section article').nth(n).getByRole('checkbox').click()
  await press(page, '一键询价 下单')
  await waitForScreen(page, '发起询价')
  await topScreen(page).getByText('4家').waitFor()
  // Another window starts another enquiry. After a page reload, this window must still show its own enquiry.
  await page.evaluate(() => localStorage.setItem('buyer/qp_linshi_data', '{"store_list":[],"ls_id":"1"}'))
  await page.reload()
  await topScreen(page).getByText('4家').waitFor()
  await fillOtherFields(page)
  await choose(page, /^是否开票/, '需要税票')
  // The enquiry arrives, but its response and the response to the following check get lost. It must not be sent again.
  await page.route('**/enquiry/do', loseResponse)
  await phone.mockResponse('/enquiry/list', { drop: true })
  await press(page, '下一步')
  await waitForBanner(page, '网络出错，请重试')
  await phone.mockResponse('/enquiry/read/quotations/*', { held: true })
  await press(page, '下一步')
  await waitForScreen(page, '我的询价')
  expect(await cards(page).first().textContent()).toContain('0 个已报价')
  const body = {
    ids: sent('STM32F103C8T6').asked.map(({ id_company }) => id_company),
    has_tax: '1',
    hour_expired: 168,
    id_division: '110101',
    details: [{ code: 'STM32F103C8T6', count: 3000, flag_replace: 0 }],
  }
  expect(await phone.requestsTo('/enquiry/do')).toMatchObject([{ body }])

  // A push message about a quotation reloads the list of enquiries, and also the quotations if they are open.
  const news = { title: '收到新报价', content: '', payload: { type: 'QUOTATION' } }
  const answerList = await phone.holdResponse('/enquiry/list')
  const lists = (await phone.requestsTo('/enquiry/list')).length
  await phone.ask('/sandbox/push', news)
  await expect.poll(async () => (await phone.requestsTo('/enquiry/list')).length).toBeGreaterThan(lists)
  // On a slow machine, the first quotation may already have arrived. An empty response makes the list empty at first.
  await phone.mockResponse('/enquiry/get/quotations/*', { body: { res: 's', data: [] } })
  await cards(page).first().click()
  await waitForScreen(page, '报价详情')
  await topScreen(page).getByText('暂无符合要求的报价').waitFor()
  const read = async () => (await phone.requestsTo('/enquiry/read/quotations/')).length
  const before = await read()
  await phone.ask('/sandbox/clock', { advance: 60_000 })
  await phone.ask('/sandbox/push', news)
  await topScreen(page).getByText('4个已报价').waitFor()
  // The list of enquiries, which this screen covers, gets its response and loads again. It must not mark the new
  // quotations as read, because the user doesn't see it.
  await answerList()
  await page.evaluate(() => void dispatchEvent(new Event('online')))
  await page.waitForTimeout(300)
  expect(await read()).toBe(before)
  await press(page, '返回')
  await cards(page).first().getByText('new').waitFor()
  await expect.poll(read).toBeGreaterThan(before)
  await cards(page).first().click()
  await topScreen(page).getByText('4个已报价').waitFor()
  await topScreen(page).getByRole('button', { name: '加入购物车' }).first().click()
  const sheet = page.getByRole('dialog')
  await sheet.getByText('￥').waitFor()
  await sheet.getByRole('textbox').fill('3050')
  await sheet.getByText('——').waitFor()
  await sheet.getByRole('button', { name: '确定' }).click()
  await page.getByText('购买量需在梯度数量区间内,且为最小包装的整数倍').waitFor()
  await sheet.getByRole('textbox').fill('3000')
  await sheet.getByRole('button', { name: '确定' }).dblclick()
  await waitForBanner(page, '加入购物车成功')
  const added = await phone.requestsTo('/icbuyer/addic')
  expect(added).toHaveLength(1)
  const [{ id }] = added[0]!.body as unknown as [{ id: number }]
  const cart = phone.world().data(carts).get(2101)!
  expect(cart.filter((line) => line.id === id)).toMatchObject([{ quantity: 3000 }])

  // The store recalls the quotation. The buyer's next tap is refused, and the quotation is then marked as recalled.
  const { quotations } = phone.world().data(enquiries)
  quotations.find((one) => one.id === id)!.flag_recall = 1
  await topScreen(page).getByRole('button', { name: '加入购物车' }).first().click()
  await sheet.getByRole('button', { name: '确定' }).click()
  await waitForBanner(page, '该报价已失效')
  await topScreen(page).getByText('已撤回').waitFor()
})

test('the enquiry form marks invalid fields, and keeps its texts while the user visits the sign-in screen', async () => {
  const page = await phone.open('', `${FORM}?id=5`)
  await topScreen(page).getByText('0家').waitFor()
  await fillByPlaceholder(page, { 请输入型号: 'X', 请输入采购数量: '012' })
  await press(page, '下一步')
  await page.getByText('请修改红色标记处的内容').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await fillByPlaceholder(page, { '填写2-40位字符': 'STM32F103C8T6', 请输入有效采购数量: '20' })
  await fillOtherFields(page)

  await press(page, '添加替换型号')
  await press(page, '下一步')
  await page.getByText('主替型号不能一致').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  const lines = topScreen(page).locator('section', { hasText: '询价型号信息' })
  await lines.nth(1).getByRole('textbox', { name: '型号' }).fill('GD32F103C8T6')
  for (let n = 0; n < 3; n++) await lines.nth(0).getByRole('button', { name: '添加替换型号' }).click()
  await waitForBanner(page, '最多只可以添加3个替换型号')
  await lines.nth(2).getByRole('button', { name: '删除' }).click()
  await lines.nth(2).getByRole('button', { name: '删除' }).click()
  expect(await lines.nth(1).getByRole('textbox', { name: '型号' }).inputValue()).toBe('GD32F103C8T6')

  await press(page, '下一步')
  await page.getByText('发布求购请先登录').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForScreen(page, '登录')
  await page.goBack()
  await waitForScreen(page, '发起询价')
  expect(await lines.nth(0).getByRole('textbox', { name: '型号' }).inputValue()).toBe('STM32F103C8T6')
  expect(await phone.requestsTo('/enquiry/do')).toEqual([])
})

test('expired quotations can be deleted one by one, and the list then loads all the others', async () => {
  const page = await phone.open('buyer', LIST)
  await topScreen(page).getByRole('tab', { name: '过期报价' }).click()
  await expect.poll(() => cards(page).count()).toBe(10)
  for (let n = 1; n <= 3; n++) {
    await cards(page).first().getByRole('button', { name: '删除' }).click()
    await expect.poll(() => cards(page).count()).toBe(10 - n)
  }
  while (!(await topScreen(page).getByText('已经到底啦~').filter({ visible: true }).count())) {
    await cards(page).last().scrollIntoViewIfNeeded()
    await page.mouse.wheel(0, 500)
  }
  const { quotations, enquiries: all } = phone.world().data(enquiries)
  const isMine = ({ id_enquiry }: KeptQuotation) => all.some(({ id, uid }) => id === id_enquiry && uid === 5101)
  const over = quotations.filter((one) => isMine(one) && !one.ignored && one.ltm_expired < phone.world().now())
  expect(await cards(page).count()).toBe(over.length)

  await cards(page).first().getByRole('button', { name: '再询价' }).click()
  await waitForBanner(page, '再次发起询价成功')
})

test('several quotations can be deleted together, and those that could not be deleted stay', async () => {
  const { id } = sent('STM32F103C8T6')
  const page = await phone.open('buyer', `/moduleIC/pages/list/enquiry_list_detail?id=${id}&num=8&has_tax=1`)
  await expect.poll(() => cards(page).count()).toBe(8)
  await press(page, '编辑')
  await press(page, '删除 0')
  await waitForBanner(page, '请选择要操作的报价单')
  for (const n of [0, 1, 2]) await cards(page).nth(n).getByRole('checkbox').click()
  await phone.mockResponse('/enquiry/ignore/*', { body: { res: 'f' }, times: 1 })
  await press(page, '删除 3')
  await page.getByText('您正在删除报价单, 是否继续?').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForBanner(page, '成功删除2条，失败1条')
  await topScreen(page).getByRole('button', { name: '删除 1' }).waitFor()
  expect(await cards(page).count()).toBe(6)
  // The cart button appears where "完成" was. The second tap of this double tap must not hit it.
  await topScreen(page).getByRole('button', { name: '完成' }).dblclick({ delay: 60 })
  await press(page, '编辑')
})

test('a buyer can send a counter-offer to a chosen address, but must first pay an earlier order from the same quotation', async () => {
  const { id } = sent('AMS1117-3.3')
  const page = await phone.open('buyer', `${BARGAIN}?id=${id}`)
  await fillByPlaceholder(page, { '例如:0.01': '0.25' })
  await press(page, '下一步')
  await fillByPlaceholder(page, { 请填写采购数量: '11000' })
  await topScreen(page).getByText('高新南一道').waitFor()
  const other = addressesOf(phone.world(), phone.world().person('buyer'))[1]!
  await page.evaluate((hash) => (location.hash = hash), `${BARGAIN}?id=${id}&id_address=${other.id}`)
  await topScreen(page).getByText('华强北路').waitFor()

  // Closing the confirmation sheet cancels the order, even if the response to a check is still on its way.
  await press(page, '下一步')
  const pass = await phone.holdResponse('/icorder/is/deposit/enough/*')
  await page.getByRole('button', { name: '确认创建议价单' }).click()
  await page.getByRole('button', { name: '返回修改' }).click()
  await pass()
  await page.waitForTimeout(500)
  expect(await phone.requestsTo('/icorder/create')).toEqual([])

  await phone.mockResponse('/icorder/is/deposit/enough/*', { body: { res: 's', data: 0 }, times: 2 })
  await press(page, '下一步')
  await page.getByRole('button', { name: '确认创建议价单' }).click()
  await page.getByText('店铺押金不足，如果卖家违约无法获得足够赔偿！').waitFor()
  await page.getByRole('button', { name: '取消' }).last().click()
  expect(await phone.requestsTo('/icorder/create')).toEqual([])
  // The order is created, but its response gets lost.
  await page.route('**/icorder/create', loseResponse)
  await page.getByRole('button', { name: '确认创建议价单' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForScreen(page, '我的订单')
  const details = [{ price: 2500, quantity: 11_000 }]
  const order = { flag_force: 1, bargain: 1, id_addr_goods: other.id, details }
  expect(await phone.requestsTo('/icorder/create')).toMatchObject([{ body: order }])

  // If the quotation counts in thousands of pieces, the message about the stock must do so too.
  phone
    .world()
    .data(enquiries)
    .quotations.find(({ id_enquiry }) => id_enquiry === id)!.qty_unit = 2
  await phone.mockResponse('/anon/ic/goods/*', { body: { res: 's', data: { stock: 9_900, stock_withhold: 1_000 } } })
  const again = await phone.open('buyer', `${BARGAIN}?id=${id}`)
  await fillByPlaceholder(again, { 采购数量: '9', '例如:0.01': '250' })
  await press(again, '下一步')
  await waitForToast(again, '当前库存为：8')
  await phone.mockResponse('/icorder/orders/quotation/*', {
    body: { res: 's', data: [{ id_order: '7', state_order: 1 }] },
  })
  await press(again, '下一步')
  await again.getByRole('button', { name: '去支付' }).click()
  await waitForScreen(again, '确认下单')
})
