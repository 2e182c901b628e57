import { expect, test } from 'vitest'
import { screens } from '../src/legal/screens'
import { testEveryScreen } from './every_screen'
import { usePhone } from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens))

const PAPERS = [
  ['/subPages/views/personal/statement', '隐私声明', 'Kalvo隐私政策', 0],
  ['/subPages/views/personal/protocol', '服务协议', 'Kalvo平台服务协议', 1],
  ['/subPages/views/personal/gw_statement', '挂网声明', '挂网声明', 1],
  ['/moduleAuction/pages/ic_goods_jieyong/settled_statement', '商家入驻协议', '商家入驻协议', 1],
  ['/moduleAuction/pages/ic_goods_jieyong/ensure_statement', '消费者保障服务协议', '消费者保障服务协议', 1],
  ['/moduleAuction/pages/ic_goods_jieyong/order_xy', '用户交易须知', '用户交易须知', 0],
] as const

test('every agreement has the right title and fits on a phone', async () => {
  const page = await phone.open('')
  const screen = page.locator('.screen:not(.under)')
  for (const [route, title, heading, buttons] of PAPERS) {
    await page.evaluate((address) => (location.hash = address), route)
    await screen.locator('.paper h1', { hasText: heading }).waitFor()
    expect(await screen.locator('.frame h1').textContent()).toBe(title)
    await expect.poll(() => screen.getByRole('button', { name: '更多' }).count()).toBe(buttons)

    // A line break in the source would appear as a space within the Chinese text.
    const lines = await screen.locator('.paper :is(p, td)').allTextContents()
    expect(lines.filter((line) => /[\u4e00-\u9fff，。；：][ \n]+[\u4e00-\u9fff]/.test(line))).toEqual([])
    // Nothing may be wider than the phone, except tables, which scroll.
    expect(await screen.locator('.paper').evaluate((paper) => paper.scrollWidth - paper.clientWidth)).toBe(0)
  }
})

test('reading an agreement changes nothing in the sign-in form', async () => {
  const page = await phone.open('', '/pages/personal/login')
  await page.getByLabel('用户名').fill('13800007704')
  await page.getByText('《用户服务协议》').click()
  await page.locator('.paper h1').waitFor()
  await page.locator('.screen:not(.under) .back').click()
  expect(await page.getByLabel('用户名').inputValue()).toBe('13800007704')
  expect(await page.getByRole('checkbox', { name: '同意用户协议' }).getAttribute('aria-checked')).toBe('false')
})
