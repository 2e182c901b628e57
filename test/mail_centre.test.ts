import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { addMailing, mailingsOf, midnight } from '../sandbox/prospecting/mail_data'
import { addressCountOf, type KeptProspect, prospects } from '../sandbox/prospecting/prospects'
import { screens } from '../src/prospecting/screens'
import { testEveryScreen } from './every_screen'
import { captureGroupMail } from './group_mail'
import { fillByPlaceholder, loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const CENTRE = '/subPages/views/ai_personal/mail_center'
const FIGURES = '/moduleIC/pages/expand/email_sta'
const DAY = 86_400_000

const cards = (page: Page) => topScreen(page).locator('.page article.card')
const card = (page: Page, text: string) => cards(page).filter({ hasText: text })
const sheet = (page: Page) => topScreen(page).getByRole('dialog')
const ticked = (page: Page, count: number) => topScreen(page).getByText(`全选（${count}）`, { exact: true }).waitFor()
const asked = async (path: string) => (await phone.requestsTo(path)).filter((request) => request.path === path)
const confirmDialog = async (page: Page) => {
  const dialog = page.locator('.van-dialog')
  await dialog.getByRole('button', { name: '确定' }).click()
  await dialog.waitFor({ state: 'hidden' })
}

/** Returns this many companies that have a mail address. */
const companiesWithMail = (count: number): KeptProspect[] =>
  [...phone.world().data(prospects).values()].filter(addressCountOf).slice(0, count)

/** Adds a mail that the test user "buyer" has sent. At first, he has sent none. */
function addSentMail(companies: KeptProspect[], daysAgo: number, prod = ''): void {
  const world = phone.world()
  const to = companies.map((company) => ({ company, mails: addressCountOf(company) }))
  const mail = { subject: '现货', body: '您好', many: companies.length > 1, prod, to }
  addMailing(world, world.person('buyer'), mail, world.now() - daysAgo * DAY)
}

testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => [CENTRE, FIGURES].includes(path)),
)

describe('the list of sent mails', () => {
  test('can be filtered by interest, week and industry, and the last choice counts', async () => {
    const page = await phone.open('seller', CENTRE)
    await topScreen(page).getByText('已发送135次').waitFor()
    const choose = async (name: string) => {
      await topScreen(page).locator('nav button').first().click()
      await sheet(page).getByRole('button', { name, exact: true }).click()
    }
    // The response to the first filter arrives last, and must be ignored.
    const pass = await phone.holdResponse('/epcmail/mail')
    await choose('感兴趣')
    await choose('本周已发')
    const count = topScreen(page).locator('main > .quiet')
    await expect.poll(() => count.textContent()).not.toBe('已发送135次')
    const week = [await count.textContent(), await cards(page).count()]
    const [interest, lately] = (await asked('/epcmail/mail')).slice(-2).map(({ body }) => body)
    expect(interest).toMatchObject({ has_click: 1, ltm_create: 0, prod: '', currentPage: 1, pageSize: 8 })
    expect(lately).toMatchObject({ has_click: 0, ltm_create: midnight(Date.now()) - 7 * DAY })
    await pass()
    await page.waitForTimeout(500)
    expect([await count.textContent(), await cards(page).count()]).toEqual(week)

    await press(page, '按行业筛选')
    await waitForScreen(page, '分类选择')
    await press(page, '照明')
    await press(page, '确定')
    await waitForScreen(page, '邮件中心')
    await press(page, '照明')
    await page.goBack()
    await card(page, '照明').first().waitFor()
    await press(page, '清除行业')
    await topScreen(page).getByRole('button', { name: '按行业筛选' }).waitFor()
    expect((await asked('/epcmail/mail')).slice(-2).map(({ body }) => body.prod)).toEqual(['照明', ''])
  })

  test('loads page by page, with each mail once', async () => {
    const companies = companiesWithMail(20)
    companies.forEach((company, n) => addSentMail([company], 30 - n))
    const page = await phone.open('buyer', CENTRE)
    await expect.poll(() => cards(page).count()).toBe(8)
    addSentMail(companiesWithMail(21).slice(-1), 0) // the next page now repeats a mail of this page
    const toEnd = () => page.evaluate(() => (document.querySelector('.screen:not(.under) > .page')!.scrollTop = 99_999))
    await toEnd()
    await expect.poll(() => cards(page).count()).toBe(15)
    await toEnd()
    await expect.poll(() => cards(page).count()).toBe(20)
    const names = await cards(page).locator('h2').allTextContents()
    expect(names.map((name) => name.trim())).toEqual(companies.map(({ name }) => name).reverse())
  })

  test('keeps a mail until the server has deleted it', async () => {
    const [first, second] = companiesWithMail(2)
    addSentMail([first!], 1)
    addSentMail([second!], 2)
    const page = await phone.open('buyer', CENTRE)
    const remove = async (name: string) => {
      await card(page, name).waitFor()
      const cell = page.locator('.van-swipe-cell', { hasText: name })
      await cell.locator('button:enabled', { hasText: '删除' }).dispatchEvent('click')
    }
    await phone.mockResponse('/epcmail/mail/*', { method: 'POST', body: { res: 'f', msg: '暂时不能删除' } })
    await remove(first!.name)
    await page.locator('.van-dialog', { hasText: '是否删除该条记录？' }).waitFor()
    await confirmDialog(page)
    await waitForBanner(page, '暂时不能删除')
    await phone.mockResponse('/epcmail/mail/*', { method: 'POST', drop: true })
    await phone.mockResponse('/epcmail/mail', {}) // the check whether the mail is deleted gets its usual response
    const pass = await phone.holdResponse('/epcmail/mail')
    await remove(first!.name)
    await confirmDialog(page)
    await waitForBanner(page, '网络出错，请重试')
    await remove(first!.name) // before the list has loaded again
    await confirmDialog(page)
    await pass()
    await waitForBanner(page, '删除成功！')
    await card(page, first!.name).waitFor({ state: 'hidden' })
    await card(page, second!.name).waitFor()
  })
})

