import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { purseOf } from '../sandbox/world/purses'
import { screens } from '../src/listing/screens'
import { testEveryScreen } from './every_screen'
import { loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => /store_|shop_tj|istop|buy_label/.test(path)),
  {
    '/moduleIC/pages/list/store_buyer': 'id=2111',
    '/moduleIC/pages/list/store_fans': 'id=2102',
    '/moduleIC/pages/goods/buy_label': 'label_id=103&label=3&label_name=降压芯片',
  },
)

const LIST = '/moduleIC/pages/list/'
const SELLER = 2102
const HOUR = 3_600_000
const DAY = 24 * HOUR

const answer = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name }).click()
const go = (page: Page, address: string) => page.evaluate((hash) => (location.hash = hash), address)
const coins = () => purseOf(phone.world(), SELLER).coins.money
/** Sets the sandbox's clock to this hour of the day in Shanghai, `days` days from today. */
const setClock = (days: number, hour: number) =>
  phone.ask('/sandbox/clock', { now: (Math.floor(Date.now() / DAY) + days) * DAY + (hour - 8) * HOUR })

test('a buyer can open a store from the mall, follow it and send it an enquiry', async () => {
  const page = await phone.open('buyer', '/pages/ic_index/ic_components')
  await topScreen(page)
    .getByRole('button', { name: /上海屿麦电子科技有限公司/ })
    .first()
    .click({ timeout: 40_000 }) // the carousel may need a whole round to reach this store
  await waitForScreen(page, '店铺详情')

  const fans = topScreen(page).getByRole('button', { name: /^粉丝/ })
  await press(page, '取消关注')
  await press(page, '关注店铺')
  await topScreen(page).getByRole('button', { name: '取消关注' }).waitFor()
  const count = Number((await fans.textContent())!.replace(/\D/g, ''))
  await fans.click()
  await waitForScreen(page, '我的粉丝')
  await expect.poll(() => topScreen(page).locator('li').count()).toBe(count)
  await topScreen(page).locator('li').first().getByText('深圳市海图智能设备有限公司').waitFor()
  await press(page, '返回')

  await topScreen(page).getByRole('button', { name: '询价 下单' }).nth(3).click()
  await waitForScreen(page, '发起询价')
  await topScreen(page).getByText('已选询价1家').waitFor()
})

test("if a store's data can't be loaded, the user sees the reason, even if its goods have loaded", async () => {
  await phone.mockResponse('/anon/icshop/info/*', { body: { res: 'f', msg: '暂停服务' }, times: 0 })
  const page = await phone.open('buyer', `${LIST}store_buyer?id=${SELLER}`)
  await waitForBanner(page, '暂停服务')
})

test('an owner can page through the goods of his store, and the owner of an expired store is led to open it again', async () => {
  const page = await phone.open('seller', `${LIST}store_seller`)
  await topScreen(page).getByRole('tab', { name: 'IC元器件' }).click()
  const first = await topScreen(page).locator('.part').first().textContent()
  await press(page, '点击加载更多...当前加载第1页')
  await topScreen(page).getByRole('button', { name: '点击加载更多...当前加载第2页' }).waitFor()
  expect(await topScreen(page).locator('.part').first().textContent()).not.toBe(first)
  expect((await phone.requestsTo('/anon/ic/query')).map(({ body }) => [body.page_no, body.page_size])).toEqual([
    [1, 9],
    [2, 9],
  ])
  await go(page, `${LIST}store_seller?code=3`)
  await press(page, '点击加载更多...当前加载第1页')
  await topScreen(page).getByRole('button', { name: '点击加载更多...当前加载第2页' }).waitFor()
  await press(page, '搜索本店商品')
  await page.goBack()
  await topScreen(page).getByRole('button', { name: '点击加载更多...当前加载第1页' }).waitFor()

  await phone.open('lapsed', `${LIST}store_seller`).then((other) => waitForScreen(other, '开通店铺'))
})

