import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { trades } from '../sandbox/world/orders'
import { accountOf } from '../sandbox/world/purses'
import { bindCard, fillCertificationForm, PICTURE } from './certification_form'
import {
  answerDialog,
  fillByPlaceholder,
  press,
  topScreen,
  usePhone,
  waitForBanner,
  waitForScreen,
  waitForText,
} from './phone'

const phone = usePhone()
const PHONE = '16600004321'
const COMPANY = '深圳市晴野电子有限公司'

/** Taps the first button whose name matches. */
const tap = (page: Page, name: RegExp) => topScreen(page).getByRole('button', { name }).first().click()
const back = (page: Page) => press(page, '返回')
const lastCode = () => phone.world().codes[0]!.code
/** Moves the sandbox's clock forward, in several steps if one event only schedules the next. */
async function pass(...seconds: number[]): Promise<void> {
  for (const advance of seconds) await phone.ask('/sandbox/clock', { advance: advance * 1_000 })
}
async function pick(page: Page, row: RegExp, name: string): Promise<void> {
  await tap(page, row)
  await page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}
async function photograph(page: Page, ...places: string[]): Promise<void> {
  for (const [n, name] of places.entries()) {
    const place = topScreen(page).getByRole('button', { name, exact: true })
    const [chooser] = await Promise.all([
      page.waitForEvent('filechooser'),
      place.nth(name === places[0] ? n : 0).click(),
    ])
    await chooser.setFiles(PICTURE)
    await topScreen(page).locator('.slot:disabled').waitFor({ state: 'detached' })
  }
}

async function register(page: Page): Promise<void> {
  await page.getByRole('button', { name: '立即登录' }).click()
  await press(page, '免费注册')
  await waitForScreen(page, '注册')
  await fillByPlaceholder(page, { 请输入您的手机号码: PHONE })
  await press(page, '获取验证码')
  await waitForText(page, /^再次/)
  await fillByPlaceholder(page, {
    请输入验证码: lastCode(),
    请输入您的密码: 'Fresh2026',
    再次输入您的密码: 'Fresh2026',
  })
  await topScreen(page).getByText('请先阅读并同意').click()
  await press(page, '免费注册')
  await page.getByRole('button', { name: '关闭' }).last().click() // closes the offer of three free questions
}

async function certify(page: Page): Promise<void> {
  await press(page, '实名认证')
  await tap(page, /^实名认证/)
  await bindCard(page, COMPANY, '755900018210899')
  await answerDialog(page, '确定')
  await waitForText(page, '收款主体') // the bank has sent the test transfer
  await fillByPlaceholder(page, { '请输入账户收到的验证金金额, 例如:0.04': lastCode() })
  await press(page, '确认提交')

  await fillCertificationForm(page, { 请输入与营业执照一致的公司全称: COMPANY })
  await press(page, '下一步')
  await press(page, '提交审核')
  await waitForText(page, '(预计一个工作日完成审核)')
  await pass(9, 16)
  await back(page)
}

/** Opens a store and publishes an offer in it. Starts on the tab "我的", in the seller's view. */
async function openStore(page: Page): Promise<void> {
  await press(page, '店铺详情')
  await answerDialog(page, '确定')
  await press(page, '开通店铺功能')
  await topScreen(page)
    .getByRole('radio', { name: /^旗舰店铺会员/ })
    .click()
  await topScreen(page).getByRole('checkbox').click()
  await press(page, '下一步')
  await press(page, '微信支付')
  await waitForText(page, '交易成功！')
  await press(page, '上传IC元器件')
  await tap(page, /IC元器件供应发布/)

  await topScreen(page).getByLabel('型号').first().fill('TPS5430DDAR')
  await topScreen(page).getByLabel('品牌').first().fill('TI')
  await press(page, '确定')
  await topScreen(page).getByLabel('封装方式').fill('HSOP-8')
  await pick(page, /^批号/, '不限年份')
  await topScreen(page).getByLabel('数量').first().fill('5000')
  await topScreen(page).getByLabel('最小订单量').fill('100')
  await fillByPlaceholder(page, { 输入购买量: '100', 输入大陆价格: '4.2' })
  await press(page, '提交审核')
  await waitForBanner(page, '提交审核成功')
  await pass(7)
  await back(page)
  await press(page, '上架')
  await answerDialog(page, '确定')
  await waitForBanner(page, '上架成功！')
  await back(page)
}

async function sell(page: Page): Promise<void> {
  await pass(21) // a buyer finds the offer and sends an enquiry
  await tap(page, /^收到询价/)
  await topScreen(page).getByText('去报价', { exact: true }).first().click()
  await tap(page, /^库存数量/)
  await topScreen(page).getByRole('radio').first().click()
  await press(page, '确认绑定')
  await pick(page, /^交期/, '7天')
  await topScreen(page).getByRole('textbox', { name: '订单量', exact: true }).last().fill('5000')
  await topScreen(page).getByRole('textbox', { name: '单价' }).last().fill('4.2')
  await press(page, '下一步')
  await answerDialog(page, '确定')
  await waitForBanner(page, '报价成功')
  await waitForScreen(page, '收到询价')
  await back(page)

  await pass(11, 7, 4, 3) // the buyer orders and pays
  await tap(page, /^已售管理/)
  await topScreen(page).locator('article').click()
  await press(page, '下一步')
  await photograph(page, '添加图片', '添加图片', '添加图片')
  await press(page, '确认发货')
  await waitForScreen(page, '等待收货')
  await pass(9, 5)
  await back(page)
  await back(page)
}

