import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { mailingsOf, templatesOf } from '../sandbox/prospecting/mail_data'
import { addressCountOf, prospects } from '../sandbox/prospecting/prospects'
import { holderOf, purseOf } from '../sandbox/world/purses'
import { screens } from '../src/prospecting/screens'
import { testEveryScreen } from './every_screen'
import {
  fillByPlaceholder,
  loseResponse,
  press,
  type ReceivedRequest,
  topScreen,
  usePhone,
  waitForApp,
  waitForBanner,
  waitForScreen,
} from './phone'

const phone = usePhone()
const SEARCH = '/moduleIC/pages/expand/expand_search'
const GROUP = '/subPages/views/ai_personal/group_email'
const SINGLE = '/subPages/views/ai_personal/send_email'
const TEMPLATES = '/subPages/views/ai_personal/mail_template_list'
const TEMPLATE = '/subPages/views/ai_personal/mail_template'

const dialog = (page: Page, text: string) => page.locator('.van-dialog', { hasText: text })
const answer = async (page: Page, text: string, name: string) => {
  await dialog(page, text).waitFor()
  await dialog(page, text).getByRole('button', { name }).click()
}
const person = (as: string) => phone.world().person(as)
const coins = (as: string) => purseOf(phone.world(), holderOf(person(as))).coins
const sent = (as: string) => mailingsOf(phone.world(), person(as).user.uid)
const company = (id: number) => phone.world().data(prospects).get(id)!
const goTo = (page: Page, address: string) => page.evaluate((hash) => (location.hash = hash), address)

const LETTER = { subject: '现货 STM32F103C8T6', body: '您好：\n电压<5V，电流>2A，欢迎询价。' }
const write = (page: Page) => fillByPlaceholder(page, { 请输入邮件标题: LETTER.subject, 请输入邮件内容: LETTER.body })

/** Opens the screen for group mails. `record` contains the recipients, which other screens pass through the storage. */
async function writeTo(as: string, record: object): Promise<Page> {
  const page = await phone.open(as, '/gallery')
  await page.evaluate((text) => {
    const own = Object.keys(localStorage).find((key) => key.endsWith('userkey'))!
    localStorage.setItem(own.replace('userkey', 'expand_group_email_linshi_data'), text)
  }, JSON.stringify(record))
  await goTo(page, GROUP)
  await waitForScreen(page, '邮件群发')
  return page
}

testEveryScreen(
  phone,
  Object.keys(screens).filter((path) => [GROUP, SINGLE, TEMPLATES, TEMPLATE].includes(path)),
  { [SINGLE]: 'id=70001&id_mail=1', [TEMPLATE]: 'id=1' },
)

test('the selected companies get one mail each, at the price that was shown', async () => {
  const page = await phone.open('seller', SEARCH)
  const cards = topScreen(page).locator('article')
  for (const n of [0, 1, 2]) await cards.nth(n).getByRole('checkbox').click()
  await press(page, '群发邮件')
  await page.getByRole('button', { name: '确定选择' }).click()
  await waitForScreen(page, '邮件群发')

  const ids = [70001, 70002, 70003]
  const mails = ids.reduce((sum, id) => sum + addressCountOf(company(id)), 0)
  await topScreen(page).getByText('发送3家公司').waitFor()
  await topScreen(page)
    .getByText(`${company(70001).name.slice(0, 9)}...等${mails}封邮件`)
    .waitFor()
  await topScreen(page)
    .getByText(`¥${(mails * 0.05).toFixed(2)}`)
    .waitFor()

  const [before, money] = [sent('seller').length, coins('seller').money]
  await press(page, '发送邮件')
  await waitForBanner(page, '邮件标题不能为空')
  await write(page)
  const send = await topScreen(page).getByRole('button', { name: '发送邮件' }).boundingBox()
  for (const pause of [0, 50, 300, 1_000]) {
    await page.waitForTimeout(pause)
    await page.mouse.click(send!.x + 50, send!.y + 20)
  }
  await waitForScreen(page, '邮件中心')
  expect(await phone.requestsTo('/epcmail/send/')).toHaveLength(1)
  expect(sent('seller')).toHaveLength(before + 1)
  expect(sent('seller')[0]).toMatchObject({ ...LETTER, prod: '' })
  expect(sent('seller')[0]!.to.map((one) => one.company.id)).toEqual(ids)
  expect(coins('seller').money).toBe(money - mails * 50)
})

