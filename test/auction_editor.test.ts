import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { type KeptLot, lotOf, lots } from '../sandbox/auction/lots'
import { screens } from '../src/auction/screens'
import { testEveryScreen } from './every_screen'
import { loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const EDITOR = '/moduleAuction/pages/publish/publish_goods'
const DRAFT = 70010

const field = (page: Page, name: string) => topScreen(page).getByLabel(name).first()
const row = (page: Page, name: string) => topScreen(page).getByRole('button', { name: new RegExp(`^${name}`) })
const dialog = (page: Page, text: string) => page.locator('.van-dialog', { hasText: text })
const sheet = (page: Page, choice: string) =>
  page.getByRole('dialog').getByRole('button', { name: choice, exact: true }).click()
const lotNamed = (name: string) =>
  [...phone.world().data(lots).values()].filter(({ name_goods }) => name_goods === name)

async function answer(page: Page, text: string, button = '确定'): Promise<void> {
  await dialog(page, text).getByRole('button', { name: button }).click()
  await dialog(page, text).waitFor({ state: 'detached' })
}

/** Opens the picker of a row, and turns its wheels to these values. */
async function turn(page: Page, name: string, ...to: string[]): Promise<void> {
  await row(page, name).click()
  for (const [n, place] of to.entries()) {
    const item = page.getByRole('dialog').locator('.van-picker-column').nth(n).getByText(place, { exact: true })
    await item.dispatchEvent('click')
    await page.getByRole('dialog').locator('.van-picker-column__item--selected', { hasText: place }).first().waitFor()
  }
  await page.getByRole('button', { name: '确定' }).click()
  await expect.poll(() => row(page, name).textContent()).toContain(to.at(-1))
}

async function type(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [name, text] of Object.entries(fields)) {
    await field(page, name).fill(text)
    await field(page, name).blur()
  }
}

const DRAWING =
  '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="900"><path fill="teal" d="M0 0h900v900H0z"/></svg>'

/** Chooses a picture in the file dialog that `tap` opens, and waits for the button `shown`. */
async function choosePicture(page: Page, tap: () => Promise<unknown>, shown: string, name = 'reel.svg'): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await tap()
  await (await chooser).setFiles({ name, mimeType: 'image/svg+xml', buffer: Buffer.from(DRAWING) })
  await topScreen(page).getByRole('button', { name: shown }).waitFor()
}

test('an auction lot can be created, filled in and submitted for review, and a double tap submits it only once', async () => {
  const page = await phone.open('seller', EDITOR)
  await type(page, { 商品名称: '余料' })
  await waitForBanner(page, '请输入不少于5个字符的商品名称')
  // If the user goes back before he has confirmed the name, no lot is created.
  await field(page, '商品名称').fill('不卖了，留着自己用')
  await press(page, '返回')
  await page.evaluate((hash) => (location.hash = hash), EDITOR)
  await field(page, '商品名称').fill('STM32G030 备料尾单')
  await field(page, '商品名称').press('Enter')
  await topScreen(page).getByText('在我的卖单列表中上架时指定').waitFor()
  expect((await phone.requestsTo('/goods/create')).map(({ body }) => body)).toEqual([
    { name_goods: 'STM32G030 备料尾单', type_goods: 3, id_company: 1 },
  ])
  // After a page reload, the user continues with the same lot.
  await expect.poll(() => page.evaluate(() => history.state.screens.at(-1).query.id)).toBeTruthy()
  await page.reload()
  await expect.poll(() => field(page, '交货时限').inputValue()).toBe('3')

  await topScreen(page).getByText('按单价').click()
  await type(page, { 数量: '12.345' })
  await answer(page, '数量最大精度只支持2位小数')
  await type(page, { 数量: '1000', 单价底价: '0.12345' })
  await answer(page, '底价最大精度只能为3位小数')
  expect(await field(page, '单价底价').inputValue()).toBe('0.123')
  await topScreen(page).getByRole('button', { name: /^币种/ }).click()
  await sheet(page, 'USD(美元)')
  await type(page, { 单价底价: '0.5' })
  expect(await field(page, '加价幅度').inputValue()).toBe('0.005')
  expect(await field(page, '保证金').inputValue()).toBe('346')

  // The app calculates the price step and the deposit when the price field loses the focus. The user can overwrite the
  // deposit. A tap on "提交审核" right after typing a price only shows the new values; the next tap submits them.
  await field(page, '单价底价').click()
  await field(page, '单价底价').fill('1,000元')
  await field(page, '保证金').click()
  await page.waitForTimeout(100)
  await page.keyboard.type('8000')
  expect(await field(page, '保证金').inputValue()).toBe('8000')
  await field(page, '单价底价').click()
  await field(page, '单价底价').fill('0.5')
  await press(page, '提交审核')
  await waitForBanner(page, '加价幅度和保证金已按底价更新，请确认')
  expect(await field(page, '保证金').inputValue()).toBe('346')

  await topScreen(page).getByText('需要', { exact: true }).click()

  // Each tap on "提交审核" reports one missing field.
  for (const [words, fix] of [
    ['请选择交货方式', () => turn(page, '交货方式', '香港仓自行提货')],
    ['请选择商品数量单位', () => press(page, '单位').then(() => sheet(page, '千个'))],
    ['请选择商品分类', () => turn(page, '分类', '电子元器件', '集成电路')],
    ['请至少上传一张商品图片', () => choosePicture(page, () => press(page, '添加图片'), '竞品预览图')],
    ['请上传物料清单图片', () => choosePicture(page, () => row(page, '物料清单').click(), '删除清单.svg', '清单.svg')],
    ['请选择交货地点', () => turn(page, '交货地点', '香港')],
  ] as const) {
    await press(page, '提交审核')
    await answer(page, words)
    await fix()
  }
  expect(await phone.requestsTo('/goods/update')).toEqual([])
  await topScreen(page).getByRole('button', { name: '提交审核' }).dblclick()
  await waitForBanner(page, '成功提交审核')
  await waitForScreen(page, '我的发布')
  expect(await phone.requestsTo('/goods/submission')).toHaveLength(1)
  expect(lotNamed('STM32G030 备料尾单')).toMatchObject([
    {
      state_goods: 2,
      is_green: 1,
      has_tax: 0,
      type_delivery: 3,
      id_division: '810000',
      day_duration_deal: 3,
      is_unit_price: 1,
      amount_goods: 1000,
      amount_quantifier: '千个',
      money_unit: 2,
      money_start: 500,
      money_step: 5,
      money_deposit: 346_000,
      pictures: [{ index: 1 }],
      papers: [{ name_file: '清单.svg' }],
    },
  ])
})

