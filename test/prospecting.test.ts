import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { favouritesOf, lastMails, prospects, prospectsIn } from '../sandbox/prospecting/prospects'
import { screens } from '../src/prospecting/screens'
import { testEveryScreen } from './every_screen'
import { captureGroupMail } from './group_mail'
import { press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const SEARCH = '/moduleIC/pages/expand/expand_search'
const DETAIL = '/moduleIC/pages/expand/expand_detail'
const FAVOURITES = '/moduleIC/pages/expand/expand_attention'

const cards = (page: Page) => topScreen(page).locator('article')
const sheet = (page: Page) => page.getByRole('dialog', { name: '群发邮件' })
const answer = (page: Page, text: string) => sheet(page).getByRole('radio', { name: text })
const confirmDialog = async (page: Page, text: string) => {
  await page.locator('.van-dialog', { hasText: text }).waitFor()
  await page.locator('.van-dialog').getByRole('button', { name: '确' }).click()
  await page.locator('.van-dialog').waitFor({ state: 'hidden' })
}
const toEnd = (page: Page) =>
  page.evaluate(() => {
    for (const scroller of document.querySelectorAll('.screen:not(.under) > .page')) scroller.scrollTop = 99_999
  })
const person = (as: string) => phone.world().person(as)
const kept = (as: string) => favouritesOf(phone.world(), person(as))
const mailed = (as: string) => lastMails(phone.world(), person(as))

async function find(page: Page, text: string): Promise<void> {
  await topScreen(page).getByLabel('搜索内容').fill(text)
  await page.keyboard.press('Enter')
}

testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => path.includes('/expand_')),
  { [DETAIL]: 'id=70001' },
)

test('companies can be searched by industry and region, and a mail can be written to the selected ones', async () => {
  const [written] = prospectsIn(phone.world(), { prod_1: '照明', state_1: '440000' })
  mailed('seller').set(written!.id, Date.now())
  const page = await phone.open('seller', SEARCH)
  const groupMail = await captureGroupMail(page)
  await topScreen(page).getByText('1160家企业').waitFor()

  await press(page, '行业分类')
  await waitForScreen(page, '分类选择')
  await press(page, '电源')
  await press(page, '开关电源')
  await topScreen(page).getByText('电源适配器').waitFor()
  await press(page, '收起')
  await press(page, '确定')
  await waitForScreen(page, '大数据拓客搜索')
  await press(page, '开关电源')
  await press(page, '照明')
  await topScreen(page).getByText('LED道路照明').waitFor()
  await press(page, '确定')
  await topScreen(page).getByRole('button', { name: '照明', exact: true }).waitFor()

  await press(page, '全国')
  await page.locator('.van-picker-column').first().getByText('广东省').click()
  await page.locator('.van-picker').getByRole('button', { name: '确定' }).click()
  await topScreen(page).getByRole('button', { name: '清除地区' }).waitFor()
  await expect
    .poll(async () => (await phone.requestsTo('/epc/search')).at(-1)!.body)
    .toMatchObject({ prod_1: '照明', prod_2: '', name: '', state_1: '440000', currentPage: 1 })
  await cards(page).first().waitFor()

  // "全选" selects the companies that are shown, not those that load later.
  await topScreen(page).getByRole('checkbox', { name: '全选' }).click()
  const ticked = await topScreen(page)
    .getByText(/全选（已选中[1-9]\d*家）/)
    .textContent()
  const before = Number(/\d+/.exec(ticked!))
  await toEnd(page)
  await expect.poll(() => cards(page).count()).toBeGreaterThan(before)
  await topScreen(page).getByText(`全选（已选中${before}家）`).waitFor()
  await cards(page).nth(1).getByRole('checkbox').click()

  const ids = await prospectIds(page)
  const chosen = ids.slice(0, before).filter((_, n) => n !== 1)
  const mails = chosen.flatMap((id) =>
    phone
      .world()
      .data(prospects)
      .get(id)!
      .epcContacts.filter(({ email }) => email),
  )
  await press(page, '群发邮件')
  await answer(page, `发送选中的${chosen.length}家公司`).waitFor()
  await sheet(page).getByText(`（您将发送${mails.length}封邮件）`).waitFor()
  await sheet(page)
    .getByText(`¥${(mails.length * 0.05).toFixed(2)}`)
    .waitFor()
  await sheet(page).getByRole('switch').click()
  const fresh = chosen.filter((id) => !(Date.now() - (mailed('seller').get(id) ?? 0) < 604_800_000))
  expect(fresh.length).toBeLessThan(chosen.length)
  await answer(page, `发送选中的${fresh.length}家公司`).waitFor()
  await sheet(page).getByRole('button', { name: '确定选择' }).dblclick()
  await waitForScreen(page, '邮件群发')
  expect(await groupMail()).toEqual({
    type: 'xuanzhong',
    youxian: true,
    num: chosen.length,
    where: 'search',
    str: '',
    prod_1: '照明',
    prod_2: '',
    state_1: '440000',
    list: fresh.map((id) => ({ id })),
  })
})