async function buy(page: Page): Promise<void> {
  await press(page, '元器件商城')
  const offer = topScreen(page).locator('article', { hasText: 'ESP32-WROOM-32E' }).first()
  await offer.getByRole('button', { name: /询价/ }).click()
  await fillByPlaceholder(page, { 请输入品牌名称: '乐鑫', 请输入封装方式: 'SMD-38', 请输入采购数量: '100' })
  await topScreen(page).getByRole('textbox', { name: '产品描述' }).fill('全新原装')
  await pick(page, /^批号/, '2024+')
  await pick(page, /^到货日期/, '确定')
  await pick(page, /^询价有效期/, '7天')
  await pick(page, /^收货地址/, '确定')
  await press(page, '下一步')
  await waitForScreen(page, '我的询价')
  await pass(5)
  await topScreen(page).getByText('个已报价').click()
  await press(page, '加入购物车')
  await page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await press(page, '购物车')
  await press(page, '下单')

  await press(page, '选择或新增收货地址')
  await press(page, '新增')
  await topScreen(page).getByLabel('收件人姓名').fill('陈立群')
  await fillByPlaceholder(page, { 请输入收货人电话: PHONE, 请输入详细地址: '科苑路 15 号' })
  await tap(page, /选择收货地址/)
  await page.getByRole('button', { name: '北京市' }).first().click()
  await page.getByRole('button', { name: '完成' }).click()
  await press(page, '确认添加')
  await tap(page, /^陈立群/)
  await press(page, '确认选择')
  await press(page, '下一步')

  await press(page, '重置密码') // the user has no payment password yet
  await press(page, '获取验证码')
  await waitForText(page, /^再次/)
  await fillByPlaceholder(page, { 请输入验证码: lastCode(), 请输入支付密码: '135790', 请输入确认支付密码: '135790' })
  await press(page, '确认')
  await waitForScreen(page, '确认下单')
  await press(page, '下一步')
  await page.getByRole('textbox', { name: '6位数字' }).fill('135790')
  await page.getByRole('checkbox', { name: '我已阅读并同意' }).click()
  await press(page, '确定')
  await waitForScreen(page, '等待发货')
  await pass(4, 3, 9)
  await back(page)
  await waitForScreen(page, '我的订单')
}

async function sendBack(page: Page): Promise<void> {
  await topScreen(page).locator('article').first().click()
  await press(page, '发起退货退款')
  await topScreen(page).getByRole('textbox').fill('部分批号不符')
  await photograph(page, '添加图片')
  await press(page, '确认申请')
  await answerDialog(page, '确认发起')
  await waitForText(page, '等待卖家同意退货，')
  await pass(9)
  await back(page)
  await topScreen(page).locator('article').first().getByText('卖家同意退货').click()
  await photograph(page, '添加图片', '添加图片', '添加图片')
  await press(page, '下一步')
  await waitForText(page, '等待卖家收货')
  await pass(9, 6)
  await back(page)
  await topScreen(page).locator('article').first().getByText('退货结束').click()
  await waitForText(page, '订单货款已退还买家')
}

test(
  'a new user can register, get certified, open a store, sell, buy and return goods, and reach each screen by a button',
  { timeout: 240_000 },
  async () => {
    await phone.ask('/sandbox/wechat', { outcome: 'ok' })
    const page = await phone.open()
    await register(page)
    await press(page, '我的')
    await certify(page)
    await waitForText(page, '已实名')
    const { company } = phone.world().people.at(-1)!
    const account = accountOf(phone.world(), company!.company_id)
    await tap(page, /查看电子银行账户/)
    // Releases the deposit, which quoting needs later. The app can't pay it, so the sandbox must then pay it again.
    await press(page, '保证金解冻')
    await answerDialog(page, '确定')
    await waitForBanner(page, '解冻成功')
    await back(page)
    const begun = account.balance

    await press(page, '切换卖家')
    await openStore(page)
    await sell(page)
    const [sold] = phone.world().data(trades)
    expect(sold!.order).toMatchObject({ id_saler: company!.company_id, state_order: 6 })
    const earned = sold!.order.money_order - sold!.order.serv_fee
    expect(account.balance - begun).toBe(earned)

    await buy(page)
    const [bought] = phone.world().data(trades)
    expect(account.balance - begun).toBe(earned - bought!.order.money_order)
    await sendBack(page)
    expect(account.balance - begun).toBe(earned)
  },
)
