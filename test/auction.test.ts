import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { bid } from '../sandbox/auction/bidding'
import { lotOf, RIVALS } from '../sandbox/auction/lots'
import { screens } from '../src/auction/screens'
import { testEveryScreen } from './every_screen'
import {
  answerDialog,
  loseResponse,
  press,
  topScreen,
  usePhone,
  waitForScreen,
  waitForText,
  waitForToast,
} from './phone'

const phone = usePhone()
const LOT = '/moduleAuction/pages/goods/goods'
const MINUTE = 60_000
const HOUR = 60 * MINUTE

const entry = (page: Page) => topScreen(page).getByLabel('报价', { exact: true }).and(page.locator('input'))
const head = (page: Page) => topScreen(page).locator('main .live')

/** Sets the servers' clock to `left` ms before the end of a lot's bidding, and makes the app load the new time. */
async function setClockBeforeEnd(id: number, left: number): Promise<void> {
  await phone.ask('/sandbox/clock', { now: lotOf(phone.world(), id)!.ltm_auction_end - left })
  breakSockets()
}
const breakSockets = () =>
  [...phone.world().sockets.values()].forEach((here) => here.forEach((line) => line.terminate()))

test('a new user can apply as a bidder, pay the deposit for a lot, and then bid', async () => {
  const page = await phone.open('bidder', `${LOT}?id=70002`)
  await page.getByText('请先申请获取竞品买家资格').waitFor()
  // The user returns from another app. The dialog that offers him to apply as a bidder must stay open.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(async () => (await phone.requestsTo('/buyers/deposit/info')).length).toBe(2)
  // The system's back button closes this dialog, but not the screen below.
  await page.goBack()
  await page.getByText('请先申请获取竞品买家资格').waitFor({ state: 'detached' })
  await waitForScreen(page, '竞买商品详情')
  await page.evaluate((hash) => (location.hash = hash), `${LOT}?id=70002`)
  await answerDialog(page, '确认申请')
  await page.locator('.van-dialog', { hasText: '已申请竞品买家资格，正在审核中...' }).waitFor()
  await page.goBack() // the back button can't close this dialog
  await waitForScreen(page, '竞买商品详情')
  await answerDialog(page, '返回首页')

  // If the platform approves the user as a bidder while the dialog is open, the dialog closes by itself.
  await phone.ask('/sandbox/auctions/qualification', { as: 'bidder', id_bank_member: -2 })
  await page.evaluate((hash) => (location.hash = hash), `${LOT}?id=70002`)
  const waiting = page.locator('.van-dialog', { hasText: '正在审核中...' })
  await waiting.waitFor()
  await phone.ask('/sandbox/auctions/qualification', { as: 'bidder', id_bank_member: 0 })
  await waiting.waitFor({ state: 'detached' })
  await waitForText(page, '提醒：先缴纳保证金再出价')
  await press(page, '缴纳保证金')
  await waitForScreen(page, '<平台服务附加协议>')
  await press(page, '阅读并同意')
  await waitForText(page, '保证金￥3000+系统验证金￥0.31')
  await waitForText(page, '3000.31')
  await press(page, '确定')

  // The user returns from his bank's app. The platform has received his deposit, so the sheet that asks for it closes.
  await phone.ask('/sandbox/auctions/deposit', { as: 'bidder', id: 70002 })
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await waitForText(page, '已缴保证金')
  await page.getByText('请将保证金汇入平台指定的银行账户中').waitFor({ state: 'hidden' })
  await phone.ask('/sandbox/clock', { now: lotOf(phone.world(), 70002)!.ltm_auction_start + 1_000 })
  await page.reload()
  await press(page, '点击报价')
  await expect.poll(() => entry(page).inputValue()).toBe('4.5')
  await entry(page).fill('4.6')
  await press(page, '报价')
  await waitForToast(page, '首次出价必须为底价')
  await entry(page).fill('4.5')
  await press(page, '报价')
  await answerDialog(page, '出价')
  await waitForToast(page, '您的报价成功')
  await head(page).getByText('我领先').waitFor()
})

