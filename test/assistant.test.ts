/*
 * Plays through conversations with the assistant: asking, clarifying, stopping, reconnecting,
 * sharing, deleting and changing users. A test typically opens a page from the shared phone, sends
 * a question with ask, waits for a sign that the answer has begun, and then lets finishAnswer move
 * the sandbox's clock so that the next poll brings the rest. Many tests hold, delay or drop a
 * reply at a chosen moment to force an order of events that is rare in practice. The recorded
 * requests then show what reached the service, and the page shows what the user is left with.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { screens } from '../src/assistant/screens'
import { testEveryScreen } from './every_screen'
import { answerDialog, loseResponse, usePhone, waitForScreen } from './phone'

const phone = usePhone()
// Passes on the keys of the screens table, so a screen added there is handed to the shared tests
// without a change here.
testEveryScreen(phone, Object.keys(screens))

/**
 * Returns right after the tap, without waiting for the question to be accepted. Callers must wait
 * for a sign such as 停止 before they rely on a running answer.
 */
async function ask(page: Page, question: string): Promise<void> {
  await page.getByLabel('提问').fill(question)
  await page.getByLabel('发送').click()
}
/** Taps a control twice, like a user who isn't sure that the first tap worked. */
async function tapTwice(page: Page, control: Locator): Promise<void> {
  // The position is measured once, before the first tap. The second tap therefore lands on the
  // same spot even if another control has taken its place by then, as a real finger would. Two
  // locator taps would look up the control again and miss this case.
  const { x, y, width, height } = (await control.boundingBox())!
  // The pause after the second tap gives an unwanted effect time to happen before the caller
  // checks for it.
  for (const wait of [300, 300]) {
    await page.touchscreen.tap(x + width / 2, y + height / 2)
    await page.waitForTimeout(wait)
  }
}
/** Waits until an answer has begun. On a busy machine, the assistant may already have finished thinking by then. */
const waitForThinking = (page: Page) =>
  page
    .getByText(/正在思考|已完成思考/)
    .last()
    .waitFor()
/** Completes the current answer in the sandbox. The app gets it with its next poll. */
const finishAnswer = () => phone.ask('/sandbox/clock', { advance: 60_000 })

async function openTalk(page: Page, title: string): Promise<void> {
  await page.getByLabel('历史记录').first().click()
  await page.getByRole('button', { name: title }).click()
  await page.getByRole('dialog', { name: '历史记录' }).waitFor({ state: 'hidden' })
}

test('a question can contain a picture and quote another conversation, and its answer suggests the next question', async () => {
  const page = await phone.open('buyer')
  await page.getByLabel('添加').click()
  // The wait for the file chooser must begin before the click, or the event could fire unheard.
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByText('图片', { exact: true }).click(),
  ])
  const png = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
  await chooser.setFiles({ name: 'board.v2.png', mimeType: 'image/png', buffer: Buffer.from(png, 'base64') })
  await page.getByLabel('移除图片').waitFor()
  await page.getByLabel('添加').click()
  await page.getByText('聊天引用').click()
  await page.getByRole('button', { name: '工控主板 BOM' }).click()
  await page.getByLabel('移除引用').waitFor()

  // The leading space is deliberate: the request below must contain the text exactly as typed.
  await ask(page, ' 这颗能换成更便宜的吗？')
  await page.getByLabel('停止').waitFor()
  await finishAnswer()
  await page.getByText('条产品信息（免费查看）').waitFor()
  await page.getByRole('button', { name: 'LM358DR 和 LM358DT 能互换吗？' }).click()
  // Tapping a suggestion puts it into the field, where the user can still edit it.
  expect(await page.getByLabel('提问').inputValue()).toBe('LM358DR 和 LM358DT 能互换吗？')

  const [upload] = await phone.requestsTo('/api/agent/upload/file/app/')
  const [asked] = await phone.requestsTo('/api/agent/app/ask')
  // toEqual also rejects extra fields. The session id must equal the last part of the upload's
  // path, which ties the picture and the question to the same conversation.
  expect(asked!.body).toEqual({
    messages: ' 这颗能换成更便宜的吗？',
    session_id: upload!.path.split('/').at(-1),
    model: '1',
    chat_source: 'APP',
    files: [{ id: expect.stringMatching(/^\d+$/) }],
    reference_thread_ids: [expect.stringMatching(/^\w{8}(-\w{4}){3}-\w{12}$/)],
    reasoning_effort: 'low',
    disable_clarification: 0,
  })
  expect(upload!.body.content_type).toBe('image/jpg')
  // The upload needs a session before the question is sent, and the question must reuse it instead
  // of creating a second one.
  expect(await phone.requestsTo('/api/agent/new/session')).toHaveLength(1)
})