test('a mail to random companies of an industry goes to those that the search found, and only sent mails are charged', async () => {
  const page = await phone.open('seller', `${SEARCH}?prod_1=${encodeURIComponent('照明')}`)
  await topScreen(page).locator('article').first().waitFor()
  const found = [...phone.world().data(prospects).values()].filter(({ prod_1 }) => prod_1 === '照明')
  await press(page, '群发邮件')
  await page.getByRole('button', { name: '确定选择' }).click()
  await topScreen(page).getByText(`共发送${found.length}家公司`).waitFor()
  await write(page)
  const { money } = coins('seller')
  await press(page, '发送邮件')
  await waitForScreen(page, '邮件中心')
  const [request] = await phone.requestsTo('/epcmail/send/mail/random')
  expect(request!.body).toEqual({ ...LETTER, prod_1: '照明', prod_2: '', total: found.length, hasSend: false })
  const reached = found.filter(addressCountOf).length
  expect([sent('seller')[0]!.to.length, money - coins('seller').money]).toEqual([reached, reached * 50])
})

test.each([
  ['a province', { state_1: '440000' }],
  ['a city', { state_2: '440300' }],
  ['a district', { id_division: '440305' }],
])('a mail to random companies from %s goes to no companies from elsewhere', async (_, region) => {
  const page = await writeTo('seller', { list: [], type: 'suiji', num: 10, prod_1: '', prod_2: '', ...region })
  await write(page)
  await press(page, '发送邮件')
  await waitForScreen(page, '邮件中心')
  const [{ body }] = (await phone.requestsTo('/epcmail/send/mail/random')) as [ReceivedRequest]
  expect(body).toMatchObject({ total: 10, ...region })
})

test('no company gets a mail twice, and no mail is sent at a price that was not shown', async () => {
  await phone.mockResponse('/epc/get/70001', { drop: true, times: 2 })
  const pass = await phone.holdResponse('/epc/get/70003')
  const list = [70001, 70002, 70003, 70001].map((id) => ({ id }))
  const page = await writeTo('seller', { list, prod_2: '电子锁', url: 'center' })
  await waitForBanner(page, '已为您合并重复公司')
  await write(page)
  expect(await topScreen(page).getByRole('button', { name: '发送邮件' }).isDisabled()).toBe(true)
  await pass()
  await topScreen(page).getByText('1家公司的邮箱数未能统计').waitFor()
  await topScreen(page).getByText('发送2家公司').waitFor()
  const named = (id: number) =>
    topScreen(page)
      .getByText(`${company(id).name.slice(0, 9)}...等`)
      .waitFor()
  await named(70002) // the first company is left out, because its addresses weren't counted
  await topScreen(page).getByRole('button', { name: '点击重试' }).click()
  await topScreen(page).getByText('发送3家公司').waitFor()
  await named(70001)
  await press(page, '发送邮件')
  await waitForScreen(page, '邮件中心')
  const [request] = await phone.requestsTo('/epcmail/send/mail/1')
  expect(request!.body).toEqual({ ...LETTER, companyIds: [70001, 70002, 70003], prod: '电子锁' })
})

test('a mail to one company goes only to the contacts that the user has selected', async () => {
  const { epcContacts, name } = company(70005)
  const known = epcContacts.filter(({ email }) => email)
  const page = await phone.open('seller', `${SINGLE}?id_epc=70005&id_personal=${known[1]!.id}`)
  await topScreen(page).getByText(name).waitFor()
  await topScreen(page).getByRole('button', { name: '移除采购2' }).waitFor()
  await topScreen(page).getByText('¥0.05').waitFor()

  const all = topScreen(page).getByRole('checkbox', { name: '全选收件人' })
  await all.click()
  await topScreen(page).getByText(`共${known.length}封邮件`).waitFor()
  await press(page, '移除采购1')
  expect(await all.getAttribute('aria-checked')).toBe('false')
  await press(page, '清空收件人')
  await write(page)
  await press(page, '发送邮件')
  await waitForBanner(page, '请选择收件人')
  await press(page, '采购3')
  await press(page, '采购1')
  await press(page, '采购1')

  await press(page, '收藏客户')
  await waitForBanner(page, '收藏成功！')
  await press(page, '发送邮件')
  await waitForScreen(page, '邮件中心')
  const [request] = await phone.requestsTo('/epcmail/send/mail/2')
  const ids_contact = [known[2]!.id, known[0]!.id]
  expect(request!.body).toEqual({ ...LETTER, id_company_recv: '70005', ids_contact, prod: '' })
})

