import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { screens } from '../src/common/screens'
import { testEveryScreen } from './every_screen'
import { usePhone } from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens))

/** Returns the values that the widgets in the gallery have emitted, one per line. */
const got = (page: Page) => page.locator('output p').allInnerTexts()
const wordsOf = async (box: Locator) => (await box.innerText()).replace(/\s/g, '')
const tap = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('the sheet for a verification code closes and returns the code as soon as six characters are entered', async () => {
  const page = await phone.open('buyer', '/gallery')
  await tap(page, '支付订单')
  const box = page.getByRole('dialog', { name: '请输入短信验证码' })
  expect(await wordsOf(box)).toBe(
    '请输入短信验证码支付订单￥1290.26订单金额￥1286.40手续费：￥3.86费率：0.3%(最低￥0.05)',
  )

  await page.keyboard.type('12345')
  await page.keyboard.press('Backspace')
  expect(await wordsOf(box.locator('.cells'))).toBe('****')
  await box.locator('.cells').click({ position: { x: 2, y: 20 } }) // the cursor stays at the end
  await page.keyboard.insertText(' 67')
  await box.waitFor({ state: 'hidden' })
  expect(await got(page)).toEqual(['"123467"'])

  // The sheet is empty when it opens again. Closing it emits no value.
  await tap(page, '充值')
  expect(await wordsOf(box)).toMatch('请输入短信验证码充值￥1290.26实际到账：￥1286.40')
  expect(await wordsOf(box.locator('.cells'))).toBe('')
  await tap(page, '关闭')
  await box.waitFor({ state: 'hidden' })

  await tap(page, '提现')
  const password = page.getByRole('dialog', { name: '请输入支付密码' })
  expect(await wordsOf(password)).toBe('请输入支付密码提现￥50.00手续费：￥6.00')
  await page.goBack()
  await password.waitFor({ state: 'hidden' })
  expect((await got(page)).length).toBe(1)
})

/** Turns a wheel of the open picker to this row. */
async function turn(page: Page, wheel: number, row: string): Promise<void> {
  const column = page.getByRole('dialog').locator('.van-picker-column').nth(wheel)
  await column.getByText(row, { exact: true }).dispatchEvent('click')
  await column.locator('.van-picker-column__item--selected', { hasText: row }).waitFor()
}

test('the region picker returns the region that was chosen on its wheels', async () => {
  const page = await phone.open('buyer', '/gallery')
  const choose = async (picker: string, ...rows: string[]) => {
    await tap(page, picker)
    for (const [wheel, row] of rows.entries()) await turn(page, wheel, row)
    await tap(page, '确定')
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
    return JSON.parse((await got(page)).at(-1)!)
  }
  expect(await choose('地区')).toMatchObject({ id_division: '110101', addr_t: '北京市 北京市 东城区' })
  expect(await choose('地区', '广东省', '深圳市', '南山区')).toMatchObject({ id_division: '440305' })
  expect(await choose('地区', '湖南省')).toMatchObject({ addr_t: '湖南省 长沙市 芙蓉区' })
  expect(await choose('地区', '香港特别行政区')).toMatchObject({ id_division: '810000' })
  expect(await choose('地区，可不限')).toEqual({ id_division: '110000', addr_t: '北京市', addr_level: 1 })
  expect(await choose('地区，可不限', '广东省', '深圳市')).toMatchObject({ id_division: '440300', addr_level: 2 })

  await tap(page, '大陆地区')
  const provinces = page.getByRole('dialog').locator('.van-picker-column').first()
  expect(await provinces.locator('li').last().innerText()).toBe('新疆维吾尔自治区')
})

test('in a desktop window, the mouse can turn the wheels of a picker', async () => {
  const page = await phone.open('buyer', '/gallery', { isMobile: false, hasTouch: false })
  await expect.poll(() => phone.requestsTo('/wandoujia')).toHaveLength(1) // the app has started, so the mouse can drag
  await tap(page, '地区')
  const sheet = page.getByRole('dialog')
  await sheet.getByText('天津市').waitFor()
  await page.waitForTimeout(600) // until the sheet has slid in
  await sheet.getByText('天津市').hover()
  await page.mouse.down()
  await sheet.getByText('北京市').first().hover()
  await page.waitForTimeout(350) // a faster drag would count as a flick, and the wheel would go on turning
  await page.mouse.up()
  await sheet.locator('.van-picker-column__item--selected', { hasText: '和平区' }).waitFor()
})