test('the bank account for a deposit disappears once it is too late to pay, but a deposit that was already paid still counts', async () => {
  const page = await phone.open('buyer', `${LOT}?id=70002`)
  await press(page, '缴纳保证金')
  await press(page, '阅读并同意')
  const account = topScreen(page).locator('dt', { hasText: '收款账号' }).locator('+ dd')
  await expect.poll(() => account.textContent()).toBe('755900012610102')
  await phone.ask('/sandbox/clock', { now: lotOf(phone.world(), 70002)!.ltm_auction_start - 24 * HOUR + 1_000 })
  await phone.mockResponse('/buyers/deposit/info/70002', { body: { res: 's' } })
  const comeBack = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await comeBack()
  await waitForText(page, '请勿再汇款')
  await waitForText(page, '如已汇款，请等待系统确认')
  expect(await account.count()).toBe(0)
  await phone.ask('/sandbox/auctions/deposit', { as: 'buyer', id: 70002 })
  await comeBack()
  await waitForText(page, '已缴保证金')
})

test('a user can bid for a lot against others, even in the last minutes, and win it', async () => {
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  const lot = lotOf(phone.world(), 70001)!
  await topScreen(page)
    .locator('dt', { hasText: '是否含税' })
    .locator('+ dd')
    .getByText('是', { exact: true })
    .waitFor()
  await press(page, '点击报价')
  await expect.poll(() => phone.world().sockets.get('/websocket/goodsdetail/70001')?.size).toBe(1)

  // The suggested price follows the other bids. A price that the user has typed stays, and is sent as it was shown.
  bid(phone.world(), lot, RIVALS[1]!, 3_700)
  await expect.poll(() => entry(page).inputValue()).toBe('3.75')
  await entry(page).fill('6.05')
  bid(phone.world(), lot, RIVALS[0]!, 3_750)
  await head(page).getByText('3.750').waitFor()
  expect(await entry(page).inputValue()).toBe('6.05')
  await press(page, '报价')
  await page.locator('.van-dialog', { hasText: '¥6.050 /个' }).waitFor()
  await answerDialog(page, '出价')
  await waitForToast(page, '您的报价成功')
  expect((await phone.requestsTo('/buyers/competitive/70001')).map(({ body }) => body)).toEqual([
    { price: '6050', count: '18000' },
  ])
  await head(page).getByText('我领先').waitFor()
  await expect.poll(() => entry(page).inputValue()).toBe('6.1')

  // A bid in the last minutes postpones the end of the bidding.
  await setClockBeforeEnd(70001, 2 * MINUTE)
  await head(page)
    .getByText(/01\s*分/)
    .waitFor()
  bid(phone.world(), lot, RIVALS[0]!, 6_100)
  await head(page).getByText('我出局').waitFor()
  await head(page)
    .getByText(/06\s*分/)
    .waitFor()
  await press(page, '报价')
  await answerDialog(page, '出价')
  await waitForToast(page, '您的报价成功')

  await setClockBeforeEnd(70001, 1_500)
  await head(page).getByText('恭喜您竞获该商品').waitFor()
  await page.mouse.click(180, 60) // a tap beside the dialog closes it
  await press(page, '查看订单')
  await waitForScreen(page, '订单详情')
})

test("a bid isn't sent if others have bid more before the user confirms it, and messages for other users aren't shown", async () => {
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  const lot = lotOf(phone.world(), 70001)!
  lot.limit = 0 // the other bidders don't raise the price
  await press(page, '点击报价')
  await entry(page).fill('￥6.05元')
  await press(page, '报价')
  await page.locator('.van-dialog', { hasText: '¥6.050 /个' }).waitFor()
  bid(phone.world(), lot, RIVALS[1]!, 6_100)
  await head(page).getByText('6.100').waitFor()
  await answerDialog(page, '出价')
  await waitForToast(page, '出价必须高于当前价')
  expect(await phone.requestsTo('/buyers/competitive/')).toEqual([])

  const tell = (to_user: number, title: string) =>
    phone.world().broadcast('/websocket/goodsdetail/70001', { title, to_user })
  tell(5999, '您的保证金不足')
  await page.waitForTimeout(300)
  expect(await page.locator('.toast', { hasText: '您的保证金不足' }).count()).toBe(0)
  tell(phone.world().person('buyer').user.id, '请留意结束时间')
  await waitForToast(page, '请留意结束时间')
})

