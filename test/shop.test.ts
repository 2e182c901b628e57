import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { market } from '../sandbox/world/market'
import { purseOf } from '../sandbox/world/purses'
import { screens } from '../src/shop/screens'
import { testEveryScreen } from './every_screen'
import { fillByPlaceholder, loseResponse, press, topScreen, usePhone, waitForBanner } from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens), {
  '/moduleIC/pages/list/store_pay': 'id=502',
  '/moduleIC/pages/list/store_pay_success': 'id=7&id_use=9',
  '/moduleIC/pages/list/margin_pay_success': 'id=7&id_use=9',
})

const LIST = '/moduleIC/pages/list/'
const OPENER = 2150
/** Waits for a screen by the heading in its title bar. Several screens of this feature have the same `data-title`. */
const on = (page: Page, title: string) => topScreen(page).getByRole('heading', { name: title, level: 1 }).waitFor()
const answer = (page: Page, name: string) => page.getByRole('dialog').getByRole('button', { name }).click()
const storeOf = (id_company: number) => phone.world().data(market).stores.get(id_company)
const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

/** Chooses pictures in the file dialog that `tap` opens. */
async function choose(page: Page, tap: () => Promise<unknown>, count = 1): Promise<void> {
  const chooser = page.waitForEvent('filechooser')
  await tap()
  const files = Array.from({ length: count }, (_, n) => ({ name: `${n}.png`, mimeType: 'image/png', buffer: PIXEL }))
  await (await chooser).setFiles(files)
}

test('a certified company can choose a store package, pays only once, and then its store is open', async () => {
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  const page = await phone.open('opener', `${LIST}store_index`)
  await press(page, '开通店铺功能')
  await on(page, '选择开通套餐')
  await topScreen(page).getByRole('radio', { name: '金牌旗舰店会员' }).click()
  await press(page, '下一步')
  await waitForBanner(page, '请阅读并确认同意协议内容')
  await topScreen(page).getByRole('button', { name: '《商家入驻协议》' }).click()
  await press(page, '返回')
  await topScreen(page).getByRole('radio', { name: '金牌旗舰店会员', checked: true }).waitFor()
  await topScreen(page).getByRole('checkbox').click()
  await press(page, '下一步')

  await on(page, '支付')
  await topScreen(page).getByText('￥9800').waitFor()
  await phone.mockResponse('/wechat/pay/query/icshop', { body: { res: 's' }, times: 2 })
  await phone.mockResponse('/icshop/flushrole', { body: { res: 'f', msg: '权限更新失败' } })
  const pay = topScreen(page).getByRole('button', { name: '微信支付' })
  await pay.click()
  await pay.click({ force: true }) // a second tap while the app checks the payment
  await waitForBanner(page, '权限更新失败')
  await on(page, '支付成功')
  await topScreen(page).getByText('金牌旗舰店会员费').waitFor()
  await topScreen(page).getByText('￥9800').waitFor()
  expect(await phone.requestsTo('/payment/create/')).toHaveLength(1)
  expect((await phone.requestsTo('/wechat/pay/getapp'))[0]!.body).toMatchObject({
    body: '金牌旗舰店会员费',
    total_fee: 9_800_000,
  })
  expect(storeOf(OPENER)).toMatchObject({ state: 2, level: 40 })
  expect(phone.world().person('opener').roles).toContain(9)

  await on(page, '开通店铺')
  await press(page, '完善店铺资料')
  await on(page, '完善店铺资料')
})