test("the text of a refused mail stays in the form, and a mail whose response got lost isn't sent twice", async () => {
  await phone.mockResponse('/epcmail/mail/*', { drop: true, times: 2 })
  const page = await phone.open('seller', `${SINGLE}?id=70005&id_mail=${sent('seller')[0]!.id_task}`)
  await topScreen(page).getByText('上次的邮件加载失败').waitFor()
  await press(page, '采购1')
  await write(page)
  // The former mail loads late. It must not replace the text that the user has written meanwhile.
  await topScreen(page).getByText('上次的邮件加载失败').waitFor({ state: 'detached' })
  await phone.mockResponse('/epcmail/send/mail/2', { body: { res: 'f', msg: '内容含有违禁词' } })
  await press(page, '发送邮件')
  await waitForBanner(page, '内容含有违禁词')
  expect(await topScreen(page).getByPlaceholder('请输入邮件标题').inputValue()).toBe(LETTER.subject)

  // The mail is sent, but its response gets lost, and so do the checks after it.
  const there = sent('seller').length
  await page.route('**/epcmail/send/mail/2', async (route) => {
    await page.route('**/epcmail/mail', (look) => look.abort())
    await loseResponse(route)
  })
  await press(page, '发送邮件')
  await waitForBanner(page, '邮件可能已经发出')
  await press(page, '发送邮件')
  await page.getByText('正在发送...').waitFor()
  await page.getByText('正在发送...').waitFor({ state: 'detached' })
  expect(sent('seller')).toHaveLength(there + 1)

  // Even after an app restart, on a new screen, the app recognises that this mail has already been sent.
  await page.unrouteAll()
  await page.goto('about:blank')
  await page.goBack()
  await waitForApp(page)
  await goTo(page, `${SINGLE}?id=70005`)
  await press(page, '采购1')
  await write(page)
  await press(page, '发送邮件')
  await page.getByText('上一封邮件已经发出，本次没有重复发送').waitFor()
  await waitForScreen(page, '邮件中心')
  expect(sent('seller')).toHaveLength(there + 1)
})

test("a mail that is still being sent isn't sent a second time if the user opens the form again", async () => {
  const send = async (page: Page) => {
    await goTo(page, `${SINGLE}?id=70005`)
    await topScreen(page).getByText(company(70005).name).waitFor()
    await topScreen(page).getByRole('checkbox', { name: '全选收件人' }).click()
    await write(page)
    await press(page, '发送邮件')
  }
  const page = await phone.open('seller', TEMPLATES)
  const pass = await phone.holdResponse('/epcmail/send/mail/2')
  await send(page)
  await page.getByText('正在发送...').waitFor()
  await page.goBack() // closes only the loading indicator
  const locked = topScreen(page).getByRole('button', { name: '移除采购1' }).click({ timeout: 500 })
  await expect(locked).rejects.toThrow('Timeout')
  await send(page)
  await pass()
  await page.getByText('本次没有重复发送').waitFor()
  expect(await phone.requestsTo('/epcmail/send/')).toHaveLength(1)
})

test('a warning appears if a pasted text is too long and loses its end', async () => {
  const page = await phone.open('seller', TEMPLATE)
  await topScreen(page).getByPlaceholder('请输入邮件内容').focus()
  await page.keyboard.insertText('型号\t数量\nLM2596\t<5000\n'.repeat(40))
  expect(await topScreen(page).locator('.banner').count()).toBe(0)
  await page.keyboard.insertText('型号\t数量\nLM2596\t<5000\n'.repeat(40))
  await waitForBanner(page, '最多1000个字，超出的部分未能填入')
})

test('a user who leaves before his mail is sent has sent none; one who leaves later learns that it was sent', async () => {
  const page = await phone.open('seller', TEMPLATES)
  const known = await phone.holdResponse('/company/balance/check')
  await goTo(page, `${SINGLE}?id=70005`)
  await press(page, '采购1')
  await write(page)
  await press(page, '发送邮件')
  await page.goBack() // closes only the loading indicator
  await page.goBack()
  await waitForScreen(page, '邮件模板')
  await known()
  await page.waitForTimeout(500)
  expect(await phone.requestsTo('/epcmail/send/')).toEqual([])

  await goTo(page, `${SINGLE}?id=70005`)
  await press(page, '采购1')
  await write(page)
  const pass = await phone.holdResponse('/epcmail/send/mail/2')
  await press(page, '发送邮件')
  await expect.poll(() => phone.requestsTo('/epcmail/send/')).toHaveLength(1)
  await page.goBack()
  await page.goBack()
  await waitForScreen(page, '邮件模板')
  await pass()
  await page.getByText('邮件已发送').waitFor()
  await page.getByText('发送成功...').waitFor({ state: 'hidden' })
  await waitForScreen(page, '邮件模板')
})