test("a lot is created only once, even if the app couldn't find out at first whether its request had arrived", async () => {
  const page = await phone.open('seller', EDITOR)
  const loseResponseAndCheck = async (route: Route) => {
    await page.route('**/goods/list/query', (look) => look.abort())
    await loseResponse(route)
  }
  await page.route('**/goods/create', loseResponseAndCheck, { times: 1 })
  await field(page, '商品名称').fill('STM32G030 备料尾单')
  await press(page, '确认')
  await waitForBanner(page, '没有收到结果，可能已经创建')
  await page.unroute('**/goods/list/query')
  await press(page, '确认')
  await topScreen(page).getByText('在我的卖单列表中上架时指定').waitFor()
  expect(lotNamed('STM32G030 备料尾单')).toHaveLength(1)
})

test('the draft of a lot can be saved and opened again, and saving never overwrites data that failed to load', async () => {
  const prices = `/anon/goods/auction/get/pros/${DRAFT}`
  const before = { ...lotOf(phone.world(), DRAFT)! }
  await phone.mockResponse(prices, { drop: true })
  const page = await phone.open('seller', `${EDITOR}?id=${DRAFT}`)
  await topScreen(page).getByText('加载失败，点击重试').waitFor()
  await type(page, { 商品名称: 'ESP32-WROOM-32 整盘' })
  await phone.mockResponse(prices, { body: { res: 'f', msg: '暂停服务' } })
  await press(page, '保存')
  await waitForBanner(page, '暂停服务')
  expect(await phone.requestsTo('/goods/update')).toEqual([])
  await phone.mockResponse(prices, { drop: true })
  await press(page, '预览')
  await waitForScreen(page, '竞买商品详情')
  expect(await phone.requestsTo('/goods/auction/update')).toEqual([])
  await page.goBack()

  await press(page, '保存')
  await waitForBanner(page, '成功保存草稿')
  const { money_start, money_step, money_deposit, amount_goods } = before
  expect(lotOf(phone.world(), DRAFT)).toMatchObject({
    name_goods: 'ESP32-WROOM-32 整盘',
    money_start,
    money_step,
    money_deposit,
    amount_goods,
  })

  // Changing the kind of price clears the prices. A price for a whole package has no quantity.
  await topScreen(page).getByText('按单价').click()
  expect(await field(page, '单价底价').inputValue()).toBe('')
  await topScreen(page).getByText('打包价').click()
  await type(page, { 打包底价: '90', 交货时限: '3.5' })
  await press(page, '保存')
  await answer(page, '交货时限只能包含数字')
  await type(page, { 交货时限: '5' })
  await phone.mockResponse('/goods/update', { body: { res: 'f', msg: '名称含有敏感词' } })
  await press(page, '保存')
  await waitForBanner(page, '名称含有敏感词')
  // Unlike "提交审核", a tap on "保存" right after typing a price saves the draft at once, with the new deposit.
  await field(page, '打包底价').fill('100')
  await press(page, '保存')
  await waitForBanner(page, '成功保存草稿')
  await page.goBack()
  await page.evaluate((hash) => (location.hash = hash), `${EDITOR}?id=${DRAFT}`)
  await expect.poll(() => field(page, '打包底价').inputValue()).toBe('100')
  expect(await field(page, '加价幅度').inputValue()).toBe('1')
  expect(await field(page, '保证金').inputValue()).toBe('10')
  expect(await field(page, '交货时限').inputValue()).toBe('5')
  expect(lotOf(phone.world(), DRAFT)).toMatchObject({ amount_goods: 0, money_start: 100_000 })
})

