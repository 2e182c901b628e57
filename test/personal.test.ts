import { expect, test } from 'vitest'
import { market } from '../sandbox/world/market'
import { screens } from '../src/personal/screens'
import { testEveryScreen } from './every_screen'
import { fillByPlaceholder, press, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
testEveryScreen(phone, Object.keys(screens))

const MINE = '/pages/personal/personal'

test('the personal tab shows a seller his store, his money and what is new, and remembers the chosen view (buyer or seller)', async () => {
  const page = await phone.open('seller', MINE)
  const tab = page.locator('.screen:not(.under)')
  await tab.getByText('金牌旗舰店').waitFor()
  await tab.getByText('等于160次提问').waitFor()
  expect(await tab.locator('.me').innerText()).toMatch(/陈澜\s+已实名\s+金牌旗舰店\s+13900002218/)
  expect(await tab.getByText('账户余额').locator('..').innerText()).toContain('85274.30')
  await tab.getByRole('button', { name: '我的消息 new' }).waitFor()

  await press(page, '切换卖家')
  expect(await tab.getByText('店铺保证金').locator('..').innerText()).toContain('5000.00')
  await tab.getByRole('button', { name: '收到询价 new' }).waitFor()
  await press(page, '元器件商城')
  await press(page, '我的')
  await press(page, '切换买家')
  await press(page, '购物车')
  await waitForScreen(page, '购物车')
})

test.each([
  [
    'newcomer',
    [
      ['我的Kalvo币', '请先完成实名认证或实名认证升级', '实名认证'],
      ['添加成员', '请先完成企业实名认证或企业实名认证升级', '实名认证'],
    ],
  ],
  [
    'wechat',
    [
      ['我的优惠券', '请先在“个人资料”栏目中完善手机号信息', '个人资料'],
      ['实名认证', '发起企业认证前请先在“个人资料”栏目中完善手机号信息', '个人资料'],
    ],
  ],
  [
    'buyer',
    [
      ['切换卖家'],
      ['收到询价', '您还未开通店铺，不能执行此操作，是否前往开通？', '开通店铺'],
      ['商品管理', '您还未开通店铺，是否前往开通？', '开通店铺'],
    ],
  ],
])('a locked menu entry tells the test user "%s" what he needs, and leads there', async (as, entries) => {
  const page = await phone.open(as, MINE)
  await page.getByText(/[已未]实名/).waitFor()
  for (const [entry, question, title] of entries) {
    await press(page, entry!)
    if (!question) continue
    await page.getByRole('dialog').getByText(question).waitFor()
    await page.getByRole('button', { name: '确定' }).click()
    await waitForScreen(page, title!)
    await press(page, '返回')
  }
})

test('a seller can manage his goods only while his store is open', async () => {
  const { stores } = phone.world().data(market)
  const page = await phone.open('seller', MINE)
  await page.getByText('已实名').waitFor()
  await press(page, '切换卖家')
  const waitForQuestion = async (text: string) => {
    await press(page, '商品管理')
    await page.getByRole('dialog').getByText(text, { exact: true }).waitFor()
    await page.getByRole('button', { name: '取消' }).click()
  }

  const store = stores.get(2102)!
  stores.set(2102, { ...store, ltm_expire: Date.now() - 1 })
  await waitForQuestion('您的店铺已过期，是否要前往续费页？')
  stores.set(2102, { ...store, state: 4 })
  await waitForQuestion('您还未开通店铺，不能执行此操作，是否前往开通？')
  stores.set(2102, store)
  await press(page, '商品管理')
  await waitForScreen(page, '商品管理')
})

test("the remote configuration can disable the menu entries of the buyer's view, but not those of the seller's", async () => {
  await phone.mockResponse('/static/js/libs/app.js', {
    body: 'var app_config = {"app_btn_data":{"gwc":"1","str":"功能升级中"}}',
  })
  const page = await phone.open('buyer', MINE)
  const refusal = async () => {
    await press(page, '设置')
    const text = await page.getByRole('dialog').innerText()
    await page.getByRole('button', { name: '确定' }).click()
    return text
  }
  await expect.poll(refusal, { timeout: 8_000 }).toContain('功能升级中')
  await press(page, '切换卖家')
  await press(page, '设置')
  await waitForScreen(page, '设置')
})

test('if responses are lost, the personal tab keeps what it shows, and never claims that the user is uncertified or has no money', async () => {
  const asked = ['/get/user', '/get/company', '/get/roles', '/icshop/info', '/zjpay/eaccount']
  const lost = (url: URL) => asked.includes(url.pathname)
  const page = await phone.open('seller', '/pages/ic_index/ic_components')
  const tab = page.locator('.screen:not(.under)')
  const shown = async () => (await tab.locator('.me, .purse').allInnerTexts()).join(' ')

  await page.route(lost, (route) => route.abort())
  await press(page, '我的')
  await press(page, '切换卖家')
  await press(page, '商品管理')
  await waitForBanner(page, '网络出错，请重试')
  expect(await shown()).not.toMatch(/未实名|0\.00/)

  // The tab repeats the lost requests by itself.
  await page.unroute(lost)
  const known = /已实名\s+金牌旗舰店[^]*85274.30[^]*5000.00/
  await expect.poll(shown).toMatch(known)

  await page.route(lost, (route) => route.abort())
  await press(page, '元器件商城')
  const failed = page.waitForEvent('requestfailed', (request) => request.url().endsWith('/zjpay/eaccount'))
  await press(page, '我的')
  await failed
  expect(await shown()).toMatch(known)
})

test('a user who gets new rights can use their menu entries on the personal tab at once', async () => {
  await phone.mockResponse('/biz/msg/count', { body: { res: 's', data: 0 }, times: 0 })
  await phone.mockResponse('/purchase/reply/unread/list', { body: { res: 's', data: [{ id: 1 }] }, times: 0 })
  const page = await phone.open('newcomer', MINE)
  await page.getByText('未实名').waitFor()
  await page.getByRole('button', { name: '我的消息 new' }).waitFor() // new, because of a message about a purchase request
  await press(page, '切换卖家')
  const person = phone.world().person('newcomer')
  Object.assign(person, { company: phone.world().person('trader').company, roles: [1, 9] })
  person.user.is_identify = 2
  await press(page, '收到询价')
  await waitForScreen(page, '收到询价')
})

test('after another user has signed in, the personal tab shows nothing of the former user', async () => {
  const page = await phone.open('seller', MINE)
  await page.getByText('85274.30').waitFor()
  await press(page, '设置')
  await press(page, '退出')
  await waitForScreen(page, '登录')
  await phone.mockResponse('/get/user', { delay: 1_000, times: 0 })
  await fillByPlaceholder(page, { 请输入您的手机号或邮箱: '17600006638', 请输入您的密码: 'kalvo2026' })
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '登录')
  await waitForScreen(page, '个人资料')
  expect(await page.locator('.me').innerText()).not.toMatch(/陈澜|已实名|旗舰店|139/)
  await page.getByText('17600006638').waitFor()
})

test('a signed-out user who opens the personal tab sees the sign-in screen, and the back button then leads to the mall', async () => {
  const page = await phone.open('', MINE)
  await page.getByPlaceholder('请输入您的密码').waitFor()
  await page.goBack()
  await waitForScreen(page, 'IC元器件商城')
  await press(page, '我的')
  await waitForScreen(page, '登录')
})

test("the personal tab doesn't open the sign-in screen while a lost session is being renewed", async () => {
  const page = await phone.open()
  await page.evaluate(() => void Object.assign(localStorage, { Cookie: 'zolmek_zolmek=lost', userkey: 'key-5101' }))
  const pass = await phone.holdResponse('/user/uk/login')
  await page.reload()
  await expect.poll(() => phone.requestsTo('/user/uk/login')).toHaveLength(1)
  await press(page, '我的')
  await pass()
  await page.locator('.me').getByText('13800007704').waitFor()
  await waitForScreen(page, '个人资料')
})
