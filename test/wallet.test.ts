import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { changeCoins } from '../sandbox/world/coins'
import { holderOf, purseOf } from '../sandbox/world/purses'
import { screens } from '../src/wallet/screens'
import { testEveryScreen } from './every_screen'
import { fillByPlaceholder, loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens), {
  '/moduleIC/pages/list/recharge_success': 'id=7',
  '/moduleIC/pages/bank/set_psd': 'id=7&type=1&phone=13800007704',
})

const BANK = '/moduleIC/pages/bank/'
const answer = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name }).click()
const lastCode = () => phone.world().codes[0]!.code
const TRADER = 2112
const topUp = async (page: Page) => {
  await topScreen(page).getByRole('radio').first().click()
  await topScreen(page).getByLabel('充值金额').fill('100')
  await press(page, '确定')
}

test('a top-up of the e-account can be paid by card, and arrives once the bank has processed it', async () => {
  const account = () => purseOf(phone.world(), TRADER).account!
  const before = account().balance
  const page = await phone.open('trader', `${BANK}bank_account`)
  await topScreen(page).getByText('12680.00').waitFor()
  await press(page, '余额充值')
  await press(page, '确定')
  await waitForBanner(page, '请选择银行卡')
  await topScreen(page).getByRole('radio').first().click()
  await topScreen(page).getByLabel('充值金额').fill('123.45')
  await press(page, '确定')
  await page.getByText('本次充值支付¥123.82,需扣除手续费¥0.37,实际到账金额¥123.45').waitFor()
  // The bank's status "waiting for a code" arrives after the user has entered the code. It must not unlock the form.
  const waits = { res: 's', data: { code: '2000', status: '21', paymentWay: '10' } }
  await phone.mockResponse('/zjpay/query/dw/*', { delay: 2_500, body: waits })
  const late = page.waitForResponse(async (response) => (await response.text()).includes('"21","paymentWay"'))
  await answer(page, '确定')
  await page.getByLabel('6位数字').waitFor() // appears once the bank has sent the code
  await page.getByLabel('6位数字').fill(lastCode())
  const processing = topScreen(page).getByRole('button', { name: '银行处理中' })
  await processing.waitFor()
  await late
  await page.waitForTimeout(100)
  expect(await processing.count()).toBe(1)
  expect(account().balance).toBe(before)
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  await waitForBanner(page, '充值成功！')
  await waitForScreen(page, '电子账户')
  await topScreen(page).getByText('12803.45').waitFor()
  const [sent] = await phone.requestsTo('/zjpay/deposit')
  expect(sent!.body).toMatchObject({ type: 0, amount: 12_345, servFee: 37, paymentWay: '10', bindingTxSN: 'BD88046' })

  // If the bank takes the money without a code, the form must close. Otherwise the user could top up twice.
  await phone.mockResponse('/zjpay/deposit', { body: { res: 's', data: { code: '2000', status: '30' } } })
  await press(page, '保证金充值')
  await topUp(page)
  await answer(page, '确定')
  await waitForScreen(page, '电子账户')

  await press(page, '保证金充值')
  await topUp(page)
  await answer(page, '确定')
  await page.getByLabel('6位数字').waitFor()
  expect((await phone.requestsTo('/zjpay/deposit')).at(-1)!.body).toMatchObject({ type: 1, amount: 10_000 })
  await page.keyboard.press('Escape') // closes the sheet, although its field has the focus
  await page.getByLabel('6位数字').waitFor({ state: 'detached' })
})

test('after the user has entered the code for a top-up, the form stays locked even if he reopens it, but not before that', async () => {
  const page = await phone.open('trader', `${BANK}bank_account`)
  const begin = async () => {
    await topUp(page)
    await answer(page, '确定')
    await page.getByLabel('6位数字').waitFor()
  }
  const openAnew = async () => {
    await waitForScreen(page, '电子账户')
    await press(page, '余额充值')
    await waitForScreen(page, '充值')
  }
  await openAnew()
  await page.route('**/zjpay/deposit', loseResponse, { times: 1 }) // the app finds the top-up and asks for its code
  await begin()
  await page.goBack() // closes the sheet for the code
  await page.goBack()
  await openAnew()
  await begin()

  // While the code is on its way to the bank, the status is still "waiting for a code". The form must stay locked.
  const pass = await phone.holdResponse('/zjpay/deposit/sms')
  const arrived = page.waitForResponse('**/zjpay/deposit/sms')
  const asked = page.waitForResponse('**/zjpay/query/dw/**')
  await page.getByLabel('6位数字').fill(lastCode())
  await page.goBack()
  await openAnew()
  const processing = topScreen(page).getByRole('button', { name: '银行处理中' })
  await processing.waitFor()
  await asked
  await pass()
  await arrived
  expect(await processing.count()).toBe(1)
  await phone.ask('/sandbox/clock', { advance: 10_000 })
  await waitForBanner(page, '充值成功！')
  await topScreen(page).getByRole('button', { name: '确定', exact: true }).waitFor()
})