describe('sending a mail again', () => {
  test('reaches each company of the mail once, even if the server lists it twice', async () => {
    const [a, b, c] = companiesWithMail(3)
    addSentMail([a!, b!, a!, c!], 3, '照明')
    const page = await phone.open('buyer', CENTRE)
    const groupMail = await captureGroupMail(page)
    await card(page, '群发4家公司').getByRole('button', { name: '再次群发' }).dblclick()
    await waitForScreen(page, '邮件群发')
    expect(await groupMail()).toEqual({ list: [a, b, c].map((one) => ({ id: one!.id })) })
  })

  test('sends only one mail after a double tap, and shows it in the list when the user returns', async () => {
    const page = await phone.open('seller', CENTRE)
    await topScreen(page).getByText('已发送135次').waitFor()
    await card(page, '再次群发').first().getByRole('button', { name: '再次群发' }).click()
    await waitForScreen(page, '邮件群发')
    await fillByPlaceholder(page, { 请输入邮件标题: '现货', 请输入邮件内容: '您好' })
    await topScreen(page)
      .getByText(/共\d+封邮件/)
      .waitFor()
    await topScreen(page).getByRole('button', { name: '发送邮件' }).dblclick()
    await waitForScreen(page, '邮件中心')
    await topScreen(page).getByText('已发送136次').waitFor()
    await page.goBack()
    await page.locator('.screen[data-title="邮件中心"]').nth(1).waitFor({ state: 'detached' })
    await topScreen(page).getByText('已发送136次').waitFor()
    expect(await asked('/epcmail/send/mail/1')).toHaveLength(1)
  })

  test("shows the mail as sent even if the response was lost, so that the user doesn't send it twice", async () => {
    addSentMail(companiesWithMail(3), 3)
    const page = await phone.open('buyer', CENTRE)
    await card(page, '群发3家公司').getByRole('button', { name: '再次群发' }).click()
    await waitForScreen(page, '邮件群发')
    await fillByPlaceholder(page, { 请输入邮件标题: '现货', 请输入邮件内容: '您好' })
    await topScreen(page)
      .getByText(/共\d+封邮件/)
      .waitFor()
    await page.route('**/epcmail/send/mail/1', loseResponse)
    await press(page, '发送邮件')
    await waitForScreen(page, '邮件中心')
    await topScreen(page).getByText('已发送2次').waitFor()
  })

  test('lets the user select a mail as soon as its companies have loaded, even if the first requests for them were lost', async () => {
    addSentMail(companiesWithMail(12), 3)
    await phone.mockResponse('/epcmail/logs', { drop: true, times: 2 })
    const page = await phone.open('buyer', CENTRE)
    const groupMail = await captureGroupMail(page)
    const many = card(page, '群发12家公司')
    await many.getByRole('checkbox').click()
    await waitForBanner(page, '网络出错，请重试')
    await ticked(page, 0)
    await many.getByRole('checkbox').click()
    await ticked(page, 12)
    await press(page, '群发邮件')
    await sheet(page).getByRole('button', { name: '确定选择' }).click()
    await waitForScreen(page, '邮件群发')
    expect(await groupMail()).toMatchObject({ type: 'xuanzhong', url: 'center', list: { length: 12 } })
  })

  test('can leave out all companies that got any mail this week', async () => {
    const [a, b, c] = companiesWithMail(3)
    addSentMail([a!, b!], 20)
    addSentMail([a!, c!], 15)
    addSentMail([b!], 2)
    const page = await phone.open('buyer', CENTRE)
    const groupMail = await captureGroupMail(page)
    await ticked(page, 0)
    await cards(page).nth(2).waitFor()
    await press(page, '群发邮件')
    await sheet(page).getByText('发送全部3家公司').waitFor()
    await sheet(page).getByRole('switch').click()
    await sheet(page).getByText('发送全部2家公司').waitFor()
    await press(page, '确定选择')
    await waitForScreen(page, '邮件群发')
    expect(await groupMail()).toMatchObject({ list: [{ id: a!.id }, { id: c!.id }] })

    await page.goBack()
    await cards(page).first().getByRole('checkbox').click()
    await press(page, '群发邮件')
    await sheet(page).getByRole('radio', { name: '发送全部2家公司' }).waitFor()
  })

  test('offers only the companies that were in the list when the user tapped, even if more load meanwhile', async () => {
    addSentMail(companiesWithMail(100), 30)
    companiesWithMail(8).forEach((company, n) => addSentMail([company], 20 - n))
    const page = await phone.open('buyer', CENTRE)
    await expect.poll(() => cards(page).count()).toBe(8)
    const pass = await phone.holdResponse('/epcmail/mail')
    await page.evaluate(() => (document.querySelector('.screen:not(.under) > .page')!.scrollTop = 99_999))
    await press(page, '群发邮件')
    await sheet(page).getByText('发送全部8家公司').waitFor()
    await pass()
    await expect.poll(() => cards(page).count()).toBe(9)
    expect(await sheet(page).getByRole('radio', { name: '发送全部8家公司' }).count()).toBe(1)
  })

  test('can choose random companies from those that got no mail this week', async () => {
    const companies = companiesWithMail(500)
    addSentMail(companies, 20)
    const late = (n: number) => phone.world().now() - (n === 7 ? 2 : 20) * DAY
    const data = companies.map(({ id }, n) => ({ id_company: id, ltm_update: late(n) }))
    const page = await phone.open('buyer', CENTRE)
    const groupMail = await captureGroupMail(page)
    const answers = async () => [
      await sheet(page).getByRole('radio').count(),
      await sheet(page).locator('label.on').textContent(),
    ]
    const ask = async (named: typeof data) => {
      await phone.mockResponse('/epcmail/logs/forsend', { body: { res: 's', data: named } })
      await press(page, '群发邮件')
    }
    await ask(data)
    await sheet(page).getByRole('radio', { name: '随机发送500家公司' }).check()
    await sheet(page).getByRole('switch').click()
    await expect.poll(answers).toEqual([2, expect.stringContaining('随机发送200家公司')])
    await page.goBack()

    await ask(data.slice(0, 100))
    await expect.poll(answers).toEqual([1, expect.stringContaining('随机发送99家公司')])
    await press(page, '确定选择')
    await waitForScreen(page, '邮件群发')
    const list = companies.slice(0, 100).flatMap(({ id }, n) => (n === 7 ? [] : { id }))
    expect(await groupMail()).toMatchObject({ list })
  })

  test('shows which companies got the mail, and lets the user select some of them or write to a single one', async () => {
    const companies = companiesWithMail(30)
    addSentMail(companies, 9)
    const page = await phone.open('buyer', CENTRE)
    const rows = sheet(page).locator('article')
    const [mail] = mailingsOf(phone.world(), phone.world().person('buyer').user.uid)
    for (const [answer, count] of [
      ['取消', 0],
      ['确定', 2],
    ] as const) {
      await card(page, '群发30家公司').locator('h2 button').click()
      await rows.nth(0).getByRole('checkbox').click()
      await rows.nth(3).getByRole('checkbox').click()
      await press(page, answer)
      await sheet(page).waitFor({ state: 'hidden' })
      await ticked(page, count)
    }
    await card(page, '选中2').locator('h2 button').click()
    await expect.poll(() => sheet(page).getByRole('checkbox', { checked: true }).count()).toBe(2)
    await rows.nth(1).getByText(companies[1]!.name).click()
    await waitForScreen(page, '大数据拓客详情')
    await page.goBack()
    await rows.nth(1).getByRole('button', { name: '重发邮件' }).click()
    await waitForScreen(page, '发送邮件')
    await expect.poll(() => asked(`/epcmail/mail/${mail!.id_task}`)).toHaveLength(1)
  })

  test('never selects more than 500 companies, and offers 500 random ones instead of all', async () => {
    const companies = companiesWithMail(501)
    addSentMail(companies.slice(0, 400), 30)
    addSentMail(companies.slice(400), 20)
    const page = await phone.open('buyer', CENTRE)
    await topScreen(page).getByRole('checkbox', { name: '全选' }).click()
    await waitForBanner(page, '单次发送不能超过500条，请选择后发送')
    await card(page, '群发400家公司').getByRole('checkbox').click()
    await ticked(page, 400)
    await card(page, '群发101家公司').getByRole('checkbox').click()
    await waitForBanner(page, '单次发送不能超过500条！')
    await ticked(page, 400)
    await press(page, '群发邮件')
    await sheet(page).getByText('发送选中的400家公司').waitFor()
    await sheet(page).getByRole('radio', { name: '随机发送500家公司' }).waitFor()
    expect(await sheet(page).getByText('发送全部').count()).toBe(0)
  })
})

