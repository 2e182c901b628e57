import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { type Goods, market } from '../sandbox/world/market'
import { purseOf } from '../sandbox/world/purses'
import { screens } from '../src/listing/screens'
import { testEveryScreen } from './every_screen'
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
const OWN = '/moduleIC/pages/goods/publish_list'
const EDITOR = '/moduleIC/pages/goods/publish_ic'
const REFRESH = '/moduleIC/pages/list/refresh_list'

const toEnd = (page: Page) =>
  page.evaluate(() => {
    for (const scroller of document.querySelectorAll('.screen:not(.under) > .page')) scroller.scrollTop = 99_999
  })
async function fillByLabel(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(fields)) await topScreen(page).getByLabel(name).first().fill(text)
}
const card = (page: Page, text: string) => topScreen(page).locator('article', { hasText: text })
const go = (page: Page, address: string) => page.evaluate((hash) => (location.hash = hash), address)
const listing = (code: string) =>
  phone
    .world()
    .data(market)
    .goods.find((one) => one.code_goods === code && one.id_company === 2102)
/** Returns the text of the first search result below the paid top places. */
const firstFound = async (page: Page, code: string) => {
  await go(page, `/moduleIC/pages/list/ic_search?code=${code}`)
  await waitForScreen(page, 'IC搜索结果页')
  return topScreen(page).locator('article').filter({ hasNotText: '置顶' }).first().textContent()
}

async function addPicture(page: Page): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await press(page, '添加图片')
  const picture = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  await (await chooser).setFiles({ name: 'a.png', mimeType: 'image/png', buffer: picture })
  await topScreen(page).getByRole('button', { name: '删除图片' }).waitFor()
}

const MINE = /publish_|category_choose|refresh/
testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => MINE.test(path)),
  { [EDITOR]: 'id=48001' },
)

test('a listing can be created, reviewed, put on sale, taken off sale, changed and deleted', async () => {
  const page = await phone.open('seller', EDITOR)
  await press(page, '确定')
  await waitForBanner(page, '型号不能为空，请填写精准的型号')
  await fillByLabel(page, { 型号: 'KLV-7000', 品牌: 'Kalvo' })
  await topScreen(page).getByRole('button', { name: '确定' }).dblclick()
  await topScreen(page).getByLabel('封装方式').waitFor()
  await page.reload()
  await fillByLabel(page, { 封装方式: 'LQFP-48' })
  expect(await phone.requestsTo('/ic/create')).toHaveLength(1)

  await topScreen(page).getByRole('button', { name: /^批号/ }).click()
  await page.getByRole('dialog').getByRole('button', { name: '不限年份' }).click()
  await fillByLabel(page, { 数量: '48.000', 最小订单量: '100' })
  await expect.poll(() => topScreen(page).getByLabel('数量').first().inputValue()).toBe('48000')
  await fillByPlaceholder(page, { 输入大陆价格: '7.36', 输入购买量: '50' })
  await press(page, '添加单价')
  await waitForBanner(page, '您的购买量需等于您的最小订单量')
  // The app has corrected the quantity, but adds the price only with the next tap, after the user has seen this.
  expect(await topScreen(page).getByText('≥ 100').count()).toBe(0)
  await press(page, '添加单价')
  // The last price must be saved too, although the user doesn't tap "添加单价" for it.
  await fillByPlaceholder(page, { 输入购买量: '1000', 输入大陆价格: '6.98765' })
  await fillByLabel(page, { 产品规格书: 'example.com/a.pdf' })
  await press(page, '提交审核')
  await waitForBanner(page, '您的链接地址填写错误，请重新填写')
  await fillByLabel(page, { 产品规格书: 'https://example.com/a.pdf' })
  await addPicture(page)
  await topScreen(page).getByRole('button', { name: '提交审核' }).dblclick()
  await waitForBanner(page, '提交审核成功')
  expect(await phone.requestsTo('/ic/submit/audit')).toHaveLength(1)
  expect(listing('KLV-7000')).toMatchObject({
    state_goods: 2,
    stock: 48_000,
    min_buy: 100,
    batch_no: '不限年份',
    url_file: 'https://example.com/a.pdf',
    prices: [
      { quantity: 100, price_cn: 73_600, price_hk: 0 },
      { quantity: 1_000, price_cn: 69_877, price_hk: 0 },
    ],
    deliveries: [{ type_delivery: 1, day_delivery: 7 }],
  })
  expect(listing('KLV-7000')!.url_pic).not.toBe('')

  await press(page, '返回')
  await card(page, 'KLV-7000').getByText('待审核').waitFor()
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  await topScreen(page).getByRole('tab', { name: '草稿' }).click()
  await topScreen(page).getByRole('tab', { name: '全部' }).click()
  await card(page, 'KLV-7000').getByRole('button', { name: '上架' }).click()
  await answerDialog(page, '确')
  await card(page, 'KLV-7000').getByText('在售').waitFor()
  expect(await firstFound(page, 'KLV-7000')).toContain('KLV-7000')

  await go(page, OWN)
  await card(page, 'KLV-7000').getByRole('button', { name: '下架' }).click()
  await answerDialog(page, '确')
  await waitForBanner(page, '下架成功!')
  await card(page, 'KLV-7000').getByRole('button', { name: '编辑' }).click()
  await waitForScreen(page, 'IC元器件供应发布')
  await fillByLabel(page, { 产品描述: '退回我' })
  await press(page, '保存草稿')
  await waitForBanner(page, '保存成功')
  await page.goBack()
  await card(page, 'KLV-7000').getByRole('button', { name: '删除' }).click()
  await answerDialog(page, '确')
  await waitForBanner(page, '删除成功!')
  expect(listing('KLV-7000')).toBeUndefined()
})