test.each([
  ["the user must confirm the next top-up if the bank doesn't respond", false],
  ['the next top-up needs no confirmation if the bank is still waiting for the code', true],
])('a day after a top-up with an unknown result, %s', async (_, bankResponds) => {
  const page = await phone.open('trader', `${BANK}bank_chongzhi`)
  const nextStatus = () => page.waitForResponse('**/zjpay/query/dw/**')
  await phone.mockResponse('/zjpay/deposit/sms', { drop: true })
  await topUp(page)
  const first = nextStatus()
  await answer(page, '确定')
  await first
  // The status "waiting for a code" must not unlock the form, because the code may still be on its way to the bank.
  const second = nextStatus()
  await page.getByLabel('6位数字').fill(lastCode())
  await second
  await waitForBanner(page, '网络出错，正在查询充值结果')
  await topScreen(page).getByRole('button', { name: '银行处理中' }).waitFor()
  await page.route('**/zjpay/query/dw/**', (route) => route.abort())
  await page.clock.setSystemTime(Date.now() + 90_000_000)
  if (bankResponds) {
    await page.unrouteAll()
    await phone.holdResponse('/zjpay/query/dw/*') // the user taps before the first status arrives
  }
  await page.reload()
  await topUp(page)
  if (!bankResponds) {
    await page.getByText('上次充值的结果未知，请核对余额。是否继续充值？').waitFor()
    await answer(page, '确定')
  }
  await page.getByText('本次充值支付').waitFor()
  await answer(page, '确定')
  await page.getByLabel('6位数字').waitFor()
})

test('a withdrawal with an unknown result refers the user to his records, and the receipt of a successful one closes by itself', async () => {
  const page = await phone.open('seller', `${BANK}bank_account`)
  await page.clock.setSystemTime(Date.now() - 200_000_000) // the phone's clock is days behind
  await page.reload() // otherwise the page's time would jump back, and the app would ignore taps for a while
  await topScreen(page).getByText('85274.30').waitFor()
  await press(page, '余额提现')
  await topScreen(page).getByRole('radio').first().click()
  await topScreen(page).getByLabel('提现金额').fill('2')
  await press(page, '确定')
  await waitForBanner(page, '提现金额需要大于手续费额度：¥2/笔')
  await topScreen(page).getByLabel('提现金额').fill('100')
  await phone.mockResponse('/zjpay/withdraw', { drop: true })
  await press(page, '确定')
  await page.getByText('本次提现将实际到账¥98(扣除手续费：¥2)').waitFor()
  await answer(page, '确定')
  await page.getByRole('dialog').getByText('提现记录').waitFor()
  await answer(page, '确定')

  await page.route('**/zjpay/withdraw', loseResponse)
  await press(page, '确定')
  await answer(page, '确定')
  await page.getByRole('dialog').getByText('是否仍要提现？').waitFor()
  await answer(page, '确定')
  await waitForScreen(page, '提现')
  await topScreen(page).getByText('提现成功！').waitFor()
  expect(await topScreen(page).getByText('实收').locator('..').innerText()).toContain('98.00')
  await waitForScreen(page, '电子账户')
  await topScreen(page).getByText('85174.30').waitFor()

  // The next withdrawal of the same sum never reaches the server. The earlier withdrawal must not count as its success.
  await page.unroute('**/zjpay/withdraw')
  await phone.mockResponse('/zjpay/withdraw', { drop: true })
  await press(page, '余额提现')
  await topScreen(page).getByRole('radio').first().click()
  await topScreen(page).getByLabel('提现金额').fill('100')
  await press(page, '确定')
  await answer(page, '确定')
  await page.getByRole('dialog').getByText('提现记录').waitFor()

  // If the page reloads while the user reads the receipt, the form must not open again.
  await answer(page, '确定')
  await press(page, '确定')
  await answer(page, '确定')
  await page.getByRole('dialog').getByText('是否仍要提现？').waitFor()
  await answer(page, '确定')
  await topScreen(page).getByText('提现成功！').waitFor()
  await page.reload()
  await waitForScreen(page, '电子账户')
})

