/*
 * Drives the app in a browser page to check what a user can do with an answer (read, rate,
 * correct, look up suppliers) and how the beans that pay for answers are bought and invoiced.
 * Tests get their pages from the shared phone, script some of the sandbox's replies, act through
 * visible labels and roles, and often compare the requests that arrived. A mocked or held reply
 * must be set up before the action that triggers its request. The WeChat outcome stays in force
 * until a test sets another.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { loseResponse, usePhone } from './phone'

const phone = usePhone()
const clipboard = { permissions: ['clipboard-read', 'clipboard-write'] }

/**
 * Returns once the history dialog is hidden, because an open dialog would still cover the
 * conversation that the caller wants to use. The title matches as a substring, so part of a row's
 * name is enough.
 */
async function openTalk(page: Page, title: string): Promise<void> {
  await page.getByLabel('历史记录').first().click()
  await page.getByRole('button', { name: title }).click()
  await page.getByRole('dialog', { name: '历史记录' }).waitFor({ state: 'hidden' })
}
/** Sets how WeChat responds from now on: "ok", "cancel" or "fail". */
const wechat = (outcome: string) => phone.ask('/sandbox/wechat', { outcome })

test("markup in an answer can't run scripts, and its links lead only to web addresses", async () => {
  // Mixes raw HTML, Markdown links, a citation mark, an image and a formula with a link, so that
  // one answer tries several ways to get a script or a foreign scheme into the page.
  const text = `<img src=x onerror="window.hurt=1"> <a href="javascript:window.hurt=2">按</a> 见[1](javascript:hurt) [2](data:text/html,x)
[3](http://datasheet.kalvo.example/a.pdf)[citation:4] ![图](data:image/gif;base64,R0lGODlhAQABAAAAACw=) $\\href{javascript:hurt}{x}$`
  const run = {
    run_id: 'r1',
    status: 'success',
    last_ai_message: text,
    events: [{ id: 'm1', event_type: 'text_message_content', content: text }],
    products: [{ product_number: 'X', manufacturer: 'Y', datasheet_url: 'javascript:window.hurt=3' }],
  }
  const page = await phone.open('buyer')
  await phone.mockResponse('/api/agent/chat/session', { body: { res: 's', data: { code: 200, data: [run] } } })
  await openTalk(page, 'CH340G 和 CH340C')
  const answer = page.locator('.md')
  await answer.locator('.katex').waitFor()
  // Of all the links in the text, one remains, and its http address has become https.
  expect(await answer.locator('a').evaluateAll((links) => links.map((link) => link.getAttribute('href')))).toEqual([
    'https://datasheet.kalvo.example/a.pdf',
  ])
  expect(await answer.locator('img').count()).toBe(1)
  expect(await answer.textContent()).not.toContain('citation')
  await page.getByRole('button', { name: '条产品信息' }).click()
  await page.getByRole('dialog', { name: '产品信息' }).getByText('暂无').waitFor()
  // Comes last, so it also covers the product dialog, whose datasheet address is a script too.
  // Testing for the key catches an assignment of any value.
  expect(await page.evaluate(() => 'hurt' in window)).toBe(false)
})

test('a formula that could freeze the phone is shown as its source text', async () => {
  // Short sources can expand enormously: 90 uses of a macro that holds 1,000 characters make
  // 90,000. The first three sources do this through \\def, \\newcommand and the macro behind
  // \\tag, while the fourth nests 250 accents.
  const much = 'x'.repeat(1_000)
  const sources = [
    `\\def\\a{${much}}${'\\a '.repeat(90)}`,
    `\\newcommand{\\a}{${much}}${'\\a '.repeat(90)}`,
    `\\tag{${much}}${'\\df@tag '.repeat(90)}`,
    `${'\\hat{'.repeat(250)}x${'}'.repeat(250)}`,
    `\\begin{aligned}${'\\dfrac{a}{b} &\\ne \\text{if } \\sin x \\\\'.repeat(40)}\\end{aligned}`, // harmless, so it is drawn
  ]
  // In the template, the first two dollar signs are literal and the third opens the placeholder,
  // so each source ends up between a pair of $$.
  const content = sources.map((source) => `$$${source}$$`).join('\n\n')
  const run = { run_id: 'r', status: 'success', events: [{ id: 'a', event_type: 'text_message_content', content }] }
  const page = await phone.open('buyer')
  await phone.mockResponse('/api/agent/chat/session', { body: { res: 's', data: { code: 200, data: [run] } } })
  await openTalk(page, 'CH340G 和 CH340C')
  const formulas = page.locator('[data-formula].drawn')
  // Refused formulas get the class drawn as well, so waiting for all five ensures that the texts
  // read next are final.
  await expect.poll(() => formulas.count()).toBe(sources.length)
  expect((await formulas.allTextContents()).slice(0, -1)).toEqual(sources.slice(0, -1))
  // The single KaTeX element belongs to the harmless last formula, which shows that the limits
  // don't reject ordinary long ones.
  expect(await formulas.locator('.katex').count()).toBe(1)
})

