import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { lotOf } from '../sandbox/auction/lots'
import { services } from '../sandbox/auction/service_data'
import { screens } from '../src/auction/screens'
import { testEveryScreen } from './every_screen'
import {
  answerDialog,
  fillByPlaceholder,
  press,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
  waitForText,
  waitForToast,
} from './phone'

const phone = usePhone()
const LIST = '/moduleAuction/pages/list/my_service'
const BUY = '/moduleAuction/pages/order/service_buy'
const CHOICE = '/moduleAuction/pages/order/select_service'

const waitForDialog = (page: Page, text: string) => page.locator('.van-dialog', { hasText: text }).waitFor()
const go = (page: Page, address: string) => page.evaluate((hash) => (location.hash = hash), address)
const card = (page: Page, id: number) => topScreen(page).locator('article', { hasText: `服务编号：${id}` })
const sheet = (page: Page, name: string) => topScreen(page).getByRole('dialog', { name })

const wechat = (outcome: string) => phone.ask('/sandbox/wechat', { outcome })
const later = (seconds: number) => phone.ask('/sandbox/clock', { advance: seconds * 1_000 })
/** Returns the buyer's newest service for a lot. */
const serviceAt = (lot: number) =>
  phone
    .world()
    .data(services)
    .find((one) => one.order_ref === lot)!
const begun = () => phone.requestsTo('/payment/create/serv/payment')

test('a user can order a viewing on the screen of a lot, pay for it, and follow its progress until it is done', async () => {
  await wechat('ok')
  const page = await phone.open('buyer', '/moduleAuction/pages/goods/goods?id=70002')
  // The user cancels while the order is already being sent. He stays on the lot, and his next try finds this order.
  const pass = await phone.holdResponse('/serv/order/add')
  await press(page, '平台服务')
  await press(page, '代看货')
  await expect.poll(() => phone.requestsTo('/serv/order/add')).toHaveLength(1)
  await press(page, '取消')
  await pass()
  await expect.poll(() => serviceAt(70002)).toBeTruthy()
  await press(page, '平台服务')
  await press(page, '代看货')
  await waitForDialog(page, '您的代看货服务还未完成购买，是否前往查看详情？')
  await answerDialog(page, '确')
  await waitForScreen(page, '购买服务')
  await waitForText(page, '98.00')
  await waitForText(page, 'GD32F303 备料尾单，真空包装')

  await press(page, '微信支付')
  await waitForScreen(page, '服务详情')
  await waitForText(page, '已支付成功！')
  await page.goBack()
  await waitForText(page, '已支付成功！')
  expect(await topScreen(page).getByRole('button', { name: '微信支付' }).count()).toBe(0)

  const { id_serv_order } = serviceAt(70002)
  await go(page, LIST)
  await card(page, id_serv_order).getByText('待确认').waitFor()
  await later(20)
  await page.goBack()
  await go(page, LIST)
  await card(page, id_serv_order).getByText('服务中').waitFor()
  expect(await card(page, id_serv_order).getByRole('button', { name: '删除' }).count()).toBe(0)
  await later(30)
  await go(page, '/subPages/views/personal/my_mes')
  await waitForText(page, `您购买的编号为：${id_serv_order}`)
  await page.goBack()
  await card(page, id_serv_order).getByText('完结').waitFor()
})