test('no second withdrawal can start before the response to the first one, even if the user has left the form', async () => {
  const page = await phone.open('seller', `${BANK}bank_account`)
  const fill = async () => {
    await press(page, '余额提现')
    await topScreen(page).getByRole('radio').first().click()
    await topScreen(page).getByLabel('提现金额').fill('100')
  }
  await fill()
  const pass = await phone.holdResponse('/zjpay/withdraw', { body: { res: 's' } }) // accepted, but without a bank status
  await press(page, '确定')
  await answer(page, '确定')
  await topScreen(page).getByRole('button', { name: '银行处理中' }).waitFor()
  await page.goBack()
  await waitForScreen(page, '电子账户')
  await fill()
  expect(await topScreen(page).getByRole('button', { name: '银行处理中' }).isDisabled()).toBe(true)
  await pass()
  await page.getByRole('dialog').getByText('提现记录').waitFor()
  await answer(page, '确定')
  expect(await topScreen(page).getByRole('button', { name: '确定' }).isEnabled()).toBe(true)
})

test('releasing a deposit and removing a bank card succeed visibly, even if the responses were lost', async () => {
  const page = await phone.open('trader', `${BANK}bank_account`)
  await topScreen(page).getByText('8000.00').waitFor()
  await page.route('**/zjpay/unfreeze/deposit', loseResponse)
  await press(page, '保证金解冻')
  await answer(page, '确定')
  await topScreen(page).getByText('20680.00').waitFor()

  await page.evaluate((hash) => (location.hash = hash), `${BANK}bank_list`)
  await page.route('**/zj/bind/bank', loseResponse)
  await topScreen(page).getByRole('button', { name: '解绑' }).first().click()
  await answer(page, '确定')
  await waitForBanner(page, '解绑银行卡成功')
  await expect.poll(() => topScreen(page).getByRole('button', { name: '解绑' }).count()).toBe(2)
})

test('a bank card is added with an SMS code, and further cards must have the same owner', async () => {
  const page = await phone.open('newcomer', `${BANK}bank_list`)
  const enter = async (entries: Record<string, string>) => {
    for (const [label, text] of Object.entries(entries)) await topScreen(page).getByLabel(label).fill(text)
  }
  await press(page, '添加银行卡')
  await enter({ 账户名称: '许知远', 银行卡号: '6217003320019930001', 预留手机号: '13700001111' })
  await enter({ 支行名称: '深圳福田支行', 身份证号: '44030119900101123X' })
  await press(page, '下一步')
  await page.getByText('您当前绑定的为私账卡，绑定成功后将无法更换为公账卡').waitFor()
  await answer(page, '确定')
  await waitForBanner(page, '请选择开户行')
  await topScreen(page)
    .getByRole('button', { name: /^开户行/ })
    .click()
  await topScreen(page).getByRole('radio', { name: '建设银行' }).click()
  await press(page, '确定选择')
  await press(page, '下一步')
  await answer(page, '确定')
  await press(page, '确认提交')
  await waitForBanner(page, '请输入验证码')
  await fillByPlaceholder(page, { 请输入验证码: '000000' })
  await press(page, '确认提交')
  await waitForBanner(page, '验证码不正确，还可尝试2次')
  // Closes the error message. Otherwise it would delay the next message, which is visible only for a second.
  await press(page, '关闭提示')
  await topScreen(page).locator('.banner').waitFor({ state: 'detached' })
  await fillByPlaceholder(page, { 请输入验证码: lastCode() })
  await press(page, '确认提交')
  await waitForBanner(page, '绑定银行卡成功')
  await waitForScreen(page, '绑定银行卡')
  await topScreen(page).getByText('建设银行(0001)').waitFor()
  expect(await phone.requestsTo('/zj/bind/bank/confir')).toHaveLength(2)

  await press(page, '解绑')
  await waitForBanner(page, '请至少保留一张银行卡')
  await press(page, '添加银行卡')
  await topScreen(page).getByText('许知远').waitFor()
  expect(await topScreen(page).getByRole('radio', { name: '公账卡' }).isDisabled()).toBe(true)
})

