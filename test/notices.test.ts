import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { complaints } from '../sandbox/personal/personal'
import { market } from '../sandbox/world/market'
import { notices, notify } from '../sandbox/world/notices'
import { changeState } from '../sandbox/world/order_transitions'
import { trades } from '../sandbox/world/orders'
import { fillByPlaceholder, press, topScreen, usePhone, waitForScreen } from './phone'

const phone = usePhone()
const MESSAGES = '/subPages/views/personal/my_mes'
const TODO = '/subPages/views/personal/not_do_page'

const card = (page: Page, text: string) => topScreen(page).locator('li:visible', { hasText: text })
const tradeIn = (state: number) =>
  phone
    .world()
    .data(trades)
    .find(({ order }) => order.state_order === state && order.id_saler === 2102 && order.id_buyer === 2101)!
const COMPANY = { buyer: 2101, seller: 2102 }

test.each<[as: 'buyer' | 'seller', type: number, about: number | string, title: string]>([
  ['buyer', 23, '62', '平台服务'],
  ['buyer', 31, 'company', '实名认证'],
  ['seller', 80, 'enquiry', '收到询价'],
  ['buyer', 81, 'enquiry', '我的询价'],
  // These messages are about an order in the given state. The state decides which screen opens.
  ['buyer', 40, 4, '等待收货'],
  ['seller', 40, 3, '发货'],
  ['seller', 79, -8, '交易结束'],
  ['seller', 40, 22, '待同意议价单'],
  ['seller', 85, 21, '待同意议价单'],
  ['buyer', 86, 22, '确认下单'],
  // The buyer has already paid the agreed price, so this message must not open the checkout.
  ['buyer', 86, 3, '等待发货'],
])('for the %s, a message of type %i (order state or id: %s) opens %s', async (as, type_msg, about, title) => {
  const id_ref = typeof about === 'number' ? tradeIn(about).order.id_order : about
  notify(phone.world(), COMPANY[as], { type_msg, id_ref, content_msg: '请看这里', text: '<b>就是这条</b>' })
  const page = await phone.open(as, MESSAGES)
  const first = topScreen(page).locator('li').first()
  await first.getByText(type_msg === 23 ? '平台服务完成!' : '请看这里!').waitFor()
  await first.getByRole('button', { name: '查看详情' }).click()
  await waitForScreen(page, title)
  const read = () => [...phone.world().data(notices).values()].flat().filter(({ state_msg }) => state_msg === 2)
  await expect.poll(() => read().map(({ content_msg }) => content_msg)).toContain('请看这里')
})

test('messages load page by page, and one that the user marks as read moves to the tab of read messages', async () => {
  const messages = phone.world().data(notices)
  messages.set(5101, [])
  for (let n = 1; n <= 23; n++)
    notify(phone.world(), 2101, { type_msg: 83, id_ref: 0, content_msg: `第${n}条`, text: '' })
  notify(phone.world(), 2101, { type_msg: 20, id_ref: 0, content_msg: '别处的', text: '' })
  // The response to one request gets lost. All messages must load nevertheless.
  await phone.mockResponse('/biz/msg/by/state', { drop: true })
  const page = await phone.open('buyer', MESSAGES)
  await expect.poll(() => topScreen(page).locator('li').count(), { timeout: 8_000 }).toBe(23)
  expect(await topScreen(page).getByText('别处的').count()).toBe(0)

  await card(page, '第23条!').getByRole('button', { name: '标记已读' }).click()
  await expect.poll(() => card(page, '第23条!').getByRole('button').count()).toBe(0)
  await topScreen(page).getByRole('tab', { name: '已读消息' }).click()
  await card(page, '第23条!').waitFor()
  await topScreen(page).getByRole('tab', { name: '未读消息' }).click()
  await expect.poll(() => card(page, '第23条!').count()).toBe(0)

  await phone.mockResponse('/biz/msg/read/*', { body: { res: 'f', msg: '消息已过期' } })
  await card(page, '第22条!').getByRole('button', { name: '标记已读' }).click()
  await topScreen(page).locator('.banner', { hasText: '消息已过期' }).waitFor()
  await card(page, '第22条!').getByRole('button', { name: '标记已读' }).waitFor()
})