/** Returns the ids of the companies in the list, which shows only their names. */
async function prospectIds(page: Page): Promise<number[]> {
  const names = await cards(page).locator('h2').allTextContents()
  const all = [...phone.world().data(prospects).values()]
  return names.map((name) => all.find((one) => one.name === name.trim())!.id)
}

test('a mail to random companies uses the last search, but never a search by name or a text that was only typed', async () => {
  const page = await phone.open('seller', SEARCH)
  const groupMail = await captureGroupMail(page)
  await cards(page).first().waitFor()
  await topScreen(page).getByLabel('搜索内容').fill('门锁')
  await page.getByRole('button', { name: '收起历史搜索' }).click({ position: { x: 100, y: 500 } })
  await press(page, '群发邮件')
  await answer(page, '随机发送200家公司').click()
  await sheet(page).getByText('¥10.00').waitFor()
  await press(page, '确定选择')
  await waitForScreen(page, '邮件群发')
  expect(await groupMail()).toMatchObject({ type: 'suiji', num: 200, str: '', prod_1: '', list: [] })
  await page.goBack()

  await find(page, '锁')
  await confirmDialog(page, '请输入2位以上字符')
  await find(page, '空气 炸锅')
  await expect.poll(() => cards(page).first().textContent()).toContain('生活电器')
  await press(page, '群发邮件')
  await waitForBanner(page, '请选择收件人')
  await cards(page).first().getByRole('checkbox').click()
  await topScreen(page).getByLabel('搜索内容').fill('别的')
  await page.getByRole('button', { name: '收起历史搜索' }).click({ position: { x: 100, y: 500 } })
  await press(page, '群发邮件')
  await answer(page, '发送选中的1家公司').waitFor()
  expect(await sheet(page).getByRole('radio').count()).toBe(1)
  await press(page, '确定选择')
  await waitForScreen(page, '邮件群发')
  expect(await groupMail()).toMatchObject({ type: 'xuanzhong', str: '空气炸锅', list: [{}] })
})

test("a late response to a former search for companies doesn't replace the newer results", async () => {
  const pass = await phone.holdResponse('/epc/search')
  const page = await phone.open('seller', SEARCH)
  await find(page, '空气炸锅')
  await cards(page).first().waitFor()
  const counted = await topScreen(page).getByText('家企业').textContent()
  await pass()
  await page.waitForTimeout(500)
  expect(await topScreen(page).getByText('家企业').textContent()).toBe(counted)
  expect(await cards(page).first().textContent()).toContain('生活电器')
})

test('a company that has just got a mail can be left out of the next one, even if the list learns of the first mail late', async () => {
  for (const [route, path] of [
    [SEARCH, '/epc/search'],
    [FAVOURITES, '/epc/store/list'],
  ] as const) {
    const page = await phone.open('seller', route)
    await expect.poll(() => cards(page).locator('h2 button').count()).toBe(10)
    const [first] = await prospectIds(page)
    await page.evaluate((hash) => (location.hash = hash), `${DETAIL}?id=${first}`)
    await waitForScreen(page, '大数据拓客详情')
    mailed('seller').set(first!, Date.now())
    await phone.mockResponse(path, { drop: true })
    const pass = await phone.holdResponse(path)
    await page.goBack()
    await cards(page).first().getByRole('checkbox').click()
    await press(page, '群发邮件')
    await pass()
    await sheet(page).getByRole('switch').click()
    await press(page, '确定选择')
    await confirmDialog(page, '未找到符合筛选条件的公司')
  }
})

