import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { enquiries } from '../sandbox/world/enquiries'
import { trades } from '../sandbox/world/orders'
import {
  fillByPlaceholder,
  loseResponse,
  press,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
  waitForText,
  waitForToast,
} from './phone'

const phone = usePhone()
const BARGAIN = '/moduleIC/pages/goods/bargaining'
const RETURN = '/moduleIC/pages/goods/wait_agree_seller'

const dialog = (page: Page, name: string) =>
  page.getByRole('dialog').getByRole('button', { name, exact: true }).last().click()
const choose = async (page: Page, row: RegExp, name: string) => {
  await topScreen(page).getByRole('button', { name: row }).first().click()
  await dialog(page, name)
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

/** A change that a user makes, and whose request must be sent only once. */
interface Change {
  as: string
  route: string
  path: string
  /** Fills in what the change needs, once the screen is open. */
  write: (page: Page) => Promise<unknown>
  tap: (page: Page) => Promise<unknown>
  /** `lost` and `found` check what the user sees after the lost response, and after the next tap. */
  lost: (page: Page) => Promise<unknown>
  found: (page: Page) => Promise<unknown>
}

const waitForNetworkError = (page: Page) => waitForBanner(page, '网络出错，请重试')
const goOffline = (page: Page) =>
  page.route('**/*', (more) => (more.request().resourceType() === 'fetch' ? more.abort() : more.fallback()))

const CHANGES: Record<string, Change> = {
  question: {
    as: 'buyer',
    route: '',
    path: '/api/agent/app/ask',
    write: (page) => page.getByPlaceholder('给KalvoAI发送消息').fill('LM358 有什么替代料？'),
    tap: (page) => page.getByRole('button', { name: '发送' }).click(),
    lost: (page) => waitForText(page, '网络出错，请重试'),
    found: (page) => waitForToast(page, '上次的提问已收到，本次没有重复提问'),
  },
  enquiry: {
    as: 'buyer',
    route: '/moduleIC/pages/list/ic_search?code=STM32F103C8T6',
    path: '/enquiry/do',
    async write(page) {
      await topScreen(page).locator('main > section article').nth(1).getByRole('checkbox').click()
      await press(page, '一键询价 下单')
      await waitForScreen(page, '发起询价')
      await fillByPlaceholder(page, { 请输入品牌名称: 'ST', 请输入封装方式: 'LQFP-48', 请输入采购数量: '3000' })
      await topScreen(page).getByRole('textbox', { name: '产品描述' }).fill('全新原装')
      await choose(page, /^批号/, '2025+')
      await choose(page, /^到货日期/, '确定')
      await choose(page, /^询价有效期/, '7天')
      await choose(page, /^收货地址/, '确定')
    },
    tap: (page) => press(page, '下一步'),
    lost: waitForNetworkError,
    found: (page) => waitForBanner(page, '上次询价已成功，本次没有重复发送'),
  },
  address: {
    as: 'buyer',
    route: '/subPages/views/personal/shipping_address',
    path: '/company/address/create',
    async write(page) {
      await press(page, '新增')
      await topScreen(page).getByLabel('收件人姓名').fill('周启明')
      await fillByPlaceholder(page, { 请输入收货人电话: '13800001234', 请输入详细地址: '科苑路 15 号' })
      await topScreen(page)
        .getByRole('button', { name: /选择收货地址/ })
        .click()
      await page.getByRole('button', { name: '北京市' }).first().click()
      await page.getByRole('button', { name: '完成' }).click()
    },
    tap: (page) => press(page, '确认添加'),
    lost: waitForNetworkError,
    found: (page) => waitForScreen(page, '收货地址'),
  },
  bargain: {
    as: 'buyer',
    route: BARGAIN,
    path: '/icorder/create',
    async write(page) {
      await fillByPlaceholder(page, { 采购数量: '11000', '例如:0.01': '0.25' })
      await press(page, '下一步')
    },
    tap: (page) => page.getByRole('button', { name: '确认创建议价单' }).click(),
    lost: waitForNetworkError,
    found: (page) => waitForScreen(page, '我的订单'),
  },
  'agreement to a return': {
    as: 'seller',
    route: RETURN,
    path: '/icorder/agree/return/',
    write: async () => {},
    tap: (page) => press(page, '同意退货'),
    async lost(page) {
      await waitForNetworkError(page)
      await phone.ask('/sandbox/clock', { advance: 10_000 }) // meanwhile the buyer has sent the goods back
    },
    found: (page) => waitForScreen(page, '待收货'),
  },
  withdrawal: {
    as: 'seller',
    route: '/moduleIC/pages/bank/bank_account',
    path: '/zjpay/withdraw',
    async write(page) {
      await press(page, '余额提现')
      await topScreen(page).getByRole('radio').first().click()
      await topScreen(page).getByLabel('提现金额').fill('100')
    },
    async tap(page) {
      await press(page, '确定')
      await dialog(page, '确定')
    },
    async lost(page) {
      await page.getByRole('dialog').getByText('提现记录').waitFor()
      await dialog(page, '确定')
    },
    found: (page) => page.getByText('上次提现已经发起，本次没有重复提现').waitFor(),
  },
}

test.each(Object.entries(CHANGES))(
  "if the response to a change is lost and the network then fails, the next tap doesn't send the change again: %s",
  async (_, { as, route, path, write, tap, lost, found }) => {
    const id = phone
      .world()
      .data(enquiries)
      .enquiries.find(({ uid, details }) => uid === 5101 && details[0]!.code === 'AMS1117-3.3')!.id
    const returned = phone
      .world()
      .data(trades)
      .find(({ order }) => order.state_order === 32 && order.id_saler === 2102)!
    const about = { [BARGAIN]: id, [RETURN]: returned.order.id_order }[route]
    const address = path.endsWith('/') ? path + about : path
    const page = await phone.open(as, about ? `${route}?id=${about}` : route)
    await write(page)
    await page.route(`**${address}`, async (asked) => {
      await goOffline(page)
      await loseResponse(asked)
    })
    await tap(page)
    await lost(page)
    await page.unrouteAll()
    await tap(page)
    await found(page)
    expect((await phone.requestsTo(address)).filter((one) => one.path === address)).toHaveLength(1)
  },
)

test('a payment with coins that failed because the network was down works with the next tap', async () => {
  const page = await phone.open('seller', '/moduleIC/pages/list/refresh_list')
  await topScreen(page).getByRole('checkbox', { name: 'STM32F407VGT6' }).click()
  await press(page, '刷新（已选1）')
  await waitForScreen(page, '刷新确认')
  await goOffline(page)
  await press(page, '确认刷新')
  await waitForBanner(page, '请检查网络后重试')
  await page.unrouteAll()
  await press(page, '确认刷新')
  await waitForBanner(page, '刷新商品成功')
})

test.each(['after a page reload', 'in another window'])(
  "a payment with coins that is still running isn't sent a second time %s",
  async (where) => {
    const path = '/ic/refresh/pay/fresh'
    const page = await phone.open('seller', '/moduleIC/pages/list/refresh_list')
    const other = where === 'in another window' ? await page.context().newPage() : page
    if (other !== page) await other.goto(`${page.url()}#/moduleIC/pages/list/refresh_list`)
    for (const one of new Set([page, other])) {
      await topScreen(one).getByRole('checkbox', { name: 'STM32F407VGT6' }).click()
      await press(one, '刷新（已选1）')
      await waitForScreen(one, '刷新确认')
    }
    await phone.mockResponse(path, { delay: 5_000 })
    const sent = page.waitForRequest(`**${path}*`)
    await press(page, '确认刷新')
    await sent
    if (other === page) await page.reload()
    await press(other, '确认刷新')
    await other.getByText('上次支付已成功，Kalvo币已扣除，本次没有重复支付').waitFor()
    expect(await phone.requestsTo(path)).toHaveLength(1)
  },
)

test('a user who leaves before his payment with coins is sent pays nothing', async () => {
  const page = await phone.open('seller', '/moduleIC/pages/list/refresh_list')
  await topScreen(page).getByRole('checkbox', { name: 'STM32F407VGT6' }).click()
  await press(page, '刷新（已选1）')
  await waitForScreen(page, '刷新确认')
  await phone.mockResponse('/company/balance/logs', { delay: 1_000 })
  const answered = page.waitForResponse('**/company/balance/logs')
  await press(page, '确认刷新')
  await page.goBack()
  await answered
  await page.waitForTimeout(500)
  expect(await phone.requestsTo('/ic/refresh/pay/fresh')).toEqual([])
})