test('a store profile is saved once its texts are valid and its pictures are uploaded', async () => {
  const page = await phone.open('fresh', `${LIST}store_modify`)
  await fillByPlaceholder(page, { 请输入店铺名称: '栗芽高仿', 请输入客服电话: '0755-26000327' })
  await press(page, '保存')
  await waitForBanner(page, '店铺名称包含违禁词')
  await fillByPlaceholder(page, { 请输入店铺名称: '栗芽电子' })
  await press(page, '添加客服电话')
  await topScreen(page).getByPlaceholder('请输入客服电话').nth(1).fill('13800007704')
  await press(page, '购买新标签')
  await on(page, '购买店铺标签')
  await press(page, '返回') // the texts must still be there
  await press(page, '保存')
  await waitForBanner(page, '请上传营业执照')
  await choose(page, () => press(page, '添加店铺LOGO'))
  const add = topScreen(page).getByRole('button', { name: '添加图片' })
  await choose(page, () => add.last().click())
  await choose(page, () => add.first().click(), 2)
  await phone.mockResponse('/icshop/pic/3', { drop: true })
  await press(page, '保存')
  await waitForBanner(page, '公司图片上传失败')
  await press(page, '保存')
  await on(page, '店铺详情')
  await topScreen(page).getByText('13800007704').waitFor()
  // The pictures that were uploaded before the failure aren't sent again.
  const sent = (await phone.requestsTo('/icshop/pic/')).map(({ path }) => path.slice(-2).replace('/', ''))
  expect(sent.sort()).toEqual(['1', '10', '2', '3', '3'])

  // If a picture can't be deleted, the app doesn't report a success. After a lost deletion, it doesn't upload a new logo
  // either: the old one would look like a successful upload.
  await page.goBack()
  await press(page, '删除店铺LOGO')
  await answer(page, '确定')
  await choose(page, () => press(page, '添加店铺LOGO'))
  await phone.mockResponse('/icshop/delpic/1', { drop: true })
  await press(page, '保存')
  await waitForBanner(page, '网络出错，请重试')
  await topScreen(page).getByRole('button', { name: '删除', exact: true }).first().click()
  await answer(page, '确定')
  await phone.mockResponse('/icshop/delpic/2', { body: { res: 'f', msg: '图片审核中，暂时不能删除' } })
  await press(page, '保存')
  await waitForBanner(page, '图片审核中，暂时不能删除')
  await expect.poll(async () => (await phone.requestsTo('/icshop/update')).length).toBe(2)
  await press(page, '保存')
  await on(page, '店铺详情')
  expect(await phone.requestsTo('/icshop/pic/1')).toHaveLength(3) // includes the first upload to number 10
})

test("if the user left before he saw that his store was paid for, the app finds the payment and doesn't charge him again", async () => {
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  const page = await phone.open('starter', `${LIST}store_pay?id=502`)
  await press(page, '微信支付')
  await expect.poll(() => storeOf(2151)?.state).toBe(2)
  await press(page, '返回') // before the app knows of the payment
  await page.evaluate((route) => (location.hash = route), `${LIST}store_index`)
  await press(page, '开通店铺功能')
  await waitForBanner(page, '您的店铺已开通')
  expect(phone.world().person('starter').roles).toContain(9)
  await page.evaluate((route) => (location.hash = route), `${LIST}store_pay?id=502`)
  await press(page, '微信支付')
  await on(page, '支付成功')
  await topScreen(page).getByText('旗舰店铺会员费').waitFor()
  expect(await phone.requestsTo('/payment/create/')).toHaveLength(1)
})

test('a store whose paid year is over can be paid for again', async () => {
  const yesterday = Date.now() - 24 * 3_600_000
  const last = { id_payment: 7, id_use: 2, state_pay: 2, pay_no: '1', ltm_pay: 1, ltm_expire: yesterday }
  for (const path of ['/anon/icshop/last/panyment/*', '/wechat/pay/query/icshop'])
    await phone.mockResponse(path, { body: { res: 's', data: last } })
  const page = await phone.open('starter', `${LIST}store_pay?id=502`)
  await press(page, '微信支付')
  await expect.poll(async () => (await phone.requestsTo('/payment/create/')).length).toBe(1)
})

test("a user who leaves while the app looks up his last payment for a store doesn't start a new one", async () => {
  const page = await phone.open('starter', `${LIST}store_pay?id=502`)
  const pass = await phone.holdResponse('/anon/icshop/last/panyment/2151')
  await press(page, '微信支付')
  await expect.poll(() => phone.requestsTo('/anon/icshop/last/panyment/')).toHaveLength(1)
  await press(page, '返回')
  await pass()
  await page.waitForTimeout(500)
  expect(await phone.requestsTo('/icshop/create')).toHaveLength(0)
})

test('the form for a new store uploads each picture at once, but can be submitted only when it is complete', async () => {
  const page = await phone.open('starter', `${LIST}store_info`)
  await press(page, '下一步')
  await waitForBanner(page, '请上传店铺logo')
  await choose(page, () => press(page, '添加店铺LOGO'))
  await waitForBanner(page, '上传成功！')
  await phone.mockResponse('/icshop/pic/2', { body: { res: 'f', msg: '图片审核未通过' } })
  await choose(page, () => press(page, '添加图片'))
  await waitForBanner(page, '图片审核未通过')
  await choose(page, () => press(page, '添加图片'))
  await press(page, '删除')
  await answer(page, '删除')
  await page.getByText('您是否要删除店铺图片').waitFor()
  await answer(page, '确定')
  await waitForBanner(page, '删除成功！')
  expect(phone.world().data(market).pictures.get(2151)).toMatchObject([{ index_pic: 1 }])

  await fillByPlaceholder(page, {
    请输入客服电话: '0571-88000327',
    请输入您的微信号: 'mumian',
    请输入您的QQ: '28215100',
  })
  await fillByPlaceholder(page, { 请输入您的邮箱: 'sales@mumian' })
  await press(page, '下一步')
  await waitForBanner(page, '邮箱格式错误，请重新填写')
  await fillByPlaceholder(page, { 请输入您的邮箱: 'sales@mumian.test' })
  await press(page, '下一步')
  await topScreen(page).getByText('开通完成!').waitFor()
  expect(storeOf(2151)).toMatchObject({ tel: '0571-88000327', addr_shop: '芯桥路18号云栈大厦502室' })
})