test('a clarifying question of the assistant appears only in its own conversation, and the reply continues the answer', async () => {
  const page = await phone.open('buyer')
  const box = page.getByRole('region', { name: '待确认' })
  await ask(page, '12V 降压怎么选')
  await page.getByLabel('停止').waitFor()
  // Leaves the conversation while its answer is running, so the clarifying question arrives when
  // another conversation is on the screen.
  await page.getByLabel('新对话').click()
  await finishAnswer()
  await page.getByLabel('历史记录').first().click()
  await page.getByRole('button', { name: '12V 降压怎么选 待确认' }).waitFor()
  expect(await box.isVisible()).toBe(false)
  await page.getByRole('button', { name: '12V 降压怎么选 待确认' }).click()

  await box.getByRole('button', { name: '跳过' }).click()
  await box.getByRole('button', { name: '1A – 3A' }).click()
  // Replaces the option tapped just before: the reply below contains the typed text without 1A –
  // 3A, and without the trailing space.
  await box.getByLabel('其他回答').fill('大约 2.5A ')
  await box.getByRole('button', { name: '下一步' }).click()
  // Nothing is chosen for this question yet, so the submit is refused and the box stays.
  await box.getByRole('button', { name: '提交' }).click()
  await page.getByText('请至少选择一项').waitFor()
  await box.getByRole('button', { name: '低纹波' }).click()
  await box.getByRole('button', { name: '现货多' }).click()
  // The first reply to the box gets lost. The choices must survive this, because the second submit
  // follows without entering anything again.
  await phone.mockResponse('/api/agent/resume/app', { drop: true })
  await box.getByRole('button', { name: '提交' }).click()
  await page.getByText('网络出错，请重试').waitFor()
  await box.getByRole('button', { name: '提交' }).click()
  await page.getByRole('button', { name: '已询问2个问题' }).waitFor()
  // Watches for the box coming back even for a moment, which a check at the end would miss. The
  // mark goes into the title because that lies outside the observed body, so setting it doesn't
  // trigger the observer again.
  await page.evaluate(() => {
    const look = () => document.querySelector('[aria-label=待确认]') && (document.title = 'again')
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true })
  })
  await finishAnswer()
  await page.getByText('篇参考资料').waitFor()
  expect(await page.title()).not.toBe('again')

  // Skips the first entry, which is the dropped attempt. The answer travels as a JSON string
  // inside the body and has to be parsed before comparing.
  const [, resumed] = await phone.requestsTo('/api/agent/resume/app')
  expect(resumed!.body.agent_config_id).toBe('c1')
  expect(JSON.parse(String(resumed!.body.answer))).toEqual({
    current: { other: '大约 2.5A' },
    care: ['ripple', 'stock'],
  })
})

// The rows lie on both sides of the limit: 7 beans are too few and 8 are enough. A free question
// counts even without a balance, and having neither leads to the first purchase.
test.each([
  [{ balance: 0, freeTimes: 0 }, '首次充值'],
  [{ balance: 7, freeTimes: 0 }, 'Kalvo豆不足'],
  [{ balance: 8, freeTimes: 0 }, undefined],
  [{ freeTimes: 1 }, undefined],
])('with the balance %o, a question opens the dialog %s (undefined: it is answered)', async (beans, popup) => {
  const page = await phone.open('buyer')
  await page.getByText('IC选型').waitFor()
  await phone.mockResponse('/api/balance/get', { body: beans, times: 0 })
  await ask(page, '丝印 A1SHB 是什么')
  if (popup) await page.getByRole('dialog', { name: popup }).waitFor()
  else await page.getByText('查询丝印').waitFor()
  // A question that was held back stays in the field, so the user needn't type it again after
  // paying. One that was sent leaves the field empty.
  expect(await page.getByLabel('提问').inputValue()).toBe(popup ? '丝印 A1SHB 是什么' : '')
  expect(await phone.requestsTo('/api/agent/app/ask')).toHaveLength(popup ? 0 : 1)
})