test("a second tap on the button that creates a listing doesn't submit it for review, and a saved picture can be deleted", async () => {
  const page = await phone.open('seller', EDITOR)
  await fillByLabel(page, { 型号: 'KLV-7001', 品牌: 'Kalvo' })
  const { x, y, width, height } = (await topScreen(page).getByRole('button', { name: '确定' }).boundingBox())!
  const tap = () => page.mouse.click(x + width / 2, y + height / 2)
  await tap()
  await topScreen(page).getByRole('button', { name: '提交审核' }).waitFor()
  await tap()

  await addPicture(page)
  await page.route('**/ic/pic/*', loseResponse)
  await press(page, '保存草稿')
  await waitForBanner(page, '保存成功')
  expect(listing('KLV-7001')!.url_pic).not.toBe('')
  await press(page, '删除图片')
  await answerDialog(page, '确定')
  await press(page, '保存草稿')
  await expect.poll(() => listing('KLV-7001')!.url_pic).toBe('')
  expect(await phone.requestsTo('/ic/submit')).toEqual([])
})

test('if the user returns to his listings while one is being submitted, the list shows its new state after the response', async () => {
  const isWritten = (one: Goods) => one.id_company === 2102 && one.state_goods === 1 && one.stock > 0
  phone.world().data(market).goods.find(isWritten)!.ltm_create = phone.world().now() // makes it first in the list
  const page = await phone.open('seller', OWN)
  const first = topScreen(page).locator('article').first()
  await first.getByRole('button', { name: '编辑' }).click()
  await topScreen(page).getByLabel('数量').first().waitFor()
  const pass = await phone.holdResponse('/ic/submit/audit/*')
  await press(page, '提交审核')
  await expect.poll(async () => (await phone.requestsTo('/ic/submit')).length).toBe(1)
  const read = page.waitForResponse('**/ic/page/query')
  await page.goBack()
  await read
  await first.getByText('草稿').waitFor()
  await pass()
  await first.getByText('待审核').waitFor()

  // The review ends just before the user cancels it, so the app must show the new state instead.
  await phone.ask('/sandbox/clock', { advance: 60_000 })
  await first.getByRole('button', { name: '撤销' }).click()
  await answerDialog(page, '确')
  await waitForBanner(page, '商品状态已变更，请刷新后重试')
  await first.getByText('审核通过').waitFor()
})

