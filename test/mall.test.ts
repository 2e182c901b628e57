import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { searches } from '../sandbox/mall/mall'
import { market } from '../sandbox/world/market'
import { RECOMMENDED_STORES } from '../sandbox/world/sellers'
import { screens } from '../src/mall/screens'
import { settings } from '../src/settings'
import { testEveryScreen } from './every_screen'
import { topScreen, usePhone, waitForScreen } from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens), {
  '/moduleIC/pages/list/ic_search': 'code=STM32F103C8T6',
  '/moduleIC/pages/list/ic_search_cate': 'cate_val=A&cate_id=101&cate_name=集成电路',
  '/moduleIC/pages/goods/goods_details': 'id=30001',
  '/moduleIC/pages/seek/seek_detail': 'id=70001',
})

const MALL = '/pages/ic_index/ic_components'
const SEARCH = '/moduleIC/pages/list/ic_search'

const rows = (page: Page) => page.locator('.screen:not(.under) article')

/** Returns what the app has stored for the enquiry form. */
const storedForEnquiry = (page: Page, as: string) =>
  page.evaluate((key) => JSON.parse(localStorage.getItem(key) ?? 'null'), `${as}/qp_linshi_data`)

test('a buyer can search for a part number, select several sellers and go on to the enquiry form', async () => {
  const page = await phone.open('buyer', MALL)
  await page.getByRole('button', { name: '请输入IC元器件型号' }).click()
  await topScreen(page).getByRole('searchbox').fill('stm32f103 c8t6')
  await topScreen(page).getByRole('button', { name: '搜索' }).last().click()

  await page.getByText('已经到底啦~').or(rows(page).nth(20)).first().waitFor()
  await expect(await rows(page).first().textContent()).toMatch(/STM32F103C8T6.*个.*置顶/)
  await rows(page).nth(1).getByRole('checkbox').click()

  // The user selects another offer of the same store. It must replace the first offer in the list and in the enquiry.
  await rows(page).nth(1).getByRole('button', { name: '展开另外1条' }).click()
  const panel = page.getByRole('dialog')
  await panel.getByRole('checkbox').nth(1).click()
  const second = await panel.locator('.part').nth(1).textContent()
  await page.goBack()
  await panel.waitFor({ state: 'detached' })
  expect(await rows(page).nth(1).locator('.part').textContent()).toBe(second)

  // A tap slightly outside the checkbox selects it too.
  const ring = (await rows(page).nth(2).getByRole('checkbox').boundingBox())!
  await page.touchscreen.tap(ring.x - 8, ring.y - 8)
  await page.getByRole('button', { name: '一键询价 下单' }).click()
  await waitForScreen(page, '发起询价')
  const { store_list, code } = await storedForEnquiry(page, 'buyer')
  expect([store_list.length, store_list[0].code_goods, store_list[0].org_type, code]).toEqual([
    2,
    second,
    1,
    'stm32f103c8t6',
  ])
})

test('the goods of all recommended stores are loaded, even if the user switches to other stores meanwhile', async () => {
  await phone.mockResponse('/anon/icshop/info/*', { delay: 100, times: 0 })
  const page = await phone.open('buyer', MALL)
  await topScreen(page).getByText('普通店铺').first().waitFor()
  for (let n = 0; n < 4; n++) await page.getByRole('button', { name: '换一批' }).click()
  const read = async () =>
    (await phone.requestsTo('/anon/ic/query/')).flatMap(({ body }) => (body.id_company as number) ?? [])
  await expect.poll(async () => (await read()).sort(), { timeout: 5_000 }).toEqual([...RECOMMENDED_STORES].sort())
})

