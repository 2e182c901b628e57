import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { searches } from '../sandbox/mall/mall'
import { screens } from '../src/prospecting/screens'
import { testEveryScreen } from './every_screen'
import { press, topScreen, usePhone, waitForScreen, waitForText } from './phone'

const phone = usePhone()
testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => /code_|modelChart/.test(path)),
  {
    '/moduleIC/pages/expand/code_search': 'code=STM32F103C8',
    '/moduleIC/pages/expand/code_detail': 'id=100',
    '/subPages/views/modelChart/modelChart': 'code=STM32F103C8T6',
  },
)

const SEARCH = '/moduleIC/pages/expand/code_search'
const CHART = '/subPages/views/modelChart/modelChart'
const answer = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
const find = async (page: Page, code: string) => {
  await topScreen(page).getByRole('searchbox').fill(code)
  await page.keyboard.press('Enter')
}
/** Finds the value next to a label. */
const figure = (page: Page, label: string) => topScreen(page).locator('dl > div', { hasText: label }).locator('dd')

test("a search for a part number shows offers, which lead to the price index and on to the supplier's store", async () => {
  await phone.mockResponse('/icpq/middle/price', { body: { res: 'f', msg: '系统繁忙' } }) // the app repeats this request
  const page = await phone.open('buyer', SEARCH)
  await topScreen(page).locator('.asked-for').nth(9).waitFor()
  await find(page, ' a b')
  await page.getByText('请输入3位以上字符').waitFor()
  await answer(page, '确定')
  await find(page, 'STM32F103 C8')
  await expect.poll(() => topScreen(page).locator('.asked-for').count()).toBe(2)
  await topScreen(page).getByText('参考价：').waitFor()

  const offers = topScreen(page).locator('.asked-for').first()
  await offers.getByRole('button', { name: /展开/ }).click()
  expect(await offers.locator('li').count()).toBeGreaterThan(1)
  await offers.getByRole('button', { name: 'STM32F103C8T6' }).first().click()
  await waitForScreen(page, '价格指数')
  await press(page, '浏览店铺')
  await expect.poll(() => topScreen(page).getAttribute('data-title')).not.toBe('价格指数')
  expect(await phone.requestsTo('/anon/icshop/info/2102')).not.toHaveLength(0)

  // The search history contains what was searched for, but not the text that was too short.
  const again = await phone.open('buyer', SEARCH)
  expect(await again.evaluate(() => localStorage.getItem('buyer/search_history_code_price_search'))).toBeNull()
  expect(await page.evaluate(() => localStorage.getItem('buyer/search_history_code_price_search'))).toBe(
    '[{"t":"STM32F103C8","d_show":false}]',
  )
})

test('scrolling loads more prices of the last search, not of a text that was only typed, and skips no page', async () => {
  const page = await phone.open('buyer', SEARCH)
  await topScreen(page).locator('.asked-for').nth(9).waitFor()
  await topScreen(page).getByRole('searchbox').fill('LM3')
  await topScreen(page).getByRole('button', { name: '收起历史搜索' }).click()
  await phone.mockResponse('/icpq/search', { drop: true })
  const down = () =>
    topScreen(page)
      .locator('.page')
      .evaluate((element) => element.scrollTo(0, element.scrollHeight))
  await down()
  for (const last of [19, 29]) {
    await expect.poll(() => down().then(() => topScreen(page).locator('.asked-for').count())).toBeGreaterThan(last)
  }
  const pages = (await phone.requestsTo('/icpq/search')).map(({ body }) => `${body.code} ${body.currentPage}`)
  expect(pages.slice(0, 4)).toEqual([' 1', ' 2', ' 2', ' 3'])
})

test('a visitor must sign in before he can query a price', async () => {
  const page = await phone.open('', `${CHART}?code=LM358DR`)
  await page.getByText('查询价格指数请先登录').waitFor()
  await answer(page, '确定')
  await expect.poll(() => topScreen(page).getAttribute('data-title')).toContain('登录')
  expect(await phone.requestsTo('/icpq/')).toEqual([])
})