test.each(['a tap', 'the return of the network'])(
  'an answer that was interrupted by a lost connection continues after %s, and repeats no text',
  async (by) => {
    const page = await phone.open('buyer')
    await ask(page, 'AMS1117 发热')
    // Part of the answer must have arrived before the connection breaks, otherwise there would be
    // no text that could be repeated.
    await page.getByText('已完成思考').waitFor()
    const [asked] = await phone.requestsTo('/api/agent/app/ask')
    // The path contains the session id, which is known only from the recorded question. Dropping
    // one poll is enough to make the app offer to continue.
    await phone.mockResponse(`/api/agent/app/${asked!.body.session_id}`, { drop: true })
    const goOn = page.getByRole('button', { name: '连接已断开，点击继续' })
    await goOn.waitFor()
    if (by === 'a tap') await goOn.click()
    else await page.evaluate(() => void dispatchEvent(new Event('online')))
    await finishAnswer()
    await page.getByRole('button', { name: '复制' }).waitFor()
    // The sentence came before the break. A count of 2 would mean that the app had appended the
    // answer from its start again.
    expect(await page.getByText('问题在压差').count()).toBe(1)
  },
)

test('if the response to a question is lost, the answer still appears; if the question never arrived, it can be sent again', async () => {
  // Holds the first request for the agents and lets it fail when breakOff is called.
  const breakOff = await phone.holdResponse('/api/api/agent/list', { drop: true })
  const page = await phone.open('buyer')
  await expect.poll(() => phone.requestsTo('/api/api/agent/list')).toHaveLength(1)
  await expect.poll(() => phone.requestsTo('/wandoujia/check/version')).toHaveLength(1) // the app has started
  // Makes the app load the agents again while the first request is still pending.
  await page.evaluate(() => void dispatchEvent(new Event('online')))
  await page.getByText('IC选型').waitFor()
  await breakOff() // the first request for the agents fails only now, after the second one has succeeded
  // Gives the app time to handle the late failure, which must not undo the list that is already
  // loaded.
  await page.waitForTimeout(300)
  // Loses one reply. The question did reach the service, so the app must find the answer by itself
  // and leave the field empty.
  await page.route('**/agent/app/ask', loseResponse, { times: 1 })
  await ask(page, '丝印 A1SHB 是什么')
  await page.getByText('查询丝印').waitFor()
  expect(await page.getByLabel('提问').inputValue()).toBe('')
  await finishAnswer()
  await page.getByRole('button', { name: '复制' }).waitFor()

  await phone.mockResponse('/api/agent/app/ask', { drop: true })
  await ask(page, 'AMS1117 发热')
  await page.getByText('网络出错，请重试').waitFor()
  // The field isn't filled again here, so this works only if the app has kept the question after
  // the failure.
  await page.getByLabel('发送').click()
  await answerDialog(page, '确定') // the app warns that the lost question may already have cost beans
  await waitForThinking(page)
})

test("a double tap on the send button doesn't stop the answer, and a stopped answer looks stopped", async () => {
  const page = await phone.open('buyer')
  await page.getByLabel('提问').fill('12V 降压怎么选')
  // Once a question is sent, 停止 becomes available, and a second tap that hit it would cancel the
  // answer. The check for cancel requests further down also covers the double tap on 提交.
  await tapTwice(page, page.getByLabel('发送'))
  await page.getByLabel('停止').waitFor()
  await finishAnswer()
  await page.getByRole('button', { name: '下一题' }).click()
  await page.getByRole('button', { name: '下一题' }).click()
  await page.getByRole('button', { name: '低纹波' }).click()
  await tapTwice(page, page.getByRole('button', { name: '提交' }))
  await page.getByLabel('正在回答').waitFor()
  expect(await phone.requestsTo('/api/agent/cancel/')).toHaveLength(0)

  await page.getByLabel('新对话').click()
  await ask(page, 'AMS1117 发热')
  await waitForThinking(page)
  // The method limits this to the polls. They now hang for two seconds and then fail, so the stop
  // must show at once without waiting for one, and the late failure must not change it.
  await phone.mockResponse('/api/agent/app/*', { method: 'GET', delay: 2_000, drop: true, times: 0 })
  await page.getByLabel('停止').click()
  await page.getByText('已停止 - 发送消息以继续').waitFor()
  for (const sign of [page.getByText('正在思考'), page.getByLabel('正在回答')]) expect(await sign.count()).toBe(0)
  await page.getByLabel('发送').waitFor()
})