test("an answer of the assistant can be rated only once, but a rating that the server refused doesn't count", async () => {
  const page = await phone.open('buyer')
  await openTalk(page, 'CH340G 和 CH340C')
  const [like, dislike] = [page.getByLabel('赞'), page.getByLabel('踩')]
  await phone.mockResponse('/api/agent/chat/vote', { body: { res: 'f', msg: '暂时不能评价' } })
  await like.click()
  await page.getByText('暂时不能评价').waitFor()
  await page.waitForTimeout(600)

  await dislike.click()
  const form = page.getByRole('dialog', { name: '反馈' })
  await form.getByRole('button', { name: '其他' }).click()
  await form.getByRole('button', { name: '提交' }).click()
  // The reason 其他 needs a text, so this first submit is refused and leaves the form open for the
  // second.
  await page.getByText('请填写反馈内容！').waitFor()
  await form.getByLabel('反馈内容').fill('方向反了')
  await form.getByRole('button', { name: '提交' }).click()
  await like.waitFor({ state: 'hidden' })
  await dislike.click()
  await page.getByText('已经操作过了，请勿重复操作').waitFor()
  // The refused like is recorded too, but the last tap on 踩 adds nothing, so two entries remain. A
  // like is sent as the string '0' and a dislike as the number 1, and toEqual tells these types
  // apart.
  const votes = await phone.requestsTo('/api/agent/chat/vote')
  expect(votes.map(({ body }) => [body.vote_status, body.vote_reason, body.vote_other_content])).toEqual([
    ['0', null, ''],
    [1, 'other', '方向反了'],
  ])
})

test('a source of an answer opens at the chosen attachment, and the user can send a correction of its text', async () => {
  const page = await phone.open('buyer', '', clipboard)
  await openTalk(page, 'STM32F103C8T6 国产替代')
  await page.getByRole('button', { name: '篇参考资料' }).click()
  await page.getByRole('button', { name: 'GD32F103xx 数据手册 附件2' }).click()
  await page.getByRole('button', { name: '附件2', pressed: true }).waitFor()
  await page.getByRole('button', { name: '复制' }).click()
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/^零等待区内/)

  await page.getByRole('button', { name: '我的纠错' }).click()
  const sheet = page.getByRole('dialog', { name: '我的纠错' })
  const entry = sheet.getByPlaceholder('请针对选中文段提交纠错评论')
  await entry.fill('  ')
  await sheet.getByRole('button', { name: '发送' }).click()
  await page.getByText('纠错内容不能为空').waitFor()
  await entry.fill(' 等待周期不对')
  // From here on, the reply to a correction is lost. The entry must still appear as 审核中, and the
  // double click must not store it twice.
  await page.route('**/agent/document/annotation', loseResponse)
  await sheet.getByRole('button', { name: '发送' }).dblclick()
  await sheet.getByText('审核中').waitFor()
  const [sent, ...more] = await phone.requestsTo('/api/agent/document/annotation')
  expect(more).toEqual([])
  // Blank text was refused above, but the leading space of a real correction is sent unchanged.
  expect(sent!.body).toMatchObject({
    raw_content: ' 等待周期不对',
    paragraph_id: 'gd32-flash',
    position: { start: 190, end: 260, type: 'table' },
  })
  await sheet.getByLabel('删除').click()
  // The control in the sheet is labelled 删除 as well, so last() picks the button that comes latest
  // in the page, which confirms the deletion.
  await page.getByRole('button', { name: '删除', exact: true }).last().click()
  await sheet.getByText('暂无数据').waitFor()
})

test('the user can see suppliers of the part numbers in an answer, and a tap on a supplier opens his goods', async () => {
  const page = await phone.open('buyer')
  // One list per part number, with zero, one and two suppliers. Three part numbers are expected
  // below, so a part without suppliers is still shown.
  const list = [[], [{ id: 7, company_name: '甲公司' }], [1, 2].map((id) => ({ id, company_name: `乙公司${id}` }))]
  await phone.mockResponse('/api/goods/ai', { body: { res: 's', data: { list } } })
  await openTalk(page, 'STM32F103C8T6 国产替代')
  await page.getByRole('button', { name: '猜你喜欢' }).click()
  const sheet = page.getByRole('dialog', { name: '猜你喜欢' })
  await sheet.getByText('乙公司1').waitFor()
  expect(await sheet.locator('.part').allTextContents()).toEqual(['APM32F103C8T6', 'STM32F103C8T6', 'GD32F103C8T6'])
  await sheet.getByRole('button', { name: '甲公司' }).click()
  // The tap returns before the next screen has asked for its data, hence the polling.
  await expect.poll(async () => (await phone.requestsTo('/anon/ic/')).length).toBeGreaterThan(0)
})