test('the pictures and goods of the recommended stores appear even if the first requests for them were lost', async () => {
  await phone.mockResponse('/anon/icshop/pics/*', { drop: true, times: 4 })
  await phone.mockResponse('/anon/ic/query/by/norecom', { drop: true })
  const breakOff = await phone.holdResponse(settings.recommendedStores, { drop: true })
  const page = await phone.open('buyer', MALL)
  for (const path of [settings.recommendedStores, '/wandoujia/check/version'])
    await expect.poll(() => phone.requestsTo(path)).toHaveLength(1)
  await page.evaluate(() => void dispatchEvent(new Event('online'))) // repeats requests that hang
  const first = topScreen(page).locator('.seller img').first()
  await first.and(page.locator('[src*=good_lost]')).waitFor()
  await first.and(page.locator(':not([src*=good_lost])')).waitFor()
  await rows(page).first().waitFor()
  await breakOff()
})

test("a seller can't send an enquiry to his own store, and a visitor must sign in first", async () => {
  const seller = await phone.open('seller', MALL)
  await rows(seller).filter({ hasText: '澜朵' }).first().getByRole('button', { name: '询价 下单' }).click()
  await seller.getByText('不可以对自己进行询价').waitFor()

  const visitor = await phone.open('', MALL)
  await rows(visitor).filter({ hasText: '澜朵' }).first().getByRole('button', { name: '询价 下单' }).click()
  await visitor.getByText('询价前请先登录').waitFor()
  await visitor.getByRole('button', { name: '确定' }).click()
  await topScreen(visitor).getByLabel('用户名').waitFor()
  expect(await storedForEnquiry(visitor, '')).toBeNull()
})

test('a visitor who must sign in before he can search sees the results of his search afterwards', async () => {
  const page = await phone.open('', `${SEARCH}?code=LM358DR`)
  await page.getByLabel('用户名').fill('13800007704')
  await page.getByLabel('密码', { exact: true }).fill('kalvo2026')
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await page.getByRole('button', { name: '登录', exact: true }).click()
  await rows(page).filter({ hasText: '可开税票' }).nth(5).waitFor()
  expect(await phone.requestsTo('/anon/ic/query/pc')).toHaveLength(1)
})

test("a visitor who doesn't want to sign in can leave the search with the back button", async () => {
  const page = await phone.open('', `${SEARCH}?code=LM358DR`)
  await waitForScreen(page, '登录')
  const pass = await phone.holdResponse('/get/user')
  // The sign-in screen opens once more, in case the user went back by mistake. After that, the search closes too.
  await page.goBack()
  await waitForScreen(page, 'IC搜索结果页')
  await pass()
  await waitForScreen(page, '登录')
  await page.goBack()
  await waitForScreen(page, 'IC元器件商城')
})

test('after many searches, the buyer must solve a captcha to see the results', async () => {
  phone.world().data(searches).set('5101', { count: 99, captcha: '' })
  const page = await phone.open('buyer', `${SEARCH}?code=LM358`)
  const box = page.getByRole('dialog', { name: '图形码验证' })
  const send = box.getByRole('button', { name: '提交验证' })
  const read = async (text?: string) => {
    await box.getByAltText('图形码').waitFor()
    await box.getByLabel('验证码').fill(text ?? phone.world().data(searches).get('5101')!.captcha)
    await send.click()
  }
  await box.waitFor()
  await send.click() // without a text, the tap sends nothing, and the captcha opens again
  await read('0000')
  await page.locator('.banner', { hasText: '验证码错误，请重试！' }).waitFor()
  expect(await phone.requestsTo('/anon/ic/query/pc')).toHaveLength(2)
  await read()
  await rows(page).first().waitFor()
})

test('the pages of the search results are loaded in order, and a page that failed is loaded again', async () => {
  const page = await phone.open('buyer', `${SEARCH}?code=STM32F103C8T6`)
  await rows(page).nth(20).waitFor({ timeout: 20_000 })
  await phone.mockResponse('/anon/ic/query/pc', { status: 500 })
  await page.mouse.move(180, 400)
  const down = async () => {
    await page.mouse.wheel(0, 9_000)
    return page.getByText('已经到底啦~').count()
  }
  await expect.poll(down, { interval: 700, timeout: 20_000 }).toBe(1)
  const asked = (await phone.requestsTo('/anon/ic/query/pc')).map(({ body }) => body.page_no)
  expect(asked).toEqual([1, 2, 2, 3])
})