test('a question is sent as it was typed, even if the user opens another conversation while the app checks his balance', async () => {
  const page = await phone.open('buyer')
  await page.getByLabel('添加').click()
  await page.getByText('聊天引用').click()
  await page.getByRole('button', { name: '工控主板 BOM' }).click()
  // Stretches the balance check, so that the user can switch conversations and type a new draft
  // before the question goes out.
  const pass = await phone.holdResponse('/api/balance/get')
  await ask(page, '丝印 A1SHB 是什么')
  await openTalk(page, 'CH340G 和 CH340C')
  await page.getByText('可以，但方向有讲究').waitFor()
  await page.getByLabel('提问').fill('那 CP2102 呢')
  await pass()
  await expect.poll(() => phone.requestsTo('/api/agent/app/ask')).toHaveLength(1)
  const [asked] = await phone.requestsTo('/api/agent/app/ask')
  // Both the text and the quote come from the moment of sending, not from the conversation that is
  // open when the balance arrives.
  expect(asked!.body).toMatchObject({ messages: '丝印 A1SHB 是什么', reference_thread_ids: [expect.any(String)] })
  expect(await page.getByText('可以，但方向有讲究').isVisible()).toBe(true)
  // The late sending must not clear the draft that was typed in the meantime.
  expect(await page.getByLabel('提问').inputValue()).toBe('那 CP2102 呢')
})

test("a conversation whose only question was refused can be opened again and deleted, although the service hasn't stored it", async () => {
  const page = await phone.open('buyer')
  // This user has no phone number, so the steps below must also work with null in that field.
  await phone.mockResponse('/api/get/user', { body: { user: { uname: '王工', uphone: null } }, times: 0 })
  await phone.mockResponse('/api/agent/app/ask', { body: { res: 'f', msg: '提问内容不合规范' } })
  await ask(page, '一个坏问题')
  await page.getByText('提问内容不合规范').waitFor()
  await page.getByLabel('新对话').click()
  await openTalk(page, '一个坏问题')
  // Opening the conversation again must show the refusal, although there is no stored answer to
  // load.
  await page.getByText('提问内容不合规范').waitFor()
  await page.getByLabel('历史记录').first().click()
  const row = page.getByRole('button', { name: '一个坏问题' })
  // A press of 600 ms opens the row's menu, whereas a short click opens the conversation.
  await row.click({ delay: 600 })
  await page.getByRole('menuitem', { name: '删除对话' }).click()
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await row.waitFor({ state: 'hidden' })
})

test("a user who has left the assistant isn't sent to the sign-in screen if the assistant then finds that his session is lost", async () => {
  const page = await phone.open('buyer')
  // A reply without a user means that the session has ended. It is held until the user has moved
  // to another screen.
  const pass = await phone.holdResponse('/api/get/user', { body: {}, times: 0 })
  await page.getByLabel('历史记录').first().click()
  await page.getByText('元器件商城').click()
  await waitForScreen(page, 'IC元器件商城')
  await pass()
  // The screen was already right before the reply arrived, so the pause is needed to let a wrong
  // redirect happen before the second check.
  await page.waitForTimeout(500)
  await waitForScreen(page, 'IC元器件商城')
})