test('if saving a lot or submitting it for a valuation fails, the user sees the reason and no success message', async () => {
  const page = await phone.open('seller', `${EDITOR}?id=${DRAFT}`)
  for (const path of [`/goods/auction/update/pros/${DRAFT}`, `/goods/evaluate/${DRAFT}`]) {
    await phone.mockResponse(path, { method: 'POST', body: { res: 'f', msg: `${path}不行` } })
    await press(page, '免费估价')
    await waitForBanner(page, `${path}不行`)
  }
  await phone.mockResponse(`/goods/evaluate/${DRAFT}`, { method: 'POST', drop: true })
  await press(page, '免费估价')
  // The lot is still a draft, so the app knows that the request has not arrived.
  await waitForBanner(page, '请检查网络后重试')
  await page.route(`**/goods/evaluate/${DRAFT}`, loseResponse)
  await press(page, '免费估价')
  await waitForBanner(page, '成功提交估价')
  await waitForScreen(page, '我的发布')
  expect(lotOf(phone.world(), DRAFT)).toMatchObject({ state_goods: 1, flag_evaluate: 1 })
})

test("if the response to a lot's submission is lost, the next tap finds that the lot was submitted, and doesn't send it again", async () => {
  const page = await phone.open('seller', `${EDITOR}?id=${DRAFT}`)
  const draft = `**/goods/getdraft/${DRAFT}`
  const loseResponseAndCheck = async (route: Route) => {
    await page.route(draft, (look) => look.abort())
    await loseResponse(route)
  }
  await page.route(`**/goods/submission/${DRAFT}`, loseResponseAndCheck, { times: 1 })
  await press(page, '提交审核')
  await waitForBanner(page, '没有收到结果，可能已经提交')
  await page.unroute(draft)
  await press(page, '提交审核')
  await waitForBanner(page, '成功提交审核')
  expect(await phone.requestsTo('/goods/submission')).toHaveLength(1)
})

test('pictures and documents of a lot can be added, cropped and deleted', async () => {
  const lot = lotOf(phone.world(), DRAFT)!
  Object.assign(lot, { pictures: [], samples: [], papers: [] } satisfies Partial<KeptLot>)
  const page = await phone.open('seller', `${EDITOR}?id=${DRAFT}`)
  const adding = topScreen(page).getByRole('button', { name: '添加图片' })
  await expect.poll(() => adding.count()).toBe(1)

  // If the server refuses a picture because of its size, the crop screen opens. The lot then gets the cropped picture.
  await phone.mockResponse(`/goods/pic/${DRAFT}/1`, { body: { res: 'f', error_type: 'invalid_size', msg: '尺寸不符' } })
  await choosePicture(page, () => adding.click(), '点击上传图片')
  await press(page, '点击上传图片')
  await waitForScreen(page, '竞买发布')
  await expect.poll(() => adding.count()).toBe(3)
  await choosePicture(page, () => adding.nth(1).click(), '商品图片')
  await expect.poll(() => lot.samples.map(({ index_pic }) => index_pic)).toEqual([13])

  // The main picture can't be deleted while there are other pictures.
  const choices = page.getByRole('dialog').locator('li')
  await press(page, '竞品预览图')
  expect(await choices.count()).toBe(2)
  await sheet(page, '取消')
  await press(page, '商品图片')
  await sheet(page, '删除')
  await answer(page, '确认要删除该图片吗？')
  await expect.poll(() => adding.count()).toBe(3)
  await press(page, '竞品预览图')
  await sheet(page, '删除')
  await expect.poll(() => adding.count()).toBe(1)

  await choosePicture(page, () => row(page, '物料清单').click(), '删除外箱标签.svg', '外箱标签.svg')
  await press(page, '删除外箱标签.svg')
  await answer(page, '确认要删除该文件吗？')
  await expect.poll(() => lot.papers).toEqual([])
  expect(lot.pictures).toEqual([])
})

test('the result of a valuation and the reasons for a refusal appear when the lot is opened', async () => {
  const page = await phone.open('seller', `${EDITOR}?id=70014`)
  await answer(page, '估价结果是', '取消')
  await page.evaluate((hash) => (location.hash = hash), `${EDITOR}?id=70013`)
  await dialog(page, '被拒原因').getByText('1、商品图片:').waitFor()
})

testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => path === EDITOR),
  { [EDITOR]: `id=${DRAFT}` },
)