test('a user with too few coins can buy some, and then returns to his mail', async () => {
  coins('shopkeeper').money = 50 // enough for one mail
  const page = await phone.open('shopkeeper', `${SINGLE}?id=70005`)
  await press(page, '采购1')
  await press(page, '采购2')
  await write(page)
  await press(page, '发送邮件')
  await answer(page, '您的余额不足，是否前往充值', '确定')
  await waitForScreen(page, '余额充值')
  await phone.ask('/sandbox/wechat', { outcome: 'ok' })
  await topScreen(page).getByRole('button', { name: '立即充值' }).first().click()
  await press(page, '微信支付')
  await waitForScreen(page, '充值成功')
  await waitForScreen(page, '发送邮件')
  await press(page, '发送邮件')
  await waitForScreen(page, '邮件中心')
  expect(coins('shopkeeper').money).toBe(50 + 100_000 - 100)
})

test('a member who has too few company coins to send a mail is first asked to transfer his own coins to the company', async () => {
  const page = await phone.open('colleague', `${SINGLE}?id=70005`)
  await press(page, '采购1')
  await write(page)
  await press(page, '发送邮件')
  await answer(page, '您个人Kalvo币余额待处理，点击查看', '查看')
  await waitForScreen(page, '个人账户余额')
  await press(page, '合并为公司Kalvo币余额')
  await answer(page, '是否确认将该余额与公司合并？', '确定')
  await waitForBanner(page, '合并成功')
  await page.waitForTimeout(2_500)
  await page.goBack()
  await press(page, '发送邮件')
  await waitForScreen(page, '邮件中心')
  expect(coins('colleague').money).toBe(8_400 - 50)
})

test('a mail template can be created, used for a mail, changed and deleted', async () => {
  const page = await phone.open('buyer', TEMPLATES)
  await topScreen(page).getByText('您还没有添加模板哦~').waitFor()
  await press(page, '增加模板')
  await waitForScreen(page, '编辑模板')
  await press(page, '保存模板')
  await waitForBanner(page, '邮件标题不能为空！')
  await topScreen(page).getByPlaceholder('请输入邮件标题').and(page.locator('[aria-invalid=true]')).waitFor()
  await page.route('**/epcmail/add/template', loseResponse, { times: 1 }) // the template is saved nevertheless
  await fillByPlaceholder(page, { 请输入邮件标题: '年底清仓😀，现货供应STM32F103', 请输入邮件内容: '电压≥3.3V™' })
  await topScreen(page).getByRole('button', { name: '保存模板' }).dblclick()
  await waitForBanner(page, '保存成功！')
  await waitForScreen(page, '邮件模板')
  await topScreen(page).getByText('年底清仓，现货供应STM32F1...').waitFor()
  expect(templatesOf(phone.world(), person('buyer'))).toMatchObject([{ body: '电压≥3.3V' }])

  await goTo(page, `${SINGLE}?id=70005`)
  await press(page, '邮件模板')
  await page.getByRole('button', { name: '选择模板' }).click()
  await expect.poll(() => topScreen(page).getByPlaceholder('请输入邮件内容').inputValue()).toBe('电压≥3.3V')
  for (const count of [2, 3]) {
    await press(page, '设为模板')
    await expect.poll(() => templatesOf(phone.world(), person('buyer')).length).toBe(count)
  }
  await topScreen(page).getByRole('button', { name: '设为模板' }).waitFor({ state: 'hidden' })

  await press(page, '邮件模板')
  await page.getByRole('radio').nth(1).click()
  const read = page.waitForResponse('**/epcmail/templates')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange'))) // as on return from another app
  await read
  await page.getByRole('button', { name: '编辑模板' }).click()
  await waitForScreen(page, '编辑模板')
  await fillByPlaceholder(page, { 请输入邮件标题: '新标题' })
  await press(page, '保存模板')
  await waitForScreen(page, '发送邮件')
  expect(templatesOf(phone.world(), person('buyer'))[1]!.subject).toBe('新标题')
  await page.goBack()
  await waitForScreen(page, '邮件模板')
  await expect.poll(() => topScreen(page).getByRole('button', { name: '增加模板' }).isDisabled()).toBe(true)
  await topScreen(page).getByText('新标题').click()
  await press(page, '删除模板')
  await answer(page, '是否删除该模板？', '确定')
  await waitForBanner(page, '删除成功!')
  await waitForScreen(page, '邮件模板')
  await expect.poll(() => topScreen(page).getByRole('button', { name: '增加模板' }).isEnabled()).toBe(true)
  expect(await topScreen(page).getByText('新标题').count()).toBe(0)
})
