import { expect, test } from 'vitest'
import { market } from '../sandbox/world/market'
import { press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const GOODS = '/moduleIC/pages/goods/goods_details'

const offerOf = (id_company: number) =>
  phone
    .world()
    .data(market)
    .goods.find((one) => one.id_company === id_company)!
const answer = (data: unknown) => ({ body: { res: 's', data } })

test("a category shows its stores, three at a time, and a tap on a store's goods opens them", async () => {
  const labelled = [2102, 2113, 2102, 2114, 2117, 2113, 2123].map((id) => ({ id_company: id, name: `店${id}` }))
  await phone.mockResponse('/anon/shoplabel/shops/103', answer(labelled))
  const page = await phone.open(
    'seller',
    '/moduleIC/pages/list/ic_search_cate?cate_val=A:B:C&cate_name=集成电路:单片机:32位ARM单片机&cate_id=101:102:103',
  )
  const names = () => topScreen(page).locator('article h3').allTextContents()
  await page.getByText('共3条').waitFor()
  expect(await names()).toEqual(['店2102', '店2113', '店2114'])
  await press(page, '点击加载更多...')
  await page.getByText('已经没有更多了...').waitFor()
  expect(await names()).toHaveLength(5)
  await expect.poll(() => phone.requestsTo('/anon/shoplabel/labels/')).toHaveLength(5)

  await press(page, '单片机')
  await topScreen(page).getByText('深圳市澜朵微电子有限公司').waitFor()
  expect(await page.getByRole('button', { name: '32位ARM单片机' }).count()).toBe(0)
  expect(await phone.requestsTo('/anon/shoplabel/shops/')).toMatchObject([{}, { path: '/anon/shoplabel/shops/102' }])
  await topScreen(page).locator('article li button').first().click()
  await waitForScreen(page, '商品详情')
})

test('the screen of an offer shows its prices in two currencies, and a dash where a value is missing', async () => {
  const { id } = offerOf(2102)
  const tiers = [
    { quantity: 1, price_cn: 12_500, price_hk: 30_000 },
    { quantity: 100, price_cn: 0, price_hk: 125 },
  ]
  await phone.mockResponse(`/anon/ic/price/${id}`, answer(tiers))
  await phone.mockResponse(`/anon/ic/delivery/${id}`, answer([{ type_delivery: 2, day_delivery: 7 }]))
  await phone.mockResponse(`/anon/ic/goods/${id}`, {
    ...answer({ id, id_company: 2102, stock: 0, min_buy: 0 }),
    delay: 300,
  })
  const page = await phone.open('', `${GOODS}?id=${id}&rev=aaa`)
  await page.getByText('商品预览').waitFor()
  await topScreen(page).getByText('金牌旗舰店').waitFor()
  expect(await topScreen(page).locator('tbody tr').allTextContents()).toEqual(['≥1个￥1.25$3', '≥100个面议$0.0125'])
  expect(await topScreen(page).locator('dd').allTextContents()).toEqual(['-', '-', '-', '0个', '-', '7天(香港)'])
  await page.getByText('暂无商品描述').waitFor()
  expect(await page.getByRole('button', { name: '进店看看' }).isDisabled()).toBe(true)
  expect(await topScreen(page).getByRole('button', { name: /询价/ }).count()).toBe(0)
})

test('a tap on a picture opens it over the screen, and the next tap closes it, but not the second tap of a double tap', async () => {
  const page = await phone.open('buyer', `${GOODS}?id=30001`)
  // Stops the page's clock, so that the next tap counts as the second one of a double tap, even on a busy machine.
  const stopClock = (now: number) => page.evaluate((now) => void (Date.now = () => now), now)
  const opened = Date.now()
  await stopClock(opened)
  await press(page, '查看大图')
  const picture = page.locator('.van-image-preview')
  await picture.waitFor()
  await page.touchscreen.tap(187, 400)
  await page.waitForTimeout(800)
  expect(await picture.isVisible()).toBe(true)
  await stopClock(opened + 1_000)
  await page.touchscreen.tap(187, 400)
  await picture.waitFor({ state: 'detached' })
})

test('a visitor must sign in before he can follow an offer', async () => {
  const page = await phone.open('', `${GOODS}?id=${offerOf(2111).id}`)
  await press(page, '收藏')
  await page.getByText('收藏商品操作，请先登录').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForScreen(page, '登录')
})

test('a double tap follows an offer only once, and the screen shows it if the offer was unfollowed elsewhere', async () => {
  const { id } = offerOf(2111)
  const page = await phone.open('buyer', `${GOODS}?id=${id}`)
  await phone.mockResponse(`/ic/store/${id}`, { body: { res: 'f', msg: '收藏已满' } })
  await press(page, '收藏')
  await waitForBanner(page, '收藏已满')
  await phone.mockResponse(`/ic/store/${id}`, { delay: 400 })
  await page.getByRole('button', { name: '收藏', exact: true }).dblclick()
  await page.getByRole('button', { name: '已收藏' }).waitFor()
  expect(await phone.requestsTo(`/ic/store/${id}`)).toHaveLength(2)

  await press(page, '进店看看')
  await waitForScreen(page, '店铺详情')
  phone.world().data(market).favourites.clear()
  await page.goBack()
  await page.getByRole('button', { name: '收藏', exact: true }).waitFor()
})

test('an enquiry can be started from an offer, but only if its seller is certified', async () => {
  const { id, code_goods } = offerOf(2111)
  const page = await phone.open('buyer', `${GOODS}?id=${id}`)
  await press(page, '立即询价下单')
  await waitForScreen(page, '发起询价')
  const record = JSON.parse((await page.evaluate(() => localStorage.getItem('buyer/qp_linshi_data')))!)
  expect(record).toMatchObject({ store_list: [{ id, id_company: 2111, org_type: 1 }], code: code_goods })

  const uncertified = await phone.open('buyer', `${GOODS}?id=${offerOf(2143).id}`)
  await uncertified.getByRole('button', { name: '电话联系' }).waitFor()
  await expect
    .poll(() => phone.requestsTo('/anon/company/companys/orgtype'))
    .toContainEqual(expect.objectContaining({ body: [2143] }))
  expect(await uncertified.getByRole('button', { name: '立即询价 下单' }).isDisabled()).toBe(true)
})

test("after lost responses, the buttons of an offer work with the next tap, and loading an offer doesn't identify the user", async () => {
  const { id, id_company } = offerOf(2111)
  await phone.mockResponse(`/anon/icshop/info/${id_company}`, { drop: true, times: 2 })
  await phone.mockResponse(`/anon/ic/price/${id}`, { drop: true })
  const page = await phone.open('buyer', `${GOODS}?id=${id}`)
  await press(page, '加载失败，点击重试')
  await topScreen(page).locator('tbody').getByText('≥').first().waitFor()
  await press(page, '立即询价下单')
  await waitForBanner(page, '网络出错，请重试')
  await press(page, '立即询价下单')
  await waitForScreen(page, '发起询价')
  const read = (await phone.requestsTo('/anon/')).filter(
    ({ path }) => path.includes('/ic/') || path.includes('/icshop/'),
  )
  expect(read.filter(({ header }) => header.userkey ?? header['x-requested-with'])).toEqual([])
})

test("an attachment on another website opens in the browser, and an attachment on the marketplace's server is downloaded", async () => {
  const { id } = offerOf(2102)
  const mockAttachment = (url_file: string) =>
    phone.mockResponse(`/anon/ic/goods/${id}`, answer({ id, id_company: 2102, name_attachment: '手册', url_file }))

  await mockAttachment('https://papers.example/a.pdf')
  const page = await phone.open('buyer', `${GOODS}?id=${id}`)
  await page.evaluate(() => (window.open = (url) => ((document.title = String(url)), null)))
  await press(page, '下载附件')
  await expect.poll(() => page.title()).toBe('https://papers.example/a.pdf')

  // The app can't download this file from another website, but the browser can open it, even with an unencoded address.
  await mockAttachment('https://papers.example/数据 手册.pdf')
  const abroad = await phone.open('buyer', `${GOODS}?id=${id}`)
  await abroad.evaluate(() => (window.open = (url) => ((document.title = String(url)), null)))
  await press(abroad, '下载附件')
  await expect.poll(() => abroad.title()).toBe('https://papers.example/数据 手册.pdf')

  await mockAttachment('/resources/手册.pdf')
  const other = await phone.open('buyer', `${GOODS}?id=${id}`)
  const [download] = await Promise.all([other.waitForEvent('download'), press(other, '下载附件')])
  expect(download.suggestedFilename()).toBe('手册.pdf')
  await other.getByText('文件已下载完成,是否立即查看？').waitFor()
  await other.getByRole('button', { name: '取消' }).click()
  await phone.mockResponse('/resources/*', { status: 404 })
  await press(other, '下载附件')
  await waitForBanner(other, '文件下载失败，请重新下载')
})