test('a user who confirms his bid only after the end of the bidding learns that it is too late', async () => {
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  lotOf(phone.world(), 70001)!.limit = 0
  await press(page, '点击报价')
  await press(page, '报价')
  await page.locator('.van-dialog', { hasText: '确定出价么？' }).waitFor()
  await setClockBeforeEnd(70001, 1_000)
  await head(page).getByText('竞获该商品').waitFor()
  await answerDialog(page, '出价')
  await waitForToast(page, '该商品不在竞买期间')
  await entry(page).waitFor({ state: 'hidden' })
})

test('when a countdown ends, the app names no winner if the bidding was extended meanwhile', async () => {
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  const lot = lotOf(phone.world(), 70001)!
  await head(page).getByText('我出局').waitFor()
  lot.limit = 0 // the other bidders don't raise the price
  await setClockBeforeEnd(70001, 8_000)
  await head(page)
    .getByText(/^\s*0\d\s*秒/)
    .waitFor()
  lot.ltm_auction_end += 5 * MINUTE
  await head(page)
    .getByText(/04\s*分/)
    .waitFor()
  expect(await head(page).textContent()).not.toContain('竞获该商品')
})

test('a lot that is withdrawn during the bidding has no winner, and a user who is just sending a bid learns this', async () => {
  const lot = lotOf(phone.world(), 70001)!
  bid(phone.world(), lot, 2101, 9_000)
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  await press(page, '点击报价')
  await press(page, '报价')
  await page.locator('.van-dialog', { hasText: '确定出价么？' }).waitFor()
  await phone.ask('/sandbox/auctions/withdraw', { id: 70001 })
  await answerDialog(page, '出价')
  await waitForToast(page, '该商品不在竞买期间')
  await head(page).getByText('未成交').waitFor()
  await waitForText(page, '期待下次参与')
})

test('a bid of another user that was made while the connection was down appears as soon as the app has reconnected', async () => {
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  const line = '/websocket/goodsdetail/70001'
  await expect.poll(() => phone.world().sockets.get(line)?.size).toBe(1)
  await head(page).getByText('我出局').waitFor()
  const lot = lotOf(phone.world(), 70001)!
  lot.limit = 0 // the other bidders don't raise the price
  breakSockets()
  bid(phone.world(), lot, RIVALS[1]!, 6_100)
  await head(page).getByText('6.100').waitFor({ timeout: 8_000 }) // long before the next poll, which comes after 15 s
})

test("the app doesn't show the bidding as ended too early if the phone's clock is fast", async () => {
  const lot = lotOf(phone.world(), 70001)!
  await phone.ask('/sandbox/clock', { advance: -HOUR })
  lot.ltm_auction_start -= HOUR
  lot.ltm_auction_end -= HOUR
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  const seen = await page.evaluate(
    () =>
      new Promise<string[]>((done) => {
        const texts: string[] = []
        const look = () => {
          texts.push(document.querySelector('main .live')?.textContent ?? '')
          if (texts.at(-1)!.includes('距结束还剩')) done(texts)
          else requestAnimationFrame(look)
        }
        look()
      }),
  )
  expect(seen.join()).not.toContain('已经结束')
  await head(page)
    .getByText(/[12]\d\s*分/)
    .waitFor()
})