describe('the statistics of sent mails', () => {
  const total = (page: Page) => topScreen(page).locator('.total b').textContent()
  const chart = (page: Page, title: string) => topScreen(page).locator('section.card', { hasText: title })

  test('show an administrator what his members have sent, by day, month and industry', async () => {
    const page = await phone.open('seller', FIGURES)
    const ranks = chart(page, '月员工发邮件排行').locator('.row b')
    await ranks.first().waitFor()
    const counts = (await ranks.allTextContents()).map(parseFloat)
    expect(counts).toEqual([...counts].sort((a, b) => b - a))
    const all = counts.reduce((sum, count) => sum + count, 0)
    expect(Number(await total(page))).toBe(all)
    await chart(page, '月邮件统计')
      .getByRole('button', { name: new RegExp(` ${all}封邮件$`) })
      .waitFor()

    // The chart by day can be limited to one member. Choosing another month shows all members again.
    const days = chart(page, '日邮件统计')
    const sum = async () =>
      (await days.locator('.bars b').allTextContents()).reduce((before, count) => before + Number(count), 0)
    expect(await sum()).toBe(all)
    const best = (await chart(page, '月员工发邮件排行').locator('.row span').nth(1).textContent())!
    await days.getByRole('button', { name: '全部' }).click()
    await sheet(page).getByRole('button', { name: best }).click()
    await expect.poll(sum).toBe(counts[0])
    await topScreen(page).locator('.total button').click()
    await sheet(page).getByRole('button').nth(1).click()
    await days.getByRole('button', { name: '全部' }).waitFor()
    await expect.poll(async () => (await sum()) === Number(await total(page))).toBe(true)
  })

  test('count a mail on the day on which it was sent, in every time zone', async () => {
    addSentMail(companiesWithMail(1), 0)
    const [count] = companiesWithMail(1).map(addressCountOf)
    for (const timezoneId of ['Asia/Shanghai', 'Pacific/Honolulu']) {
      const page = await phone.open('buyer', FIGURES, { timezoneId })
      const today = chart(page, '日邮件统计').locator('.bars button').last()
      await expect.poll(() => today.locator('b').textContent()).toBe(String(count))
    }
  })

  test('show other members only their own mails, and no number that failed to load', async () => {
    await phone.mockResponse('/epcmail/count/day/*', { drop: true })
    await phone.mockResponse('/epcmail/count/prod/*', { drop: true })
    const page = await phone.open('colleague', FIGURES)
    await topScreen(page).getByText('加载失败').waitFor()
    expect(await total(page)).toBe('-')
    await press(page, '重新加载')
    await press(page, '加载失败，点击重试')
    const industries = chart(page, '按群发行业邮件统计').locator('.bars button')
    await industries.first().waitFor()
    await industries.first().click()
    await expect.poll(() => industries.first().locator('b').isVisible()).toBe(true)
    expect(await topScreen(page).getByRole('button', { name: '全部' }).count()).toBe(0)
    expect(await topScreen(page).getByText('月员工发邮件排行').count()).toBe(0)
    expect(await phone.requestsTo('/epcmail/count/day/user/')).toHaveLength(2)
  })
})