test('tables and formulas that are wider than the screen show that there is more to see', async () => {
  const page = await phone.open('buyer')
  // Builds one table row: cells('---', 2) gives "| --- | --- |" and a line break. A table is a
  // header, a separator and one data row.
  const cells = (row: string, count: number) => `| ${Array(count).fill(row).join(' | ')} |\n`
  const table = (count: number) => cells('ABCDE-12', count) + cells('---', count) + cells('¥4.35', count)
  const long = `$\\frac{${'V_{out} \\times '.repeat(24)}V_{in}}{f}$` // inline, but longer than a line
  const formula =
    '$$ L = \\frac{V_{out} \\times (V_{in} - V_{out})}{\\Delta I_L \\times f} = \\frac{5 \\times 7}{500000 \\times 12} \\approx 9.7 $$'
  // The tables already end with a line break, so joining with another one creates the blank line
  // that separates the blocks.
  const content = [table(4), table(9), `电感 ${long} 如下：\n`, formula].join('\n')
  const run = { run_id: 'r', status: 'success', events: [{ id: 'a', event_type: 'text_message_content', content }] }
  await phone.mockResponse('/api/agent/chat/session', { body: { res: 's', data: { code: 200, data: [run] } } })
  await openTalk(page, 'CH340G 和 CH340C')
  // Both formulas are expected as blocks, including the one written inline, because it is longer
  // than a line.
  await expect.poll(() => page.locator('[data-formula=block].drawn').count()).toBe(2)
  const cut = () =>
    page
      .locator('.md :is([data-table], [data-formula])')
      .evaluateAll((all) =>
        all.map((one) => (one.scrollWidth > one.clientWidth ? one.className.includes('more') : 'whole')),
      )
  await expect.poll(cut).toEqual(['whole', true, true, 'whole'])
})

test('an answer that is stopped before the app knows its id is still cancelled on the server', async () => {
  const page = await phone.open('buyer')
  // Delays the first poll, so that the tap on 停止 comes before the app has learned the id of the
  // run.
  await phone.mockResponse('/api/agent/app/*', { method: 'GET', delay: 1_000 })
  await ask(page, 'TPS5430 外围电路怎么选')
  await page.getByLabel('停止').click()
  await page.getByText('已停止 - 发送消息以继续').waitFor()
  // The path ends in the 36 characters of the session id and the id of the run, so the app must
  // have waited for that id before cancelling. There is no polling here: the request must have
  // been recorded by the time the notice is visible.
  expect((await phone.requestsTo('/api/agent/cancel/'))[0]!.path).toMatch(/\/[\w-]{36}\/r\d+$/)
})

test('the conversation scrolls along with a growing answer until the user scrolls up', async () => {
  const page = await phone.open('buyer')
  await openTalk(page, 'TPS5430DDAR 外围电路')
  await page.getByText('开启新对话').waitFor()
  // Measures the screen on top. left is the distance that remains to the end of the list: with a
  // scroll height of 2,000, a visible height of 700 and a top of 1,250, it is 50.
  const place = () =>
    page.locator('.screen:not(.under) > .page').evaluate((list) => ({
      top: list.scrollTop,
      left: Math.round(list.scrollHeight - list.clientHeight - list.scrollTop),
    }))
  await ask(page, 'TPS5430 外围电路怎么选')
  await page.getByText('输出电容').nth(1).waitFor()
  expect((await place()).left).toBeLessThan(80)

  await page.mouse.move(180, 400)
  await page.mouse.wheel(0, -400)
  await page.getByLabel('回到底部').waitFor()
  const { top } = await place()
  await finishAnswer()
  // The new sources lie below the visible part, so the test waits for them to be attached.
  await page.getByText('篇参考资料').nth(1).waitFor({ state: 'attached' })
  // A precision of -1 accepts a difference of less than 5 pixels, so the list must have stayed
  // where the user left it while the answer grew.
  expect((await place()).top).toBeCloseTo(top, -1)
  await page.getByLabel('回到底部').click()
  await expect.poll(async () => (await place()).left).toBeLessThan(2)
})