test('scrolling loads more results of the last search, not of a text that was only typed', async () => {
  const page = await phone.open('buyer', `${SEARCH}?code=STM32F103C8T6`)
  await rows(page).nth(20).waitFor({ timeout: 20_000 })
  await page.getByRole('searchbox').fill('LM358DR')
  await page.getByRole('button', { name: '收起历史搜索' }).click()
  await page.mouse.move(180, 400)
  const asked = async () => {
    await page.mouse.wheel(0, 9_000)
    return (await phone.requestsTo('/anon/ic/query/pc')).map(({ body }) => `${body.code} ${body.page_no}`)
  }
  await expect.poll(asked, { interval: 700, timeout: 20_000 }).toContain('STM32F103C8T6 2')
})

test("on the mall's first screen, goods that load late don't move the rows below them", async () => {
  const { id } = phone
    .world()
    .data(market)
    .goods.find((one) => one.id_company === 2102)!
  const pass = await phone.holdResponse(`/anon/ic/goods/${id}`)
  const page = await phone.open('buyer', MALL)
  const seller = rows(page).filter({ has: page.getByRole('button', { name: '询价 下单' }) })
  await seller.first().waitFor()
  const code = await seller.first().locator('.part').textContent()
  const place = () =>
    rows(page)
      .filter({ hasText: code! })
      .last()
      .evaluate((card) => (card as HTMLElement).offsetTop)
  const before = await place()
  await pass()
  await topScreen(page).locator('.bones').first().waitFor({ state: 'detached' })
  await expect.poll(() => rows(page).count()).toBe(24)
  expect(await place()).toBe(before)
})

test('late results of a former search never appear among those of the new search', async () => {
  const pass = await phone.holdResponse('/anon/ic/query/pc')
  const page = await phone.open('buyer', `${SEARCH}?code=LM358DR`)
  await page.getByRole('searchbox').fill('NE555DR')
  await page.keyboard.press('Enter')
  await rows(page).nth(5).waitFor()
  await pass()
  await page.waitForTimeout(500)
  expect(await rows(page).filter({ hasText: 'LM358DR' }).count()).toBe(0)
})

test('if nobody sells a part, the buyer can leave a request, which is checked and sent once', async () => {
  const page = await phone.open('buyer', `${SEARCH}?code=NOBODY-HAS-IT`)
  const send = page.getByRole('button', { name: '提交需求' })
  await page.getByLabel('手机号').fill('13800007704')
  await page.getByLabel('数量').fill('007')
  await send.click()
  await page.getByPlaceholder('请输入8位以内的正整数').fill('7')
  expect(phone.world().data(market).needs).toEqual([])
  const pass = await phone.holdResponse('/icquerys/add')
  await send.click()
  await send.click({ force: true }) // an impatient tap sends no second request
  await pass()
  await page.getByText('信息提交成功').waitFor()
  expect(phone.world().data(market).needs).toMatchObject([{ code_ic: 'NOBODY-HAS-IT', quantity: '7', email: '' }])
})

test('the search screen checks the text, remembers it, and opens the store whose goods are searched', async () => {
  const page = await phone.open('buyer', '/subPages/views/category/search_item?type=store_buyer&id=2102')
  const box = topScreen(page).getByRole('searchbox')
  const search = () => box.press('Enter')
  await search()
  await page.getByText('请输入内容').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await box.fill('ab')
  await search()
  await page.getByText('请输入3-10位字符').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await box.fill(' ab ')
  await search()
  await waitForScreen(page, '店铺详情')
  const kept = await page.evaluate(() => localStorage.getItem('buyer/search_history_store_buyer'))
  expect(JSON.parse(kept!)).toEqual([{ t: ' ab ', d_show: false }])
})