test('a company can be followed in the list, and the list shows that it has got a mail meanwhile', async () => {
  const page = await phone.open('seller', SEARCH)
  const [first] = await cards(page)
    .first()
    .waitFor()
    .then(() => prospectIds(page))
  mailed('seller').delete(first!)
  await find(page, phone.world().data(prospects).get(first!)!.name)
  const card = cards(page).first()
  await card.getByText('本周未发邮件').waitFor()

  // If the request gets lost, the star stays as it was, and the user sees an error.
  await phone.mockResponse(`/epc/store/${first}`, { drop: true })
  await card.getByRole('button', { name: '收藏客户' }).click()
  await waitForBanner(page, '网络出错，请重试')
  await card.getByRole('button', { name: '收藏客户' }).dblclick()
  await card.getByRole('button', { name: '已收藏' }).waitFor()
  expect(await phone.requestsTo('/epc/store/')).toHaveLength(2)

  await card.getByRole('checkbox').click()
  await card.locator('h2').click()
  await waitForScreen(page, '大数据拓客详情')
  await topScreen(page).getByText('采购主管1').waitFor()
  expect(await topScreen(page).getByText('法人1').count()).toBe(0)
  await press(page, '已收藏')
  await topScreen(page).getByRole('button', { name: '收藏客户' }).waitFor()
  mailed('seller').set(first!, Date.now())
  await page.goBack()
  await card.getByRole('button', { name: '收藏客户' }).waitFor()
  await card.getByText('本周已发邮件').waitFor()
  // A company that has just got a mail is no longer selected.
  await topScreen(page).getByText('全选（已选中0家）').waitFor()

  // This company's mail addresses couldn't be counted. The app tries again before it says that there are none.
  await phone.mockResponse('/epc/get/70001', { drop: true, times: 2 })
  await find(page, '深圳市启澜')
  await cards(page).first().getByRole('button', { name: '暂无邮箱' }).click()
  await waitForScreen(page, '发送邮件')
})

test('the screen of a company leads to its store, and says if the company has no phone number', async () => {
  const stores = [...phone.world().data(prospects).values()].filter(({ name }) => name.includes('砚禾微'))
  await phone.mockResponse('/cert/get/company/*', { body: { response_status: 'NO_ROLE', message: '您没有查看权限' } })
  const page = await phone.open('seller', `${DETAIL}?id=${stores[0]!.id}`)
  await waitForBanner(page, '您没有查看权限')
  stores[0]!.name += '\ud83d' // a name that was cut off within an emoji must not cause an error
  await phone.mockResponse('/cert/get/company/*', { body: { res: 's', data: { id: 2117 } } })
  await page.reload()
  await press(page, '浏览店铺')
  await waitForScreen(page, '店铺详情')
  const silent = [...phone.world().data(prospects).values()].find(({ tel }) => !tel)!
  await page.evaluate((hash) => (location.hash = hash), `${DETAIL}?id=${silent.id}`)
  await press(page, '拨打总机')
  await confirmDialog(page, '该公司尚未登入主机电话')
})

test('companies can be removed from the favourites, and a mail to random favourites chooses from all of them', async () => {
  await phone.mockResponse('/epc/store/detail/*', { drop: true, times: 3 }) // the app repeats these requests
  const page = await phone.open('seller', FAVOURITES)
  const groupMail = await captureGroupMail(page)
  const total = kept('seller').length
  expect(total).toBeGreaterThan(100)
  await topScreen(page).getByText(`收藏中心：${total}家企业`).waitFor()
  await cards(page).first().getByRole('checkbox').click()
  await cards(page).first().getByRole('button', { name: '已收藏' }).click()
  await topScreen(page)
    .getByText(`收藏中心：${total - 1}家企业`)
    .waitFor()
  await topScreen(page).getByText('全选（已选中0家）').waitFor()
  await expect.poll(() => cards(page).locator('h2 button').count()).toBe(10)

  await press(page, '群发邮件')
  await answer(page, '随机发送100家公司').waitFor()
  await press(page, '确定选择')
  await waitForScreen(page, '邮件群发')
  const { type, list } = await groupMail()
  expect([type, new Set(list.map(({ id }) => id)).size]).toEqual(['xuanzhong', 100])
  expect(kept('seller')).toEqual(expect.arrayContaining(list.map(({ id }) => id)))

  // All these companies have got a mail this week, so they are left out.
  for (const id of kept('seller')) mailed('seller').set(id, Date.now())
  await page.goBack()
  await cards(page).first().getByText('本周已发邮件').waitFor()
  await press(page, '群发邮件')
  await sheet(page).getByRole('switch').click()
  await sheet(page).getByText('收藏中心全部都是7天内发送过的公司哦').waitFor()
  await press(page, '确定选择')
  await confirmDialog(page, '未找到符合筛选条件的公司')
})