test('a label for a store is paid only once, even if the response to the payment is lost', async () => {
  const { coins } = purseOf(phone.world(), SELLER)
  coins.money = 499_999
  const page = await phone.open('seller', '/moduleIC/pages/goods/buy_label?label_id=103&label=3&label_name=降压芯片')
  await press(page, '立即购买')
  await page.getByText('Kalvo币不足，请先充值').waitFor()
  await answer(page, '确定')
  await waitForScreen(page, '余额充值')
  await page.goBack()
  await expect.poll(async () => (await phone.requestsTo('/company/balance/check')).length).toBe(3)
  coins.money = 1_000_000 // a colleague has topped up meanwhile
  await press(page, '立即购买')
  await waitForBanner(page, '请仔细阅读并同意协议')
  await topScreen(page).getByRole('checkbox').click()
  await press(page, '立即购买')
  await page.route('**/byBalance', loseResponse)
  await page.getByRole('dialog').getByRole('button', { name: '确认支付' }).dblclick()
  await waitForBanner(page, '购买成功')
  expect(coins.money).toBe(500_000)
  await press(page, '立即购买')
  await waitForBanner(page, '您已购买过当前标签，请选择其它标签！')
  expect(await phone.requestsTo('/shoplabel/pay/')).toHaveLength(1)
})

test("a user who leaves while he pays for a store's label, and then buys it again, pays only once", async () => {
  const page = await phone.open('seller', `${LIST}store_seller`)
  const pass = await phone.holdResponse('/shoplabel/pay/*')
  const buy = async () => {
    await go(page, '/moduleIC/pages/goods/buy_label?label_id=103&label=3&label_name=降压芯片')
    await topScreen(page).getByRole('checkbox').click()
    await press(page, '立即购买')
    await page.getByRole('dialog').getByRole('button', { name: '确认支付' }).click()
  }
  await buy()
  await expect.poll(async () => (await phone.requestsTo('/shoplabel/create')).length).toBe(1)
  await page.goBack()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await page.goBack()
  await waitForScreen(page, '店铺详情')
  await buy()
  await waitForBanner(page, '上次支付还在进行中，请稍候')
  await pass()
  expect(await phone.requestsTo('/shoplabel/pay/')).toHaveLength(1)
  await press(page, '立即购买')
  await waitForBanner(page, '您已购买过当前标签，请选择其它标签！')
})

test("the seller with the highest bid in a part number's top list is first in the search of the next day", async () => {
  await setClock(1, 10)
  const before = coins()
  const page = await phone.open('seller', `${LIST}istop_list`)
  const rows = topScreen(page).getByRole('checkbox')
  const row = rows.nth(1)
  const code = (await row.locator('.part').textContent())!
  await rows.first().click()
  await row.click()
  await press(page, '出价（已选2）')
  await waitForScreen(page, '置顶确认')

  // A price that another seller has offered can't be offered again.
  const entry = topScreen(page).getByLabel(`${code} 出价`)
  const first = topScreen(page)
    .locator('.bid', { hasText: code })
    .getByRole('button', { name: /^第一名/ })
  const best = await first.textContent()
  await entry.fill(best!.replace(/[^\d.]/g, ''))
  await entry.blur()
  await waitForBanner(page, '这个价格已经有人出过了')
  expect(await topScreen(page).getByRole('button', { name: '确认支付' }).isDisabled()).toBe(true)
  await first.click()
  // The total changes when the price field loses the focus. If a tap on the pay button causes this, the tap must pay
  // nothing, because the user has seen only the old total.
  const bid = Number(await entry.inputValue()) + 1
  await entry.fill(`￥${bid}`)
  await press(page, '确认支付')
  await waitForBanner(page, '合计已更新，请确认后再支付')
  await topScreen(page)
    .getByText(`¥${(0.99 + bid).toFixed(2)}`)
    .waitFor()
  expect(await phone.requestsTo('/topic/offer')).toEqual([])
  await phone.mockResponse('/topic/offer', { drop: true })
  await press(page, '确认支付')
  await page.getByText('出价完成，成功1条，失败0条，1条没有收到结果').waitFor()
  await answer(page, '确定')
  await waitForScreen(page, '置顶列表')
  await expect.poll(() => row.textContent()).toMatch(new RegExp(`^${code}${bid.toFixed(2)}1第一名`))
  expect(before - coins()).toBe(Math.round(bid * 1_000))

  await setClock(2, 9)
  await go(page, `${LIST}ic_search?code=${code}`)
  await expect
    .poll(() => topScreen(page).locator('article').first().textContent())
    .toMatch(/深圳市澜朵微电子有限公司.*置顶/)
})