test('conversations can be shared, renamed and deleted', async () => {
  const page = await phone.open('buyer', '', { permissions: ['clipboard-read', 'clipboard-write'] })
  await openTalk(page, 'CH340G 和 CH340C')
  await page.getByText('可以，但方向有讲究').waitFor()
  await page.getByLabel('分享').click()
  await page.getByRole('button', { name: '复制链接' }).click()
  await page.getByText('复制成功').waitFor()

  // Opens the copied link on a page without a signed-in user, who may read the conversation but
  // gets neither the question field nor the rating buttons.
  const reader = await phone.open('')
  await reader.goto(await page.evaluate(() => navigator.clipboard.readText()))
  await reader.getByText('可以，但方向有讲究').waitFor()
  expect(await reader.getByLabel('提问').isVisible()).toBe(false)
  expect(await reader.getByLabel('赞').count()).toBe(0)

  await page.getByLabel('历史记录').first().click()
  const row = page.getByRole('button', { name: 'CH340G 和 CH340C' })
  // The wheel acts on whatever is under the mouse, so hovering over the row makes the history
  // scroll.
  await row.hover()
  await page.mouse.wheel(0, 5_000)
  await page.getByRole('button', { name: '4.7 kΩ 上拉适合多快的 I2C' }).waitFor() // from the second page of the history
  await row.click({ delay: 600 })
  await page.getByRole('menuitem', { name: '编辑标题' }).click()
  await page.getByLabel('标题', { exact: true }).fill('串口芯片')
  await phone.mockResponse('/api/agent/chat/update', { body: { res: 'f', msg: '标题已被使用' } })
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByText('标题已被使用').waitFor()
  // The history reloads while the service is still saving the title. It must contain the conversation only once.
  await row.click({ delay: 600 })
  await page.getByRole('menuitem', { name: '编辑标题' }).click()
  // The new title contains the old one, so the locator row still matches after renaming, and
  // counting its matches reveals a duplicate.
  await page.getByLabel('标题', { exact: true }).fill('CH340G 和 CH340C 的封装')
  await phone.mockResponse('/api/agent/chat/update', { delay: 1_000 })
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByRole('button', { name: '刷新' }).click()
  await page.getByRole('button', { name: '的封装' }).waitFor()
  expect(await row.count()).toBe(1)
  await row.click({ delay: 600 })
  await page.getByRole('menuitem', { name: '删除对话' }).click()
  // The reply to the deletion is lost, yet the row must disappear.
  await page.route('**/agent/chat/del', loseResponse)
  await page.getByRole('button', { name: '删除', exact: true }).click()
  await row.waitFor({ state: 'hidden' })
  // The deleted conversation was the open one, so the app has to return to the empty start page
  // behind the history.
  await page.getByText('让我们一起试试AI搜索吧！').waitFor({ state: 'attached' })
})

test('a visitor must sign in before he can ask, and the next user sees nothing of his questions', async () => {
  const page = await phone.open('')
  // Returns when the greeting is visible, which means that the app has come back to the assistant
  // after signing in.
  const signIn = async (account: string) => {
    await page.getByLabel('用户名').fill(account)
    await page.getByLabel('密码', { exact: true }).fill('kalvo2026')
    await page.getByRole('checkbox', { name: '同意' }).click()
    await page.getByRole('button', { name: '登录', exact: true }).click()
    await page.getByText('让我们一起试试AI搜索吧！').waitFor()
  }
  await page.getByRole('dialog', { name: '登录邀请' }).getByLabel('关闭').click()
  // Closing the invitation doesn't let a visitor ask: the tap on the field leads to the sign-in
  // form that signIn fills in.
  await page.getByLabel('提问').click()
  await signIn('13800007704')
  await page.getByLabel('提问').fill('丝印 A1SHB 是什么')
  await page.getByLabel('发送').click()
  await page.getByText('查询丝印').waitFor()

  // The service has ended the session, and another user signs in.
  await phone.mockResponse('/api/get/user', { body: {} })
  await page.getByLabel('历史记录').first().click()
  await signIn('13900002218')
  // The first user's question must be gone from the page as well as from the history, which is
  // checked next.
  expect(await page.getByText('查询丝印').count()).toBe(0)
  await page.getByLabel('历史记录').first().click()
  await page.getByText('暂无数据').waitFor()
  // The account is shown with its first three and last four digits, which proves that the history
  // belongs to the second user.
  await page.getByText('139****2218').waitFor()
})
