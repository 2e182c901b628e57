import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { bid } from '../sandbox/auction/bidding'
import { registerDeposit } from '../sandbox/auction/deposits'
import { lotOf } from '../sandbox/auction/lots'
import { screens } from '../src/auction/screens'
import { settings } from '../src/settings'
import { testEveryScreen } from './every_screen'
import { answerDialog, loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const LIST = '/moduleAuction/pages/list/publish'
const SHELF = '/moduleAuction/pages/publish/publish_time'

const cardOf = (page: Page, id: number) => topScreen(page).locator('article', { hasText: `商品编号：${id}` })
const tab = (page: Page, name: string) => topScreen(page).getByRole('tab', { name, exact: true }).click()
const box = (page: Page) => topScreen(page).getByRole('dialog')

test('a seller finds each of his lots under the tab of its state, with the buttons for what is possible in that state', async () => {
  const page = await phone.open('seller', LIST)
  const cards = topScreen(page).locator('article')
  await expect.poll(() => cards.count()).toBe(7)
  await page.mouse.move(180, 500)
  await page.mouse.wheel(0, 5_000)
  await expect.poll(() => cards.count()).toBe(14)

  const found: Record<string, string[]> = {}
  for (const name of [
    '草稿',
    '我的估价',
    '审核中',
    '审核通过',
    '审核被拒',
    '等待竞买',
    '竞买中',
    '竞买结束',
    '未成交',
  ]) {
    await tab(page, name)
    const first = cards.first()
    await first.getByText('商品编号：').waitFor()
    found[name] = [
      ...(await first.locator('.tag').allTextContents()),
      ...(await first.locator('.btn').allTextContents()),
    ]
  }
  expect(found).toEqual({
    草稿: ['草稿', '编辑提交', '删除'],
    我的估价: ['估价中', '撤回修改', '删除'],
    审核中: ['审核中', '撤回修改'],
    审核通过: ['审核通过', '编辑提交', '上架'],
    审核被拒: ['审核被拒', '编辑提交', '查看结果'],
    等待竞买: ['等待竞买'],
    竞买中: ['竞买中'],
    竞买结束: ['竞买结束', '订单详情'],
    未成交: ['未成交', '重新发布'],
  })

  await tab(page, '等待竞买')
  await cardOf(page, 70017).getByText('数量：7200个').waitFor()
  await cardOf(page, 70017).getByText('单价底价：').waitFor()
  await page.mouse.wheel(0, 900)
  await waitForBanner(page, '没有更多了')
})

test("a seller can open the result of a lot's valuation or review from the lot's card, and from the message about it", async () => {
  const page = await phone.open('seller', `${LIST}?id_ref=70019`)
  await box(page).getByText('$38.640').waitFor()
  await press(page, '确定')
  await tab(page, '审核被拒')
  await press(page, '查看结果')
  await box(page).getByText('(1) 商品图片:').waitFor()
})

test('a seller can withdraw a lot from its review to change it, delete a draft, and publish an unsold lot again', async () => {
  const page = await phone.open('seller', LIST)
  await tab(page, '审核中')
  await press(page, '撤回修改')
  await answerDialog(page, '确定')
  await waitForScreen(page, '竞买发布')
  expect(lotOf(phone.world(), 70011)?.state_goods).toBe(1)
  await press(page, '提交审核')
  await waitForScreen(page, '我的发布')
  expect(await topScreen(page).getByText('已成功撤销!').count()).toBe(0) // outdated, as the lot is in review again

  await tab(page, '草稿')
  await cardOf(page, 70010).getByRole('button', { name: '删除' }).click()
  await answerDialog(page, '确定')
  await waitForBanner(page, '已成功删除!')
  expect(await cardOf(page, 70010).count()).toBe(0)

  await tab(page, '未成交')
  await cardOf(page, 70009).getByRole('button', { name: '重新发布' }).dblclick()
  await waitForScreen(page, '竞买发布')
  expect(await phone.requestsTo('/goods/reedit/')).toHaveLength(1)
  await page.goBack()
  await tab(page, '草稿')
  await topScreen(page).getByText('排针排母混装尾货，按箱计').waitFor()
})

test('a seller sees why a change of his lot was refused, and a change whose response got lost counts as done', async () => {
  const page = await phone.open('seller', LIST)
  await tab(page, '审核中')
  await phone.mockResponse('/goods/revoke/submission/70011', { body: { res: 'f', msg: '审核员正在处理' } })
  await press(page, '撤回修改')
  await answerDialog(page, '确定')
  await waitForBanner(page, '审核员正在处理')
  await page.route(/goods\/(revoke|del|reedit)/, loseResponse)
  await press(page, '撤回修改')
  await answerDialog(page, '确定')
  await waitForScreen(page, '竞买发布')
  await page.goBack()
  await tab(page, '草稿')
  await cardOf(page, 70011).getByRole('button', { name: '删除' }).click()
  await answerDialog(page, '确定')
  await waitForBanner(page, '已成功删除!')
  await tab(page, '未成交')
  await cardOf(page, 70009).getByRole('button', { name: '重新发布' }).click()
  await waitForScreen(page, '竞买发布')
  await expect
    .poll(() => topScreen(page).getByLabel('商品名称').inputValue())
    .toBe(lotOf(phone.world(), 70009)!.name_goods)
})

test('a seller can schedule the bidding for an approved lot, and it begins at that time', async () => {
  const page = await phone.open('seller', LIST)
  await tab(page, '审核通过')
  await press(page, '上架')
  await waitForScreen(page, '上架时间')
  await press(page, '确定')
  await waitForBanner(page, '请选择竞买日期')

  // Chooses a Saturday first. No bidding can begin then, so the app refuses it.
  await choose(page, '竞买日期')
  await box(page).locator('.van-calendar__header-action').last().click()
  await box(page).locator('.off').nth(2).click()
  await choose(page, '竞买时间')
  await box(page).locator('.van-picker__confirm').click()
  await choose(page, '竞买时长')
  await box(page).getByRole('button', { name: '2小时' }).click()
  await press(page, '确定')
  await waitForBanner(page, '无法上架，请重新选择上架日期')

  await choose(page, '竞买日期')
  await box(page).locator('.van-calendar__day:not(.off, .van-calendar__day--disabled)').nth(8).click()
  await page.route('**/goods/puton/**', loseResponse) // the lot is scheduled, but the app doesn't learn of it
  await page.route('**/anon/goods/getgoods/**', (route) => route.abort(), { times: 2 })
  await press(page, '确定')
  await answerDialog(page, '确定')
  await waitForBanner(page, '网络出错，请重试')
  await press(page, '确定') // refused, as the lot is already scheduled
  await answerDialog(page, '确定')
  await waitForScreen(page, '我的发布')
  const lot = lotOf(phone.world(), 70012)!
  expect((await phone.requestsTo('/goods/puton/70012'))[0]).toMatchObject({ body: { ltm_put_on: null } })
  expect(lot.ltm_auction_end - lot.ltm_auction_start).toBe(2 * 3_600_000)
  await tab(page, '等待竞买')
  await cardOf(page, 70012).waitFor()

  registerDeposit(phone.world(), 2101, lot)
  await phone.ask('/sandbox/clock', { now: lot.ltm_auction_start + 1_000 })
  expect(bid(phone.world(), lot, 2101, lot.money_start)).toBeUndefined()
  expect(lot.bids).toMatchObject([{ is_accept: 1 }])
})

async function choose(page: Page, label: string): Promise<void> {
  await topScreen(page).locator('.field', { hasText: label }).click()
  await box(page).waitFor()
}

test('if a seller schedules the bidding for a lot too early, the app tells him the earliest time', async () => {
  const lead = `/anon/goods/auction/bizparam/${settings.shelfLeadParameter}`
  await phone.mockResponse(lead, { body: { res: 's', data: { param_value: '1440000' } } })
  const page = await phone.open('seller', `${SHELF}?id=70012`)
  await choose(page, '竞买日期')
  await box(page).locator('.van-calendar__header-action').last().click()
  await box(page).locator('.van-calendar__day:not(.off)').nth(8).click()
  await choose(page, '竞买时间')
  await box(page).locator('.van-picker__confirm').click()
  await choose(page, '竞买时长')
  await box(page).getByRole('button', { name: '1小时' }).click()
  await press(page, '确定')
  await page.locator('.van-dialog', { hasText: '竞买时间必须在当前时间之后且间隔1000天以上' }).waitFor()
})

testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => [LIST, SHELF].includes(path)),
  { [LIST]: 'id_ref=70019', [SHELF]: 'id=70012' },
)