test('after listings were deleted or put on sale, the next page of the list skips none of the others', async () => {
  const page = await phone.open('seller', OWN)
  await topScreen(page).getByRole('tab', { name: '下架' }).click()
  const cards = topScreen(page).locator('article')
  await expect.poll(() => cards.count()).toBe(8) // the list loads until the screen is full
  const { length } = phone
    .world()
    .data(market)
    .goods.filter(({ id_company, state_goods }) => id_company === 2102 && state_goods === 5)
  expect(length).toBeGreaterThan(8)
  // The listing goes on sale, but the response gets lost.
  await page.route('**/ic/puton/*', loseResponse)
  await cards.nth(0).getByRole('button', { name: '上架' }).click()
  await answerDialog(page, '确')
  await waitForBanner(page, '上架成功！')
  for (const count of [1, 2]) {
    await cards.nth(1).getByRole('button', { name: '删除' }).click()
    await answerDialog(page, '确')
    await expect.poll(async () => (await phone.requestsTo('/ic/delete')).length).toBe(count)
    await page.locator('.van-dialog').waitFor({ state: 'hidden' })
  }
  await expect.poll(() => toEnd(page).then(() => topScreen(page).getByText('到底了').isVisible())).toBe(true)
  expect(new Set(await cards.locator('.part').allTextContents()).size).toBe(length - 2)
  await cards.nth(0).getByText('在售').waitFor()
})

test('the app warns the user if a change of a listing needs a new review, and never overwrites prices that failed to load', async () => {
  const { id, code_goods } = phone
    .world()
    .data(market)
    .goods.find((one) => one.id_company === 2102 && one.state_goods === 3 && one.prices.length === 3)!
  const page = await phone.open('seller', `${EDITOR}?id=${id}`)
  await fillByLabel(page, { 数量: '77' })
  await press(page, '保存草稿')
  await waitForBanner(page, '保存成功')

  await fillByLabel(page, { 产品描述: '整盘' })
  await press(page, '提交审核')
  await page.getByText('将需要重新提交审核').waitFor()
  await answerDialog(page, '取消')
  expect(await phone.requestsTo('/ic/update')).toHaveLength(3) // for the listing, its delivery and its prices
  expect(await phone.requestsTo('/ic/submit')).toEqual([])

  // The user can delete all prices, but the app asks him before it saves a listing without prices.
  for (const left of [2, 1, 0]) {
    await topScreen(page).getByRole('button', { name: '删除', exact: true }).last().click()
    await answerDialog(page, '确定')
    await expect.poll(() => topScreen(page).locator('.ladder li .price').count()).toBe(2 * left)
  }
  await press(page, '保存草稿')
  await answerDialog(page, '确认')
  await expect.poll(() => listing(code_goods)!.prices).toEqual([])

  const other = listing('STM32F103C8T6')!
  await phone.mockResponse(`/anon/ic/price/${other.id}`, { drop: true })
  await go(page, `${EDITOR}?id=${other.id}`)
  await topScreen(page).getByText('加载失败，点击重试').waitFor()
  await fillByLabel(page, { 数量: '50000' })
  await press(page, '保存')
  await waitForBanner(page, '保存成功')
  expect(other).toMatchObject({ stock: 50_000, prices: [{}, {}, {}] })
  await topScreen(page).getByText('单价（大陆）').waitFor() // the prices load by themselves
})

test('refreshing a listing moves it up in the search, and is paid only once', async () => {
  const CODE = 'STM32F407VGT6'
  const { coins } = purseOf(phone.world(), 2102)
  const page = await phone.open('seller', REFRESH)
  expect(await firstFound(page, CODE)).not.toContain('澜朵')
  await page.goBack()

  await press(page, '刷新（已选0）')
  await waitForBanner(page, '请选择型号')
  await topScreen(page).getByRole('checkbox', { name: CODE }).click()
  await topScreen(page).getByRole('checkbox', { name: 'STM32F103CBT6' }).click()
  await press(page, '刷新（已选2）')
  await waitForScreen(page, '刷新确认')
  await topScreen(page).getByText('1260.500').waitFor()
  await topScreen(page).getByText('¥0.04').waitFor()

  // The payment succeeds, but its response and the checks after it get lost.
  await page.route(
    '**/ic/refresh/pay/fresh*',
    async (route) => {
      await phone.mockResponse('/company/balance/logs', { drop: true, times: 2 })
      await loseResponse(route)
    },
    { times: 1 },
  )
  await press(page, '确认支付')
  await waitForBanner(page, '可能已经支付成功')
  await press(page, '确认刷新')
  await page.getByText('本次没有重复支付').waitFor()
  await answerDialog(page, '确')
  expect(coins.money).toBe(1_260_460)

  // The screen has two pay buttons. A tap on the other one at the moment of success must not pay again.
  await page.evaluate(() =>
    new MutationObserver((_, observer) => {
      if (!document.body.textContent!.includes('刷新商品成功')) return
      observer.disconnect()
      for (const button of document.querySelectorAll('button')) if (button.textContent === '确认支付') button.click()
    }).observe(document.body, { subtree: true, childList: true }),
  )
  await topScreen(page).getByRole('button', { name: '确认刷新' }).dblclick()
  await waitForBanner(page, '刷新商品成功')
  await topScreen(page).getByText('1260.420').waitFor()
  expect(coins.money).toBe(1_260_420)

  // The response gets lost again, but the app finds the payment in the coin log.
  await page.route('**/ic/refresh/pay/fresh*', loseResponse)
  await press(page, '确认刷新')
  await topScreen(page).getByText('1260.380').waitFor()
  await waitForBanner(page, '刷新商品成功')
  expect(coins.money).toBe(1_260_380)

  // This payment never reaches the server. The former payment of the same sum must not count as its success.
  await page.unroute('**/ic/refresh/pay/fresh*')
  await phone.mockResponse('/ic/refresh/pay/fresh', { drop: true })
  await press(page, '确认刷新')
  await waitForBanner(page, '可能已经支付成功')
  expect(await firstFound(page, CODE)).toContain('澜朵')
})

