import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { screens } from '../src/prospecting/screens'
import { on, press, type Received, told, top, usePhone } from './phone'
import { sweep } from './sweep'

const phone = usePhone()
const PLANS = '/subPages/views/ai_personal/'
sweep(
  phone,
  Object.keys(screens).filter((path) => /buy_|took_/.test(path)),
  { [`${PLANS}buy_set_meal`]: 'id=901', [`${PLANS}took_set_meal`]: 'id=911', [`${PLANS}buy_success`]: 'id=7' },
)

const CHART = '/subPages/views/modelChart/modelChart'
const go = (page: Page, address: string) => page.evaluate((hash) => (location.hash = hash), address)
const wechat = (outcome: string) => phone.ask('/sandbox/wechat', { outcome })
const orders = async () => (await phone.received('/icpq/order/create')).length
const payments = async () => (await phone.received('/payment/create/')).length

test('who has used up his free prices buys the plan once, and is let in', async () => {
  const page = await phone.open('admin', '/moduleIC/pages/expand/code_search')
  await top(page).getByRole('searchbox').fill('STM32F103C8T6')
  await page.keyboard.press('Enter')
  await expect.poll(() => top(page).locator('.asked-for').count()).toBe(2)
  await go(page, `${CHART}?code=STM32F103C8T6`)
  await told(page, '今日免费查价次数已用完')

  await go(page, `${PLANS}buy_set_meal?id=901`)
  await top(page).getByText('￥198/年/人').waitFor()
  await press(page, '确定购买')
  await phone.next('/icpq/order/create', { drop: true })
  await press(page, '微信支付')
  await told(page, '网络出错，请重试')
  await wechat('cancel')
  await press(page, '微信支付')
  await page.getByText('支付失败').waitFor()
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()

  await wechat('ok')
  await phone.next('/wechat/pay/query/icquery', { body: { res: 's' }, times: 2 }) // not known yet: nothing is paid anew
  await top(page).getByRole('button', { name: '微信支付' }).dblclick()
  await on(page, '支付成功')
  expect(await payments()).toBe(1)
  await top(page).getByText('购买查价套餐').waitFor()
  await on(page, '价格指数详情')
  await top(page).locator('dd', { hasText: '¥' }).waitFor()
})

test('who leaves while his payment is not known yet, and comes back, does not pay again', async () => {
  const page = await phone.open('admin', `${PLANS}buy_set_meal?id=901`)
  await wechat('ok')
  await phone.next('/wechat/pay/query/icquery', { body: { res: 's' }, times: 1 })
  await press(page, '确定购买')
  await press(page, '微信支付')
  await expect.poll(async () => (await phone.received('/wechat/pay/query/icquery')).length).toBe(1)
  await page.goBack() // the sheet
  await page.goBack()
  await go(page, `${PLANS}buy_set_meal?id=901`)
  await press(page, '确定购买')
  await press(page, '微信支付')
  await on(page, '支付成功')
  expect([await orders(), await payments()]).toEqual([1, 1])
})

test('money that has gone out is not asked for again, although WeChat spoke of a failure', async () => {
  const page = await phone.open('admin', `${PLANS}buy_set_meal?id=901`)
  await wechat('ok')
  const pass = await phone.hold('/wechat/pay/getapp')
  await press(page, '确定购买')
  await press(page, '微信支付')
  await expect.poll(async () => (await phone.received('/wechat/pay/getapp')).length).toBe(1)
  await wechat('fail')
  await pass()
  const [{ body }] = (await phone.received('/wechat/pay/getapp')) as [Received]
  await page.getByText('支付失败').waitFor()
  await phone.ask(`/sandbox/paid/${body.out_trade_no}`, {})
  await phone.next('/wechat/pay/query/icquery', { drop: true })
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await wechat('ok')
  await press(page, '微信支付')
  await told(page, '网络出错，请重试')
  await press(page, '微信支付')
  await on(page, '支付成功')
  expect([await orders(), await payments()]).toEqual([1, 1])
})

test('the prospecting plan opens prospecting, also when the servers are silent after the payment', async () => {
  const page = await phone.open('buyer', `${PLANS}took_set_meal?id=911`)
  await top(page).getByText('￥3980/年').waitFor()
  await top(page).getByText('现价RMB0.05/封').waitFor()
  await wechat('ok')
  await phone.next('/epcorder/identity', { drop: true })
  await press(page, '确定购买')
  await press(page, '微信支付')
  await told(page, '支付成功')
  expect(phone.world().person('buyer').roles).toContain(10)
  expect((await phone.received('/wechat/pay/getapp'))[0]!.body).toMatchObject({ total_fee: 3_980_000 })
  await page.reload()
  await top(page).getByText('￥3980/年').waitFor()
  expect(await top(page).getByRole('button', { name: '确定购买' }).isDisabled()).toBe(true) // it is paid once
})

test('a plan that is not there cannot be paid', async () => {
  const page = await phone.open('buyer', `${PLANS}buy_set_meal?id=1`)
  await top(page).getByText('该套餐已下架').waitFor()
  expect(await top(page).getByRole('button', { name: '确定购买' }).isDisabled()).toBe(true)
})

test('a plan made to measure is asked for once, and is waited for', async () => {
  const page = await phone.open('buyer', `${PLANS}buy_took`)
  await press(page, '提交定制')
  await told(page, '使用人数不能为空')
  for (const [name, text] of Object.entries({ 使用人数: '12', 公司名: '海图智能', 联系人: '林晓航' })) {
    await top(page).getByRole('textbox', { name }).fill(text)
  }
  await press(page, '提交定制')
  await told(page, '请选择使用年限')
  await top(page).getByRole('button', { name: '使用年限' }).click()
  await page.getByRole('dialog').getByRole('button', { name: '三年' }).click()
  await top(page).getByRole('textbox', { name: '手机号' }).fill('0755-1')
  await top(page).getByRole('button', { name: '提交定制' }).dblclick()
  await told(page, '提交成功')
  const sent = await phone.received('/epcorder/add/customize')
  expect(sent.map(({ body }) => body)).toEqual([
    { members: '12', years: 3, name_company: '海图智能', name: '林晓航', phone: '0755-1' },
  ])
  await go(page, '/gallery')
  await go(page, `${PLANS}buy_took`)
  await top(page).getByText('您的定制正在处理中').waitFor()
})