test('a user never pays twice for an auction service, nor another price than he has seen', async () => {
  const service = serviceAt(70016)
  const { id_serv_order } = service
  const page = await phone.open('buyer', `${BUY}?serv_id=${id_serv_order}`)
  await waitForText(page, '68.00')
  service.amount = 98_000
  await press(page, '微信支付')
  await waitForBanner(page, '服务已更新，请确认')
  await waitForText(page, '98.00')
  await wechat('fail')
  await press(page, '微信支付')
  await waitForDialog(page, '支付失败')
  await answerDialog(page, '确')

  // WeChat has the money, but the servers don't know of it for a while.
  await wechat('ok')
  const unpaid = { id_serv_order, id_serv: 2, order_ref: 70016, pay_flag: 1, state_order: 1, amount: 98_000 }
  await phone.mockResponse(`/serv/${id_serv_order}/order`, { body: { res: 's', data: unpaid }, times: 0 })
  await phone.mockResponse('/wechat/pay/query/serv', { body: { res: 's' } }) // the failed payment is still unpaid
  await phone.mockResponse('/wechat/pay/query/serv', { drop: true })
  await phone.mockResponse('/wechat/pay/query/serv', { body: { res: 's' }, times: 0 }) // the new payment isn't known yet
  await topScreen(page).getByRole('button', { name: '微信支付' }).dblclick()
  await waitForDialog(page, '刷新数据失败')
  await answerDialog(page, '确')
  await press(page, '微信支付')
  await waitForBanner(page, '您已付款，正在等待支付结果，请勿重复支付')
  await page.goBack()
  await go(page, `${BUY}?serv_id=${id_serv_order}`)
  await press(page, '微信支付')
  await waitForBanner(page, '您已付款，正在等待支付结果，请勿重复支付')
  // Until the servers know of the payment, the service can't be changed to another kind.
  await phone.mockResponse('/serv/order/70016', { body: { res: 's', data: [unpaid] } })
  await go(page, '/moduleAuction/pages/goods/goods?id=70016')
  await press(page, '平台服务')
  await press(page, '代看货')
  await waitForToast(page, '您已付款，正在等待支付结果，请勿重复支付')
  await page.goBack()
  await waitForScreen(page, '购买服务')
  await phone.mockResponse('/wechat/pay/query/serv', { body: { res: 's', data: { pay_flag: 2 } }, times: 0 })
  await press(page, '微信支付')
  await waitForScreen(page, '服务详情')
  expect(await begun()).toHaveLength(1)
})

test('an ordered auction service can be changed to another kind, both before and after its payment', async () => {
  await wechat('ok')
  const pass = await phone.holdResponse('/anon/goods/getgoods/70016')
  const page = await phone.open('buyer', `${CHOICE}?id=70016`)
  // The user taps before the lot has loaded. The app must wait for the lot before it offers or refuses the service.
  void page.waitForTimeout(1_500).then(pass)
  const choose = async (kind: string, question: string) => {
    await press(page, kind)
    await waitForDialog(page, question)
    await answerDialog(page, '确')
  }
  await choose('代看货', '您已经购买陪看货服务，是否修改为代看货服务？')
  await waitForBanner(page, '服务类型已修改')
  expect(serviceAt(70016)).toMatchObject({ id_serv: 3, amount: 98_000 })
  await choose('陪看货', '您已经购买代看货，是否修改为陪看货？')
  await expect.poll(() => serviceAt(70016).id_serv).toBe(2)

  const first = serviceAt(70016)
  await go(page, `${BUY}?serv_id=${first.id_serv_order}`)
  await press(page, '微信支付')
  await waitForScreen(page, '服务详情')
  await page.goBack()
  await page.goBack()
  await waitForScreen(page, '选择服务')
  await choose('代看货', '您已经购买并支付陪看货服务，是否转为代看货？')
  await expect.poll(() => first.state_order).toBe(4)

  // The user pays only the difference between the prices of the two services.
  await go(page, LIST)
  await card(page, first.id_serv_order).getByText('已转代看货').waitFor()
  const second = card(page, serviceAt(70016).id_serv_order)
  await second.getByText('陪转代').waitFor()
  await second.getByText('30.00').waitFor()

  // The deadline for ordering a service depends on the servers' clock, not on the phone's.
  await phone.ask('/sandbox/clock', { now: lotOf(phone.world(), 70016)!.ltm_auction_start })
  await go(page, `${CHOICE}?id=70016`)
  await press(page, '代看货')
  await waitForBanner(page, '不能购买该服务')
})