test('the picker for a period refuses an end before the start', async () => {
  const page = await phone.open('buyer', '/gallery')
  const [start_time, end_time] = await page.evaluate(() => [
    new Date().setHours(0, 0, 0, 0),
    new Date().setHours(23, 59, 59, 0),
  ])
  await tap(page, '时间段')
  await turn(page, 0, '24年')
  await turn(page, 2, '31日')
  await turn(page, 1, '2月')
  await page.getByRole('button', { name: '完成' }).dblclick()
  const leapDay = Date.parse('2024-02-29T00:00+08:00')
  await expect.poll(() => got(page)).toEqual([JSON.stringify({ start_time: leapDay, end_time })])

  // The picker starts with today each time it opens, whatever was chosen before.
  await tap(page, '时间段')
  await page.getByRole('tab', { name: '结束时间' }).click()
  await turn(page, 0, '24年')
  for (const cause of ['the wheel', '完成']) {
    if (cause === '完成') await tap(page, cause)
    await page.getByText('结束时间不能小于起始时间！').waitFor()
    await tap(page, '确定')
  }
  await tap(page, '取消')
  await tap(page, '时间段')
  await tap(page, '完成')
  await expect.poll(async () => (await got(page)).slice(1)).toEqual([JSON.stringify({ start_time, end_time })])
})

test('a bank can be chosen from a fixed list, and a branch of a bank from the results of a search', async () => {
  const page = await phone.open('buyer', '/gallery')
  const sheet = page.getByRole('dialog', { name: '选择开户行' })
  const text = sheet.getByPlaceholder('请输入开户行关键字,便于帮您匹配开户行')
  const rows = () => sheet.getByRole('listitem').allInnerTexts()
  const defaults = ['邮储银行', '建设银行', '农业银行', '招商银行', '工商银行']

  await tap(page, '银行')
  await tap(page, '确定选择')
  await page.getByText('请选择银行').waitFor()
  await text.fill('湘')
  expect(await rows()).toEqual(defaults)
  await text.fill('昆仑')
  expect(await rows()).toEqual(['昆仑银行'])
  await text.fill('')
  expect(await rows()).toEqual(defaults)
  await sheet.getByRole('radio', { name: '工商银行' }).click()
  await tap(page, '确定选择')
  await sheet.waitFor({ state: 'hidden' })

  // The response for the first text arrives last, and must be ignored.
  await tap(page, '支行')
  await phone.mockResponse('/identify/query/bankCode', { delay: 600 })
  await text.fill('苏州&')
  await text.fill('中国银行深圳分行')
  await sheet.getByRole('radio', { name: '中国银行股份有限公司深圳分行' }).click()
  await page.waitForTimeout(800)
  await tap(page, '确定选择')
  await sheet.waitFor({ state: 'hidden' })

  const asked = (await phone.requestsTo('/identify/query/bankCode')).map(({ path }) => path.split('?')[1])
  const name = (name: string) => String(new URLSearchParams({ name }))
  expect(asked).toEqual([name('苏州&'), name('中国银行深圳分行'), name('中国银行股份有限公司深圳分行')])
  expect(await got(page)).toEqual([
    '{"bankID":"102","bank_name":"工商银行"}',
    '{"name":"中国银行股份有限公司深圳分行","bank_code":"104","bank_branch_code":"104440300001"}',
  ])

  // If the search fails, the old rows stay. If there are none, a button repeats the search.
  await tap(page, '支行')
  await phone.mockResponse('/identify/query/bankCode', { status: 500 })
  await text.fill('深圳')
  await page.waitForTimeout(300)
  expect(await rows()).toEqual(['中国银行股份有限公司深圳分行'])
  await text.fill('')
  await phone.mockResponse('/identify/query/bankCode', { status: 500 })
  await text.fill('中信银行股份有限公司深圳')
  await tap(page, '重新加载')
  await expect.poll(rows).toEqual(['中信银行股份有限公司深圳分行'])
})