test('the price chart follows the chosen brand and period, and shows the values under the finger', async () => {
  const page = await phone.open('buyer', `${CHART}?code=%20STM32F103C8T6`)
  const prices = topScreen(page).locator('.chart', { hasText: '价格指数' })
  await prices.getByText(/均价\d+%|持平/).waitFor()
  const price = (await figure(page, '参考价格：').innerText()).replace('¥', '')
  await prices.locator('b', { hasText: price }).waitFor()

  const week = Number(await figure(page, '搜索次数：').innerText())
  await topScreen(page)
    .getByRole('button', { name: /^最近7天/ })
    .click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /^最近28天/ })
    .click()
  await expect.poll(async () => Number(await figure(page, '搜索次数：').innerText())).toBeGreaterThan(week * 3)

  await topScreen(page).getByRole('button', { name: 'ST 3' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '意法半导体' }).click()
  await expect.poll(() => figure(page, '参考价格：').innerText()).not.toContain(price)
  expect((await phone.requestsTo('/icpq/search/price/ic')).map(({ body }) => body.brand)).toEqual(['ST', '意法半导体'])

  await prices.locator('.reading').hover({ position: { x: 150, y: 60 } })
  await prices.locator('time', { hasText: /^202\d-\d\d-\d+$/ }).waitFor()
  await page.mouse.move(1, 1) // the mouse leaves the chart
  await prices.locator('time').waitFor({ state: 'detached' })

  // A hanging request for the signed-in user must not block the screen once the network is back.
  await page.route('**/get/user', () => {}, { times: 1 })
  const asked = page.waitForRequest('**/get/user')
  await page.evaluate((hash) => (location.hash = hash), `${CHART}?code=NE555DR`)
  await asked
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await waitForText(page, 'NE555DR')
})

test('after many price queries, the user must solve a captcha to see more prices', async () => {
  const page = await phone.open('buyer', `${CHART}?code=NE555DR`)
  await expect.poll(() => figure(page, '参考价格：').innerText()).toContain('¥')
  const mine = phone.world().data(searches).get('5101')!
  mine.count = 99
  await find(page, 'LM358DR')
  const captcha = page.getByRole('dialog', { name: '图形码验证' })
  await captcha.getByRole('button', { name: '关闭' }).click()
  await captcha.waitFor({ state: 'hidden' })
  const asked = (await phone.requestsTo('/icpq/search/price/ic')).length
  await topScreen(page).getByRole('button', { name: '加载失败，点击重试' }).first().click() // opens the captcha at once
  await captcha.getByRole('img').waitFor()
  expect(await phone.requestsTo('/icpq/search/price/ic')).toHaveLength(asked)
  await captcha.getByPlaceholder('请输入验证码').fill('0')
  await captcha.getByRole('button', { name: '提交验证' }).click()
  await topScreen(page).locator('.banner', { hasText: '验证码错误，请重试！' }).waitFor()
  await captcha.getByRole('img').waitFor()
  await captcha.getByPlaceholder('请输入验证码').fill(mine.captcha)
  await captcha.getByRole('button', { name: '提交验证' }).click()
  await expect.poll(() => figure(page, '参考价格：').innerText()).toContain('¥')
})

test("if the prices of a part number can't be loaded, the screen shows no values, not even those of the former part number", async () => {
  const page = await phone.open('buyer', `${CHART}?code=NE555DR`)
  await expect.poll(() => figure(page, '参考价格：').innerText()).toContain('¥')
  await phone.mockResponse('/icpq/brands', { drop: true })
  await phone.mockResponse('/icpq/amount/query/list', { drop: true })
  await find(page, 'LM358DR')
  await expect.poll(() => topScreen(page).getByText('加载失败，点击重试').count()).toBe(3)
  expect(await topScreen(page).locator('dd').allInnerTexts()).toEqual(['-', '-', '-', '-'])
  expect(await topScreen(page).getByText('该型号供应商').count()).toBe(0)
  await topScreen(page).getByText('加载失败，点击重试').last().click()
  await topScreen(page).getByRole('button', { name: '该型号供应商' }).waitFor()
  await find(page, 'XYZ')
  await expect.poll(() => topScreen(page).locator('dd').allInnerTexts()).toEqual(['N/A', 'N/A', 'N/A', 'N/A'])
  expect(await topScreen(page).getByText('暂未收录该型号').count()).toBe(3)
})