test('the contacts for auction services can be added, changed, made the default and deleted', async () => {
  const { id_serv_order } = serviceAt(70016)
  const page = await phone.open('buyer', `${BUY}?serv_id=${id_serv_order}`)
  const box = topScreen(page).locator('main')
  await box.getByText('林晓航').waitFor()

  await press(page, '修改联系人')
  await press(page, '添加联系人')
  const adding = sheet(page, '添加联系人')
  await fillByPlaceholder(page, { 请输入联系人邮箱: 'a..b@kalvo.cn' })
  await adding.getByRole('button', { name: '确定' }).click()
  await adding.getByPlaceholder('联系人不能为空').fill('许诺')
  expect(await adding.getByText('邮箱格式有误，请重新填写').count()).toBe(0)
  await fillByPlaceholder(page, { 请输入联系方式: '13600004412' })
  await adding.getByRole('button', { name: '确定' }).click()
  await adding.getByText('邮箱格式有误，请重新填写').waitFor()
  await adding.getByRole('textbox').last().fill('xu.nuo@kalvo.cn')
  await adding.getByRole('button', { name: '确定' }).click()
  await adding.waitFor({ state: 'hidden' })

  // The icon beside a contact only opens him for changes, and doesn't select him. Closing the sheet saves nothing.
  await press(page, '修改联系人')
  await press(page, '修改 许诺')
  const changing = sheet(page, '修改联系人')
  await changing.getByRole('textbox').first().fill('别人')
  await changing.getByRole('button', { name: '关闭' }).click()
  await press(page, '修改联系人')

  // The user can't pay before the app knows whether the server has accepted the chosen contact.
  const pass = await phone.holdResponse('/serv/order/update', { drop: true })
  await press(page, '选择 许诺')
  await press(page, '确定')
  await press(page, '微信支付')
  await pass()
  await waitForToast(page, '网络出错，请重试')
  expect(await begun()).toEqual([])
  await press(page, '修改联系人')
  await press(page, '选择 许诺')
  await box.getByText('13600004412').waitFor()
  await press(page, '确定')

  // If the default contact is deleted, the other one becomes the default.
  await press(page, '修改联系人')
  await press(page, '修改 林晓航')
  await press(page, '删除联系人')
  await answerDialog(page, '确')
  await changing.waitFor({ state: 'hidden' })
  await box.getByText('默认').waitFor()
  const written = (await phone.requestsTo('/contact/')).filter(({ method }) => method === 'POST')
  expect(written.map(({ path, body }) => [path.split('/')[2], body?.name, body?.is_default])).toEqual([
    ['add', '许诺', ''],
    ['update', '许诺', 1],
    ['del', undefined, undefined],
  ])
})

test("a company's last contact for auction services can't be deleted", async () => {
  const page = await phone.open('trader', '/moduleAuction/pages/goods/goods?id=70002')
  await press(page, '平台服务')
  await press(page, '代看货')
  await press(page, '修改联系人')
  await press(page, '修改 吴桐')
  await press(page, '删除联系人')
  await waitForToast(page, '至少保留一位联系人！')
})

test('the list of auction services shows which have expired, and keeps a service if the server refuses to delete it', async () => {
  const page = await phone.open('buyer', LIST)
  const { id_serv_order } = serviceAt(70007)
  const over = card(page, id_serv_order)
  await over.getByText('已失效').waitFor()
  await over.locator('.lot').click()
  await waitForBanner(page, '该卖单已结束，服务已失效！')

  const remove = async () => {
    await over.getByRole('button', { name: '删除' }).click()
    await answerDialog(page, '确')
  }
  await phone.mockResponse(`/serv/order/${id_serv_order}/delete`, { body: { res: 'f', msg: '暂时不能删除' } })
  await remove()
  await waitForToast(page, '暂时不能删除')
  await remove()
  await over.waitFor({ state: 'detached' })

  const all = phone.world().data(services).length - 1
  await page.mouse.move(180, 500)
  await expect
    .poll(() => page.mouse.wheel(0, 5_000).then(() => topScreen(page).locator('article').count()), { timeout: 15_000 })
    .toBe(all)
})

testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => path.includes('serv')),
  () => {
    const serv_id = `serv_id=${serviceAt(70016).id_serv_order}`
    return { [CHOICE]: 'id=70016', [BUY]: serv_id, '/moduleAuction/pages/order/service_success': serv_id }
  },
)
