import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { market } from '../sandbox/world/market'
import { fillByPlaceholder, loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const HALL = '/moduleIC/pages/seek/seek_list'
const DETAIL = '/moduleIC/pages/seek/seek_detail'

const titles = (page: Page) => topScreen(page).locator('article h3').allTextContents()
const asked = async (path: string) => (await phone.requestsTo(path)).map((request) => request.path.split('?')[1])
const confirm = (page: Page) => page.getByRole('button', { name: '确定' }).click()

test('the list of purchase requests loads page by page, and can be sorted and searched', async () => {
  const page = await phone.open('', HALL)
  await topScreen(page).locator('article').nth(9).waitFor()
  await phone.mockResponse('/anon/purchase/list', { status: 500 })
  await page.mouse.move(180, 400)
  await page.mouse.wheel(0, 9_000)
  await press(page, '加载失败，点击重试')
  await page.getByText('已经到底啦~').waitFor()
  const all = await titles(page)

  // The user changes the sort order twice. The response for the first order arrives last, and must be ignored.
  const pass = await phone.holdResponse('/anon/purchase/list')
  for (const order of ['按热度降序', '按发布时间升序']) {
    await press(page, '排序')
    await press(page, order)
  }
  await topScreen(page).locator('article').first().waitFor()
  await pass()
  await page.waitForTimeout(500)
  expect((await titles(page))[0]).toBe(all.at(-1))
  expect(await titles(page)).toHaveLength(10)

  await press(page, '搜索求购信息')
  await topScreen(page).getByRole('searchbox').fill('stm32')
  await page.keyboard.press('Enter')
  await topScreen(page).getByRole('button', { name: 'stm32', exact: true }).waitFor()
  await expect.poll(() => titles(page)).toEqual(['单片机 + STM32F407VGT6'])
  expect(await asked('/anon/purchase/list')).toEqual([
    'page=1&order=0&size=10',
    'page=2&order=0&size=10',
    'page=2&order=0&size=10',
    'page=1&order=2&size=10',
    'page=1&order=1&size=10',
    'page=1&order=0&code=stm32&size=10',
  ])
})

test('a purchase request can be published when all its fields are valid', async () => {
  const page = await phone.open('buyer', HALL)
  await press(page, '发布求购')
  await fillByPlaceholder(page, { 请输入型号: 'AB', 请输入求购数量: '012', 请输入品牌名称: 'T-I' })
  await press(page, '下一步')
  await fillByPlaceholder(page, { '型号必须为3-35位的字符': 'LM358DR', 请输入8位以内有效数量: '5000' })
  await topScreen(page).getByPlaceholder('品牌必须为2-35位中英文或数字组合').waitFor()

  // The category picker returns its choice through the storage. Leaving it without a choice must keep the category.
  const choose = async (record?: object) => {
    await topScreen(page).getByRole('button', { name: '分类' }).click()
    await waitForScreen(page, 'IC元器件选择分类')
    if (record)
      await page.evaluate(
        (text) => localStorage.setItem('buyer/seek_category_linshi_data', text),
        JSON.stringify(record),
      )
    await page.goBack()
  }
  await choose({ cate_id: '101:109', cate_name: '集成电路:放大器与比较器' })
  await choose()
  await topScreen(page).getByRole('button', { name: '分类 放大器与比较器' }).waitFor()

  await topScreen(page).getByPlaceholder('请输入封装方式').fill('soic')
  await expect.poll(() => asked('/goodsic/packages')).toContain('pack=soic')
  await press(page, '选择封装方式')
  await press(page, 'SOIC-8')
  await topScreen(page).getByRole('button', { name: '批号' }).click()
  await press(page, '不限年份')
  await page.route('**/purchase/add', loseResponse)
  await topScreen(page).getByRole('button', { name: '下一步' }).dblclick()
  await waitForBanner(page, '发布求购成功')
  await waitForScreen(page, '我发布的求购')
  await expect
    .poll(() => topScreen(page).locator('article').first().textContent())
    .toMatch(/LM358DR.*有效期 7天.*等待审核/)
  expect((await phone.requestsTo('/purchase/add')).map(({ body }) => body)).toEqual([
    {
      code: 'LM358DR',
      id_category: '109',
      brand: '',
      pack: 'SOIC-8',
      batch_no: '不限年份',
      desc: '',
      phone: '',
      qq: '',
      wechat: '',
      amount: '5000',
      day_valid: 7,
    },
  ])

  // The sandbox approves the request after 30 seconds. Then a store that has the part sends a message.
  for (const advance of [30_000, 10_000]) await phone.ask('/sandbox/clock', { advance })
  await topScreen(page).locator('article').first().click()
  await waitForScreen(page, '求购商品详情')
  await topScreen(page).locator('article', { hasText: '已认证' }).first().waitFor()
})

test('if the Tab key moves to a field that the footer covers, the form scrolls until the field is visible', async () => {
  const page = await phone.open('buyer', '/moduleIC/pages/seek/seek_publish', { viewport: { width: 375, height: 380 } })
  await topScreen(page).getByPlaceholder('请输入型号').click()
  for (let n = 0; n < 12; n++) {
    await page.keyboard.press('Tab')
    const open = await page.evaluate(() => {
      const { x, y, width, height } = document.activeElement!.getBoundingClientRect()
      return document.activeElement!.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    })
    expect(open).toBe(true)
  }
})

/** Adds a seller's message and the buyer's reply to a purchase request of the buyer, and returns the request's id. */
function conversation() {
  const { seeks, messages } = phone.world().data(market)
  const { id } = seeks.find((seek) => seek.uid === 5101 && seek.state === 2)!
  const reply = { id: 502, content: '请报价', ltm_create: Date.parse('2026-03-05T09:07+08:00') }
  messages.set(id, [
    { id: 501, id_company: 2102, content: '有货 <b>原装</b>', ltm_create: reply.ltm_create, list: [reply] },
  ])
  return id
}

test('a seller can send a message about a purchase request', async () => {
  const id = conversation()
  await phone.mockResponse('/get/user', { drop: true, times: 4 })
  const page = await phone.open('seller', `${DETAIL}?id=${id}`)
  const own = topScreen(page).locator('article', { hasText: '有货 <b>原装</b>' })
  await own.getByText('我', { exact: true }).waitFor()
  expect(await own.locator('time').allTextContents()).toEqual(['2026-3-5 09:07', '09:07'])
  await expect
    .poll(() => phone.requestsTo('/purchase/read/reply/'))
    .toMatchObject([{ path: '/purchase/read/reply/bybuyer', body: [502] }])

  await press(page, '留言')
  await press(page, '确定')
  await waitForBanner(page, '请输入留言内容')
  await press(page, '留言')
  await page.getByLabel('留言内容').fill('另有 2000 片')
  await page.route(`**/purchase/reply/${id}`, loseResponse)
  await press(page, '确定')
  await waitForBanner(page, '留言成功')
  await topScreen(page).locator('article', { hasText: '另有 2000 片' }).waitFor()
  expect(await phone.requestsTo('/anon/purchase/increase/hot/')).toHaveLength(1)
})

test("the buyer can reply to a seller's message about his purchase request, or report it", async () => {
  const id = conversation()
  await phone.mockResponse('/purchase/report/types', { status: 500 })
  const page = await phone.open('buyer', `${DETAIL}?id=${id}`)
  await press(page, '回复')
  expect(await topScreen(page).getByRole('button', { name: '留言', exact: true }).count()).toBe(0)
  await page.getByLabel('留言内容').fill('今天能发吗')
  await press(page, '确定')
  await topScreen(page).locator('article li', { hasText: '今天能发吗' }).waitFor()
  expect(await phone.requestsTo('/purchase/read/reply/')).toMatchObject([{ path: '/purchase/read/reply/501' }])

  await press(page, '举报')
  await press(page, '确认')
  await page.getByRole('status').getByText('请选择举报类型').waitFor()
  await page.getByRole('radio', { name: '广告骚扰' }).click()
  await press(page, '确认')
  await waitForBanner(page, '举报成功，客服会尽快进行处理')
  expect(await phone.requestsTo('/purchase/report/reply/')).toMatchObject([{ path: '/purchase/report/reply/501/2' }])
})

test.each([
  ['', '回复前请先登录', '登录'],
  ['newcomer', '回复前请先完成实名认证', '实名认证'],
])('the test user "%s" must sign in or be certified before he can answer a request', async (as, question, title) => {
  const page = await phone.open(as, `${DETAIL}?id=70001`)
  await topScreen(page).getByRole('button', { name: '留言' }).dblclick()
  await page.getByText(question).waitFor()
  await confirm(page)
  await waitForScreen(page, title)
  expect(await page.getByRole('dialog').count()).toBe(0)
})
