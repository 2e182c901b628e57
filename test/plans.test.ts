import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { screens } from '../src/prospecting/screens'
import { testEveryScreen } from './every_screen'
import { press, type ReceivedRequest, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const PLANS = '/subPages/views/ai_personal/'
testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => /buy_|took_/.test(path)),
  { [`${PLANS}buy_set_meal`]: 'id=901', [`${PLANS}took_set_meal`]: 'id=911', [`${PLANS}buy_success`]: 'id=7' },
)

const CHART = '/subPages/views/modelChart/modelChart'
const go = (page: Page, address: string) => page.evaluate((hash) => (location.hash = hash), address)
const wechat = (outcome: string) => phone.ask('/sandbox/wechat', { outcome })
const orders = async () => (await phone.requestsTo('/icpq/order/create')).length
const payments = async () => (await phone.requestsTo('/payment/create/')).length

test('a user who has no free price queries left can buy a plan, pays only once, and then sees the price', async () => {
  const page = await phone.open('admin', '/moduleIC/pages/expand/code_search')
  await topScreen(page).getByRole('searchbox').fill('STM32F103C8T6')
  await page.keyboard.press('Enter')
  await expect.poll(() => topScreen(page).locator('.asked-for').count()).toBe(2)
  await go(page, `${CHART}?code=STM32F103C8T6`)
  await waitForBanner(page, '今日免费查价次数已用完')

  await go(page, `${PLANS}buy_set_meal?id=901`)
  await topScreen(page).getByText('￥198/年/人').waitFor()
  await press(page, '确定购买')
  await phone.mockResponse('/icpq/order/create', { drop: true })
  await press(page, '微信支付')
  await waitForBanner(page, '网络出错，请重试')
  await wechat('cancel')
  await press(page, '微信支付')
  await page.getByText('支付失败').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()

  await wechat('ok')
  // The server doesn't know of the payment yet. The app must wait for it, not pay again.
  await phone.mockResponse('/wechat/pay/query/icquery', { body: { res: 's' }, times: 2 })
  await topScreen(page).getByRole('button', { name: '微信支付' }).dblclick()
  await waitForScreen(page, '支付成功')
  expect(await payments()).toBe(1)
  await topScreen(page).getByText('购买查价套餐').waitFor()
  await waitForScreen(page, '价格指数详情')
  await topScreen(page).locator('dd', { hasText: '¥' }).waitFor()
})

test("a user who leaves before his payment for a plan is confirmed, and then comes back, doesn't pay again", async () => {
  const page = await phone.open('admin', `${PLANS}buy_set_meal?id=901`)
  await wechat('ok')
  await phone.mockResponse('/wechat/pay/query/icquery', { body: { res: 's' }, times: 1 })
  await press(page, '确定购买')
  await press(page, '微信支付')
  await expect.poll(async () => (await phone.requestsTo('/wechat/pay/query/icquery')).length).toBe(1)
  await page.goBack() // closes the sheet
  await page.goBack()
  await go(page, `${PLANS}buy_set_meal?id=901`)
  await press(page, '确定购买')
  await press(page, '微信支付')
  await waitForScreen(page, '支付成功')
  expect([await orders(), await payments()]).toEqual([1, 1])
})

test("a plan isn't paid for again if the payment was successful although WeChat had reported a failure", async () => {
  const page = await phone.open('admin', `${PLANS}buy_set_meal?id=901`)
  await wechat('ok')
  const pass = await phone.holdResponse('/wechat/pay/getapp')
  await press(page, '确定购买')
  await press(page, '微信支付')
  await expect.poll(async () => (await phone.requestsTo('/wechat/pay/getapp')).length).toBe(1)
  await wechat('fail')
  await pass()
  const [{ body }] = (await phone.requestsTo('/wechat/pay/getapp')) as [ReceivedRequest]
  await page.getByText('支付失败').waitFor()
  await phone.ask(`/sandbox/paid/${body.out_trade_no}`, {})
  await phone.mockResponse('/wechat/pay/query/icquery', { drop: true })
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await wechat('ok')
  await press(page, '微信支付')
  await waitForBanner(page, '网络出错，请重试')
  await press(page, '微信支付')
  await waitForScreen(page, '支付成功')
  expect([await orders(), await payments()]).toEqual([1, 1])
})

test('buying the plan for prospecting (the search for customers) unlocks it, even if a response after the payment is lost', async () => {
  const page = await phone.open('buyer', `${PLANS}took_set_meal?id=911`)
  await topScreen(page).getByText('￥3980/年').waitFor()
  await topScreen(page).getByText('现价RMB0.05/封').waitFor()
  await wechat('ok')
  await phone.mockResponse('/epcorder/identity', { drop: true })
  await press(page, '确定购买')
  await press(page, '微信支付')
  await waitForBanner(page, '支付成功')
  expect(phone.world().person('buyer').roles).toContain(10)
  expect((await phone.requestsTo('/wechat/pay/getapp'))[0]!.body).toMatchObject({ total_fee: 3_980_000 })
  await page.reload()
  await topScreen(page).getByText('￥3980/年').waitFor()
  expect(await topScreen(page).getByRole('button', { name: '确定购买' }).isDisabled()).toBe(true) // sold only once
})

test("a plan that doesn't exist can't be bought", async () => {
  const page = await phone.open('buyer', `${PLANS}buy_set_meal?id=1`)
  await topScreen(page).getByText('该套餐已下架').waitFor()
  expect(await topScreen(page).getByRole('button', { name: '确定购买' }).isDisabled()).toBe(true)
})

test('a user can request a custom plan only once, and then sees that his request is being processed', async () => {
  const page = await phone.open('buyer', `${PLANS}buy_took`)
  await press(page, '提交定制')
  await waitForBanner(page, '使用人数不能为空')
  for (const [name, text] of Object.entries({ 使用人数: '12', 公司名: '海图智能', 联系人: '林晓航' })) {
    await topScreen(page).getByRole('textbox', { name }).fill(text)
  }
  await press(page, '提交定制')
  await waitForBanner(page, '请选择使用年限')
  await topScreen(page).getByRole('button', { name: '使用年限' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '三年' }).click()
  await topScreen(page).getByRole('textbox', { name: '手机号' }).fill('0755-1')
  await topScreen(page).getByRole('button', { name: '提交定制' }).dblclick()
  await waitForBanner(page, '提交成功')
  const sent = await phone.requestsTo('/epcorder/add/customize')
  expect(sent.map(({ body }) => body)).toEqual([
    { members: '12', years: 3, name_company: '海图智能', name: '林晓航', phone: '0755-1' },
  ])
  await go(page, '/gallery')
  await go(page, `${PLANS}buy_took`)
  await topScreen(page).getByText('您的定制正在处理中').waitFor()
})