test("a user's first store coupon opens a store, and the next one can be exchanged for coins", async () => {
  const page = await phone.open('opener', '/moduleIC/pages/little_group/my_coupon')
  await topScreen(page).getByText('普通店铺年度会员').click()
  await press(page, '下一步')
  await page.getByText('您尚未开通店铺，是否现在开通？').waitFor()
  await answer(page, '确定')
  await topScreen(page).getByRole('radio', { name: '普通店铺会员' }).click()
  await topScreen(page).getByRole('checkbox').click()
  await page.route('**/icshop/create/payment/*', loseResponse, { times: 1 })
  await press(page, '下一步')
  await on(page, '开通店铺')
  expect(storeOf(OPENER)).toMatchObject({ state: 2, level: 1 })
  expect(await phone.requestsTo('/payment/create/')).toHaveLength(0)

  const again = await phone.open('opener', '/moduleIC/pages/little_group/my_coupon')
  await topScreen(again).getByText('普通店铺季度会员').click()
  await press(again, '下一步')
  await again.getByText('您的店铺正在使用中，是否进行延期？').waitFor()
  await answer(again, '确定')
  await again.getByText('您的店铺正在开通状态，是否将票券转换为余额？').waitFor()
  await again.route('**/icticket/change/money/*', loseResponse, { times: 1 })
  await answer(again, '确定')
  await waitForBanner(again, '转换余额成功！')
  expect(purseOf(phone.world(), OPENER).coins.money).toBe(100_000)
  await topScreen(again).getByRole('tab', { name: '已使用' }).click()
  await topScreen(again).locator('.coupon', { hasText: '普通店铺季度会员' }).waitFor()
})

test('a store deposit can be paid, can be refunded only once, and leads to the order whose penalty has reduced it', async () => {
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  const page = await phone.open('seller', `${LIST}store_deposit_list`)
  await topScreen(page).getByText('有2笔可退保证金').waitFor()
  const balance = async () => Number(await topScreen(page).locator('.held .price').innerText())
  await expect.poll(balance).toBeGreaterThan(0) // the balance loads with a request of its own
  const before = await balance()
  // An order's state decides where "返回" on its screen leads. This order has ended, so "返回" leads back to the deposits.
  await topScreen(page).getByRole('button', { name: '商品详情' }).nth(1).click()
  await topScreen(page).getByText('已扣除违约金').waitFor()
  await press(page, '返回')

  await press(page, '充值')
  await topScreen(page).getByRole('button', { name: '立即充值' }).nth(1).click()
  await on(page, '支付成功')
  await topScreen(page).getByText('保证金充值费用').waitFor()
  expect((await phone.requestsTo('/wechat/pay/getapp'))[0]!.body).toMatchObject({ total_fee: 5_000 })
  await on(page, '店铺保证金')
  await expect.poll(balance).toBe(before + 5_000)

  await press(page, '退保证金')
  await press(page, '退回已选保证金')
  await waitForBanner(page, '请选择退款')
  await topScreen(page).getByRole('checkbox', { name: '5000.00' }).click()
  await topScreen(page).locator('.sum', { hasText: '5000.00' }).waitFor()
  // After a refusal, the refundable deposits are loaded again, and the selected ones stay selected.
  await phone.mockResponse('/icshop/apply/refund', { body: { res: 'f', msg: '请稍后再试' } })
  const read = page.waitForResponse('**/icshop/can/refund')
  await press(page, '退回已选保证金')
  await read
  await waitForBanner(page, '请稍后再试')
  await topScreen(page).locator('.sum', { hasText: '5000.00' }).waitFor()
  await page.route('**/icshop/apply/refund', loseResponse, { times: 1 })
  await press(page, '退回已选保证金')
  await answer(page, '关闭')
  await topScreen(page).getByText('保证金退还正在处理中').waitFor()
  expect(await topScreen(page).getByRole('button', { name: '退保证金' }).isDisabled()).toBe(true)
  // The screens below must show the refund too.
  await page.goBack()
  await topScreen(page).getByRole('button', { name: '退回已选保证金' }).waitFor()
  await page.goBack()
  await topScreen(page).getByText('保证金退还正在处理中').waitFor()
  await phone.ask('/sandbox/clock', { advance: 60_000 })
  await page.evaluate((route) => (location.hash = route), `${LIST}store_deposit_list?code=`)
  await expect.poll(balance).toBe(before)
})