test('markup in the title of a message is plain text, and scripts in a message never run', async () => {
  const text = '<b>型号</b><img src=x onerror="document.title = \'run\'"><script>document.title = "run"</script>'
  notify(phone.world(), 2101, { type_msg: 40, id_ref: 1, content_msg: '<i>注意</i>', text })
  const page = await phone.open('buyer', MESSAGES)
  await card(page, '<i>注意</i>!').locator('b', { hasText: '型号' }).waitFor()
  expect(await page.title()).not.toBe('run')
})

test("when an order is paid, all users of the seller's company get a push message", () => {
  const pushed: [number, string | undefined][] = []
  phone.world().push = (to, { payload }) => pushed.push([to, payload?.type])
  changeState(phone.world(), tradeIn(2), 'paid')
  const sellers = phone.world().people.filter(({ company }) => company?.company_id === 2102)
  expect(pushed).toEqual(sellers.map(({ user }) => [user.id, 'ORDER']))
})

test('an entry of the to-do list shows how many items are waiting, and fewer after the user has read some', async () => {
  const page = await phone.open('seller', TODO)
  const number = async (title: string) => Number(await card(page, title).locator('em').innerText())
  const inbox = await number('收到询价')
  expect(await number('待核对订单')).toBe(
    phone
      .world()
      .data(trades)
      .filter(({ order }) => order.state_order === 2 && order.id_saler === 2102).length,
  )
  await card(page, '收到询价').getByRole('button').click()
  await waitForScreen(page, '收到询价')
  await expect.poll(() => topScreen(page).locator('.tag', { hasText: 'new' }).count()).toBeGreaterThan(0)
  // The number must be smaller when the user returns, because he has now read some enquiries.
  await page.goBack()
  await waitForScreen(page, '我的待办')
  await expect.poll(async () => ((await card(page, '收到询价').count()) ? number('收到询价') : 0)).toBeLessThan(inbox)
})

test('the to-do list shows a new user what is missing for his certification, and leads him to the right screen', async () => {
  const page = await phone.open('newcomer', TODO)
  await card(page, '实名认证').getByRole('button').click()
  await page.getByRole('dialog').getByText('发起企业认证前请先在“个人资料”栏目中完善邮箱信息').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForScreen(page, '个人资料')

  const drafting = await phone.open('draft', TODO)
  await card(drafting, '您的企业实名认证处于草稿状态').getByRole('button').click()
  await waitForScreen(drafting, '公司认证')

  await phone.mockResponse('/cert/state', { body: { res: 's', cert: { identify_state: 2 } }, times: 0 })
  phone.world().person('newcomer').user.uemail = 'new@kalvo.test'
  const applied = await phone.open('newcomer', TODO)
  await card(applied, '您的企业实名认证审核中').getByRole('button').click()
  await waitForScreen(applied, '企业认证')
})

test('the to-do list is called empty only if all its requests have succeeded', async () => {
  for (const path of [
    '/enquiry/count/new',
    '/get/quotation/count/new',
    '/icorder/count/matched',
    '/serv/order/count/unpay',
  ])
    await phone.mockResponse(path, { body: { res: 's', data: 0 }, times: 0 })
  await phone.mockResponse('/icorder/count/matched', { drop: true })
  const page = await phone.open('buyer', TODO)
  await topScreen(page).getByText('加载失败').waitFor()
  await topScreen(page).getByText('什么都没有～去其他地方看看吧！').waitFor() // the app retries by itself
})