test("if the company's data can't be loaded, the app doesn't claim that the company has no e-account", async () => {
  await phone.mockResponse('/get/company', { drop: true, times: 0 })
  const page = await phone.open('trader', `${BANK}bank_account`)
  await topScreen(page).getByRole('button', { name: '加载失败，点击重试' }).click()
  await press(page, '余额提现')
  await waitForBanner(page, '请检查网络后重试')
  expect(await topScreen(page).getByText('尚未开通电子账户').count()).toBe(0)
})

test('the bank statement can be filtered, and each entry leads to its transaction and then to the order', async () => {
  const page = await phone.open('seller', `${BANK}bank_statement`)
  await press(page, '消费记录')
  await press(page, '收款记录')
  const row = topScreen(page).locator('.moves li', { hasText: '支付成功' }).first()
  const amount = (await row.locator('.sum').innerText()).replace('￥', '')
  await row.getByRole('button', { name: '详情' }).click()
  await waitForScreen(page, '流水明细')
  await topScreen(page).getByText(`+¥${amount}`).waitFor()
  await topScreen(page).getByText('深圳市海图智能设备有限公司').waitFor()
  await press(page, '点击前往')
  await expect.poll(() => topScreen(page).getAttribute('data-title')).not.toBe('流水明细')
  expect(await phone.requestsTo('/icorder/saler/')).not.toHaveLength(0)
})

test('no entry of the coin log appears twice, even if coins are spent while the user reads the log', async () => {
  const page = await phone.open('admin', '/moduleIC/pages/list/account_balance')
  const numbers = topScreen(page).getByText('交易编号：')
  await expect.poll(() => numbers.count()).toBe(15)
  const { coins } = purseOf(phone.world(), holderOf(phone.world().person('admin')))
  changeCoins(phone.world(), coins, -1_000, { desc: '刷新', val_desc: 5 })
  await numbers.last().scrollIntoViewIfNeeded()
  await page.mouse.wheel(0, 5_000)
  await expect.poll(() => numbers.count()).toBeGreaterThan(15)
  const all = await numbers.allTextContents()
  expect(new Set(all).size).toBe(all.length)
})

test('coins are paid for only once, and a member can transfer his own coins to the company', async () => {
  const page = await phone.open('buyer', '/moduleIC/pages/list/account_balance')
  await topScreen(page).getByText('320', { exact: true }).waitFor()
  await press(page, '充值')
  await topScreen(page).getByRole('button', { name: '立即充值' }).first().click()
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  await phone.mockResponse('/wechat/pay/query/user/recharge', { body: { res: 's' }, times: 2 })
  await phone.mockResponse('/payment/get/*', { drop: true })
  await page.route('**/sandbox/paid/*', (route) => route.abort(), { times: 1 }) // WeChat reports the payment again
  await press(page, '微信支付')
  await waitForScreen(page, '充值成功')
  await topScreen(page).getByText('￥50').waitFor()
  expect(await phone.requestsTo('/payment/create/')).toHaveLength(1)
  await waitForScreen(page, '账户余额')
  await topScreen(page).getByRole('button', { name: '您个人Kalvo币余额待处理' }).click()
  await topScreen(page).getByText('118.50').waitFor() // 118.505 is rounded down
  await page.route('**/user/balance/combine', loseResponse)
  await press(page, '合并为公司Kalvo币余额')
  await answer(page, '确定')
  await waitForBanner(page, '合并成功')
  await waitForScreen(page, '账户余额')
  await topScreen(page).getByText('438.505').waitFor()
  await topScreen(page).locator('.moves li', { hasText: '合' }).first().getByText('+118.505').waitFor()
  // The screen below must show the new balance too.
  const open = page.locator('.screen')
  const count = await open.count()
  await page.goBack()
  await expect.poll(() => open.count()).toBe(count - 1)
  await topScreen(page).getByText('438.505').waitFor()
})