test('if the response to a bid is lost, the user learns whether the bid has arrived', async () => {
  const page = await phone.open('buyer', `${LOT}?id=70001`)
  await press(page, '点击报价')
  const path = '**/buyers/competitive/70001'
  await page.route(path, loseResponse)
  await entry(page).fill('6.05')
  await press(page, '报价')
  await answerDialog(page, '出价')
  await waitForToast(page, '您的报价成功')
  await expect.poll(() => entry(page).inputValue()).toBe('6.1')

  await page.unroute(path)
  await page.route(path, (route) => route.abort())
  bid(phone.world(), lotOf(phone.world(), 70001)!, RIVALS[0]!, 6_100)
  await entry(page).fill('7.05')
  await press(page, '报价')
  await answerDialog(page, '出价')
  await waitForToast(page, '网络出错，请重试')
  expect(await entry(page).inputValue()).toBe('7.05')
})

test('a page reload with an expired session hides neither the deposit of a bidder nor the order of a winner', async () => {
  const lot = lotOf(phone.world(), 70001)!
  lot.limit = 0 // the other bidders don't raise the price
  bid(phone.world(), lot, 2101, 9_000)
  const page = await phone.open(undefined, `${LOT}?id=70001`)
  const reload = async () => {
    const kept = { Cookie: 'zolmek_zolmek=lost', userkey: 'key-5101', userId: '5101' }
    await page.evaluate((kept) => void Object.assign(localStorage, kept), kept)
    const pass = await phone.holdResponse('/user/uk/login')
    await page.reload()
    await topScreen(page)
      .getByRole('tab', { name: /报价记录\(\d/ })
      .waitFor()
    await pass()
  }
  await reload()
  await waitForText(page, '您已具备竞买资格')
  await phone.ask('/sandbox/clock', { now: lot.ltm_auction_end + 1_000 })
  await reload()
  await press(page, '查看订单')
  await waitForScreen(page, '订单详情')
})

test("the user's payments at auctions can be filtered by kind and searched by number", async () => {
  const page = await phone.open('buyer', '/moduleAuction/pages/list/paylist')
  await waitForText(page, '代看货服务')
  await topScreen(page).getByRole('tab', { name: '竞买保证金流水' }).click()
  const first = topScreen(page)
    .getByRole('button', { name: /流水号：/ })
    .first()
  const number = /流水号：(\d+)/.exec((await first.textContent())!)![1]!
  await first.click()
  await page.getByText('保证金匹配成功').waitFor()
  await press(page, '关闭')
  await press(page, '全部')
  await press(page, '收入')
  await expect.poll(() => first.textContent()).toContain('+¥')
  await press(page, '搜索')
  await topScreen(page).getByPlaceholder('请输入交易流水号或订单号').fill(number)
  await waitForText(page, `流水号：${number}`)
  await topScreen(page).getByPlaceholder('请输入交易流水号或订单号').fill(`${number}0`)
  await waitForText(page, '没有搜索结果换一个关键词试一试？')
})

test("auction lots can be searched, and followed lots can be removed from the user's list", async () => {
  const page = await phone.open('buyer', '/moduleAuction/pages/list/search')
  await topScreen(page).getByPlaceholder('请输入关键字').fill('lm 2596')
  await press(page, '搜索')
  await waitForText(page, '搜索结果：共1条')
  await page.evaluate((hash) => (location.hash = hash), '/moduleAuction/pages/list/attention_goods')
  await waitForText(page, 'STM32F103C8T6 停产项目余料，原装未拆封整盘')
  await topScreen(page).getByRole('button', { name: '更多' }).first().click()
  await press(page, '删除')
  await answerDialog(page, '确定')
  await topScreen(page).locator('.banner', { hasText: '取消关注成功' }).waitFor()
  await expect.poll(() => topScreen(page).locator('article').first().textContent()).toContain('GD32F303')
})

const HERE = /ceshi|cart|goods\/|margin|pay|orderdetail|list\/search|attention/
testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => HERE.test(path)),
  {
    '/moduleAuction/pages/goods/goods': 'id=70001',
    '/moduleAuction/pages/goods/agreement': 'id=70001',
    '/moduleAuction/pages/list/orderdetail': 'id=1',
  },
)