test("the assistant's beans are paid for only once, and the invoice for them is requested only once", async () => {
  await phone.mockResponse('/api/balance/get', { drop: true }) // the app retries this
  const page = await phone.open('buyer', '/subPages/views/aiQA/tradeDetail')
  await page.getByText('1,280').waitFor()
  await page.getByRole('button', { name: '充值Kalvo豆' }).click()
  const pay = async () => {
    await page.getByRole('button', { name: '立即充值' }).first().click()
    await page.getByRole('button', { name: '微信支付' }).click()
  }
  await wechat('fail')
  await pay()
  await page.getByText('支付失败').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await wechat('ok')
  await phone.mockResponse('/api/wechat/pay/getapp', { body: { res: 'f', msg: '支付通道维护中' } })
  await pay()
  await page.getByText('支付通道维护中').waitFor()
  await page.getByRole('button', { name: '确定' }).click()

  // Keeps the payment pending, so that the disabled button can be observed. Without this, the
  // reply could arrive before the check.
  const pass = await phone.holdResponse('/api/payment/create')
  await pay()
  expect(await page.getByRole('button', { name: '立即充值' }).first().isDisabled()).toBe(true)
  await pass()
  await page.getByRole('button', { name: '查看我的Kalvo豆' }).click()
  // Three attempts were made, but the first two failed. The balance grows from 1,280 by 100, so
  // the failures added nothing.
  await page.getByText('1,380').waitFor()
  const [, last] = await phone.requestsTo('/api/wechat/pay/getapp')
  expect(last!.body).toMatchObject({ body: 'AI充值', total_fee: 9.9 })

  await page.getByRole('button', { name: '申请开票' }).first().click()
  await page.getByText('9.9元').waitFor()
  const submit = page.getByRole('button', { name: '提交电子发票' })
  await submit.click()
  await page.getByPlaceholder('请填写详细地址').waitFor()
  // Entered before the switch to 个人/非企业. The invoice details show this number at the end, so the
  // switch must not discard it.
  await page.getByLabel('纳税人识别号').fill('9144')
  await page.getByRole('radio', { name: '个人/非企业' }).click()
  await page.getByLabel('发票抬头').fill('林晓航')
  await page.getByLabel('电话').fill('1')
  await page.getByLabel('地址').fill('深圳')
  // The service's reply is lost, yet the app must report success and keep the button disabled, or
  // the user could request a second invoice.
  await page.route('**/tax/create', loseResponse)
  await submit.click()
  await page.getByText('操作成功').waitFor()
  expect(await submit.isDisabled()).toBe(true)
  await page.getByRole('button', { name: '发票详情' }).click()
  const detail = page.getByRole('dialog', { name: '发票详情' })
  await detail.getByText('9144').waitFor()

  await page.goBack()
  await detail.waitFor({ state: 'hidden' })
  await page.goBack() // leaves the invoice list, which has replaced the form
  await page.getByText('开票中').waitFor()
  await page.getByText('KalvoAI提问').last().scrollIntoViewIfNeeded()
  // A y above 0 means that the heading is still on the screen after scrolling to the last record.
  expect((await page.getByRole('heading', { name: '我的Kalvo豆', level: 1 }).boundingBox())!.y).toBeGreaterThan(0)
  await page.getByRole('button', { name: '全部' }).click()
  await page.getByRole('button', { name: '未开票' }).click()
  expect(await page.getByRole('button', { name: '申请开票' }).count()).toBe(2)
})

test('the button that buys beans for the first time is disabled until the price is loaded', async () => {
  const page = await phone.open('buyer')
  await wechat('ok')
  await page.getByText('IC选型').waitFor()
  await phone.mockResponse('/api/balance/get', { body: { balance: 0, freeTimes: 0 }, times: 0 })
  // Holding the price list keeps the offer in its unfinished state until pass() is called.
  const pass = await phone.holdResponse('/api/payment/set/meals')
  await page.getByLabel('提问').fill('LM358')
  await page.getByLabel('发送').click()
  const offer = page.getByRole('button', { name: '立即充值体验' })
  await offer.waitFor()
  expect(await offer.isDisabled()).toBe(true)
  await pass()
  await offer.click()
  await page.getByRole('button', { name: '微信支付' }).click()
  await page.getByText('充值成功').waitFor()
  // toEqual allows no further fields, so the request names just the chosen package, without a
  // price.
  expect((await phone.requestsTo('/api/payment/create'))[0]!.body).toEqual({ paySetMealId: 'p9' })
})