test("a user who leaves while he pays for a refresh can't pay for it a second time", async () => {
  const page = await phone.open('seller', REFRESH)
  const confirm = async () => {
    await topScreen(page).getByRole('checkbox', { name: 'STM32F407VGT6' }).click()
    await press(page, '刷新（已选1）')
    await press(page, '确认刷新')
  }
  await phone.holdResponse('/ic/refresh/pay/fresh')
  const sent = page.waitForRequest('**/ic/refresh/pay/fresh*')
  await confirm()
  await sent
  await page.goBack()
  await waitForScreen(page, '刷新列表')
  await confirm()
  await waitForBanner(page, '上次支付还在进行中')
  expect(await phone.requestsTo('/ic/refresh/pay')).toHaveLength(1)
})

test('listings can be added to the refresh list and deleted from it', async () => {
  const page = await phone.open('seller', REFRESH)
  const rows = topScreen(page).locator('.refreshed')
  const countAll = async () => {
    await toEnd(page)
    return rows.count()
  }
  await expect.poll(countAll).toBe(14)
  await topScreen(page).getByRole('button', { name: '添加刷新型号' }).click()
  await waitForScreen(page, '添加刷新型号')
  await rows.nth(1).click()
  await topScreen(page).getByRole('button', { name: '加入刷新列表' }).first().click()
  await waitForBanner(page, '成功加入刷新列表')
  await press(page, '添加刷新型号')
  await expect.poll(async () => (await phone.requestsTo('/ic/refresh/add')).length).toBe(2)
  await page.goBack()
  await expect.poll(countAll).toBe(16)

  await press(page, '编辑')
  await topScreen(page).getByRole('checkbox', { name: '全选' }).click()
  await press(page, '删除（已选16 ）')
  await answerDialog(page, '确')
  await topScreen(page).getByText('什么都没有╮(╯▽╰)╭').waitFor()
})

test('a list of listings fills a tall window with rows, even in the tab that was hidden at first', async () => {
  const page = await phone.open('seller', '/moduleIC/pages/list/istop_or_list', {
    viewport: { width: 430, height: 2_400 },
  })
  await page.getByText('已经到底啦~').first().waitFor()
  await topScreen(page).getByRole('tab', { name: '刷新列表中增加' }).click()
  await expect.poll(() => topScreen(page).locator('.refreshed:visible').count()).toBe(14)
})

test('the picture of a listing opens over the whole screen, and the back button closes only the picture', async () => {
  const page = await phone.open('seller', `${EDITOR}?id=48001`)
  await press(page, '查看大图')
  const large = page.locator('.van-image-preview')
  await expect.poll(async () => (await large.boundingBox())?.width).toBe(375)
  await page.goBack()
  await large.waitFor({ state: 'hidden' })
  await waitForScreen(page, 'IC元器件供应发布')
})

test('choosing a category on the third level opens the offers in that category', async () => {
  const page = await phone.open('seller', '/moduleIC/pages/goods/category_choose?direction=IC')
  for (const name of ['电源管理', '降压芯片']) await press(page, name)
  for (const name of ['集成电路', '电源管理', '降压芯片'])
    await topScreen(page).getByRole('button', { name, pressed: true }).waitFor()
  await press(page, '确定')
  await waitForScreen(page, 'IC分类搜索结果页')
  await topScreen(page).getByText('降压芯片').first().waitFor()
})