test('followed goods load page by page, including those that are no longer on sale', async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/follow_list')
  const cards = topScreen(page).locator('.card:visible:not(.bones)')
  await topScreen(page).getByText('商品已下架').waitFor()
  const all = phone.world().data(market).favourites.get(5101)!.size
  expect(await cards.count()).toBeLessThan(all)
  // New rows replace the element at the end of the list, so scrolling to it can fail.
  const end = topScreen(page).locator('.end:visible')
  while ((await cards.count()) < all) await end.scrollIntoViewIfNeeded().catch(() => {})
  await topScreen(page).getByText('已经到底啦~').waitFor()

  await topScreen(page).getByRole('tab', { name: '店铺' }).click()
  await topScreen(page).getByText('店铺已关闭').waitFor()
  await expect.poll(() => cards.count()).toBe(10)
  await cards.first().getByRole('button', { name: '进店' }).click()
  await waitForScreen(page, '店铺详情')
})

test("the user's feedback is sent with its picture, and only once after a double tap", async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/feedback')
  const waitForMessage = (text: string) => page.locator('.toast', { hasText: text }).waitFor()
  await press(page, '保存')
  await waitForMessage('您还未选择对平台哪些方面提出建议！')
  await topScreen(page).getByRole('radio', { name: '操作功能' }).click()
  await fillByPlaceholder(page, { 请将您的建议: '列表滚动时会跳动' })
  await press(page, '保存')
  await waitForMessage('请上传一张反馈图片')
  const choose = async (name: string, mimeType: string, text: string) => {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, '相册')])
    await chooser.setFiles({ name, mimeType, buffer: Buffer.from(text) })
  }
  await choose('letter.png', 'image/png', 'no picture at all')
  await waitForMessage('图片无法读取')
  const picture = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"><path d="M0 0h40v30H0z"/></svg>'
  await choose('jump.svg', 'image/svg+xml', picture)
  await fillByPlaceholder(page, { 联系人: ' 林晓航 ', 手机: '10800007704', 邮箱: 'buyer@kalvo.test' })
  await press(page, '保存')
  await waitForMessage('请输入正确的电话号码')
  await fillByPlaceholder(page, { 手机: '12800007704' })
  await topScreen(page).getByRole('button', { name: '保存' }).dblclick()
  await waitForMessage('反馈提交成功！')
  await waitForScreen(page, '个人资料')
  expect(phone.world().data(complaints)).toEqual([
    {
      type_feedback: '3',
      detail_feedback: '列表滚动时会跳动',
      uphone: '12800007704',
      contact: ' 林晓航 ',
      email: 'buyer@kalvo.test',
      imgs: 'jump.svg',
    },
  ])
})

test.each([
  ['seller', undefined, 'IC元器件供应发布'],
  ['buyer', '您还未开通店铺，不能操作此功能，是否前往开通？', '开通店铺'],
  ['newcomer', '您还未实名，不能操作此功能，是否前往实名？', '实名认证'],
  ['wechat', '操作此功能前请先在“个人资料”栏目中完善手机号', '个人资料'],
])('the publishing screen leads the test user "%s" to the form, or to what he lacks', async (as, question, title) => {
  const page = await phone.open(as, '/subPages/views/publish/publish')
  await press(page, 'IC元器件供应发布')
  if (question) {
    await page.getByRole('dialog').getByText(question).waitFor()
    await page.getByRole('button', { name: '确定' }).click()
  }
  await waitForScreen(page, title)
})

test('a user can send an application for a flagship store', async () => {
  const page = await phone.open('buyer', '/subPages/views/contactUs/contactUs')
  await fillByPlaceholder(page, {
    请填写公司名称: '海',
    请填写联系人姓名: '林晓航',
    请填写手机号: '13800007704',
    请填写邮箱: 'a.b@c.com',
  })
  await press(page, '立即入驻')
  await topScreen(page).getByText('公司名称为2-15位字符').waitFor()
  await fillByPlaceholder(page, { 请填写公司名称: '海图智能' })
  await phone.mockResponse('/icquerys/add', { drop: true })
  await press(page, '立即入驻')
  await page.getByText('没有收到结果，可能已经提交').waitFor()
  await press(page, '立即入驻')
  await page.getByText('资料提交成功').waitFor()
  expect(await topScreen(page).getByPlaceholder('请填写公司名称').inputValue()).toBe('')
  expect(phone.world().data(market).needs).toMatchObject([
    { name_manu: '海图智能', comment: '旗舰店：', code_ic: 'code_ic' },
  ])
})
