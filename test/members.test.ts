import { expect, test } from 'vitest'
import { purseOf } from '../sandbox/world/purses'
import { fillByPlaceholder, loseResponse, press, topScreen, usePhone, waitForBanner, waitForScreen } from './phone'

const phone = usePhone()
const at = (name: string) => `/subPages/views/personal/${name}`

test('signing out ends the session and deletes the user key in all windows of the browser', async () => {
  const page = await phone.open('buyer', '/pages/personal/personal')
  const other = await page.context().newPage()
  await other.goto(`${page.url()}#${at('personage_datum')}`)
  await other.getByText('13800007704').waitFor()
  // This window learns late of an earlier sign-out. The user has signed in again since, so his user key must stay.
  await other.evaluate(() => dispatchEvent(new StorageEvent('storage', { key: 'buyer/userkey', newValue: '' })))
  expect(await other.evaluate(() => localStorage.getItem('buyer/userkey'))).toBeTruthy()

  await press(page, '设置')
  await page.route('**/user/logout', loseResponse, { times: 1 })
  await press(page, '退出')
  await waitForBanner(page, '网络出错，请重试')
  expect(await page.evaluate(() => localStorage.getItem('buyer/userkey'))).toBeTruthy()
  await press(page, '退出')
  await page.getByText('已退出登录').waitFor()
  await waitForScreen(other, '登录')
  await waitForScreen(page, '登录')
  const kept = await page.evaluate(() => ['Cookie', 'userkey'].map((key) => localStorage.getItem(`buyer/${key}`)))
  expect(kept).toEqual(['zolmek_zolmek=', ''])
  expect((await phone.requestsTo('/user/logout')).map(({ method, body }) => [method, body])).toEqual([
    ['POST', {}],
    ['POST', {}],
  ])

  // Neither window shows the former user's data any more.
  expect(await page.locator('.screen.root').getByText('13800007704').count()).toBe(0)
  await expect.poll(() => other.getByText('13800007704').count()).toBe(0)
})

test('if another user signs in, the screen below the sign-in form stays open, but shows nothing of the former user', async () => {
  const page = await phone.open(undefined, '/pages/personal/login')
  const signIn = async (account: string) => {
    await waitForScreen(page, '登录')
    await fillByPlaceholder(page, { 请输入您的手机号或邮箱: account, 请输入您的密码: 'kalvo2026' })
    await page.getByRole('checkbox', { name: '同意用户协议' }).click()
    await press(page, '登录')
  }
  const goTo = (address: string) => page.evaluate((hash) => void (location.hash = hash), address)
  await signIn('13800007704')
  await page.locator('.screen.root:not(.under)').waitFor()
  await goTo(at('personage_datum'))
  await topScreen(page).getByText('13800007704').waitFor()
  const other = await page.context().newPage()
  await other.goto(`${page.url()}#${at('personage_datum')}`)
  await other.getByText('13800007704').waitFor()

  await goTo(at('setting'))
  await topScreen(page).getByText('13800007704').waitFor()
  await goTo('/pages/personal/login')
  await signIn('13900002218')
  await topScreen(page).getByText('13900002218').waitFor()
  await press(page, '返回')
  await page.locator('.screen.root:not(.under)').waitFor()
  for (const window of [page, other]) await expect.poll(() => window.getByText('13800007704').count()).toBe(0)
})

test("a sign-in in one window closes the sign-in screens in the other windows, but a renewal of the session doesn't", async () => {
  const LOGIN = '/pages/personal/login'
  const page = await phone.open(undefined, LOGIN)
  const other = await page.context().newPage()
  await other.goto(`${page.url()}#${LOGIN}`)
  await waitForScreen(other, '登录')
  await other.evaluate((about) => void (location.hash = about), at('about_we'))
  await waitForScreen(other, '关于我们')
  const enter = { 请输入您的手机号或邮箱: '13800007704', 请输入您的密码: 'kalvo2026' }
  await fillByPlaceholder(page, enter)
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '登录')
  await page.locator('.screen.root:not(.under)').waitFor()
  await expect.poll(() => other.locator('[data-title="登录"]').count()).toBe(0)
  await waitForScreen(other, '关于我们')

  await other.evaluate((login) => void (location.hash = login), LOGIN)
  await fillByPlaceholder(other, enter)
  const renewed = (await phone.requestsTo('/user/uk/login')).length
  phone.world().sessions.clear()
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(() => phone.requestsTo('/user/uk/login')).toHaveLength(renewed + 1)
  await page.waitForTimeout(500)
  expect(await other.getByPlaceholder('请输入您的手机号或邮箱').inputValue()).toBe('13800007704')
})

test('the app offers an update if there is a newer version', async () => {
  await phone.mockResponse('/wandoujia/check/version', { body: '99.1', times: 0 })
  const page = await phone.open('buyer', at('install'))
  await page.getByRole('button', { name: '取消' }).click() // closes the update dialog that the app shows at its start
  await press(page, '版本更新 New')
  await page.getByRole('dialog').getByText('检测到当前版本有更新，是否前往更新!').waitFor()
})

test('a new member name is checked by the app and by the server, and then appears in the profile', async () => {
  const page = await phone.open('buyer', at('personage_datum'))
  await press(page, '会员名 林晓航')
  const save = async (name: string) => {
    await fillByPlaceholder(page, { 请输入新的会员名: name })
    await press(page, '保存')
  }
  await save('')
  await page.getByRole('status').getByText('会员名不能为空').waitFor()
  await save('一'.repeat(21))
  await page.getByRole('status').getByText('会员名长度不能超过20位字符').waitFor()
  await save('不卖假货的林')
  await page.getByRole('status').getByText('会员名包含违禁词').waitFor()
  await save('陈澜')
  await waitForBanner(page, '该会员名已被使用')
  await save('林工')
  await page.getByRole('button', { name: '会员名 林工' }).waitFor()
})

test('an administrator can invite a member, grant him rights and remove him', async () => {
  const page = await phone.open('admin', at('member_index'))
  await expect.poll(() => page.getByText('禁止删除').count()).toBe(1) // the administrator can't delete himself
  await press(page, '邀请成员')
  await fillByPlaceholder(page, { 请输入新成员手机号: '18600001234' })
  await press(page, '获取验证码')
  await waitForBanner(page, '发送短信验证码成功！')
  expect((await phone.requestsTo('/user/send/sms/codes'))[0]!.header).not.toHaveProperty('userkey')
  await fillByPlaceholder(page, {
    请输入成员短信验证码: phone.world().codes[0]!.code,
    请输入新成员的成员名称: '孙 越',
    请输入新成员的登录密码: 'sunyue26',
  })
  await press(page, '发送邀请')
  await waitForBanner(page, '名字长度需在20字符以内，且不能包含空格')
  await fillByPlaceholder(page, { 请输入新成员的成员名称: '孙越' })
  await page.route('**/manager/add/member*', loseResponse) // invites the member; a second request would be refused
  await press(page, '发送邀请')
  await waitForScreen(page, '企业成员')
  const row = page.locator('.screen:not(.under) .van-swipe-cell', { hasText: '孙越' })
  await row.getByText('邀请中').waitFor()

  await row.getByText('孙越').click()
  await page.getByRole('checkbox', { name: '竞品卖家权限' }).click()
  await press(page, '完成')
  await waitForBanner(page, '更改成功')
  const person = phone.world().people.find(({ user }) => user.uphone === '18600001234')!
  expect((await phone.requestsTo('/manager/edit/member'))[0]!.body).toEqual({
    uid: person.user.uid,
    ids_permission: [6],
  })

  await row.getByText('孙越').click()
  await press(page, '删除成员')
  await page.getByRole('dialog').getByText('是否要删除企业成员？').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForBanner(page, '移除成功')
  await expect.poll(() => row.count()).toBe(0)
})

test("saving a member's rights never removes a right that the app has loaded late", async () => {
  const known = await phone.holdResponse('/manager/all/roles')
  const page = await phone.open('admin', at('member_index'))
  const row = topScreen(page).locator('.van-swipe-cell .row', { hasText: '许诺' })
  await row.click()
  expect(await topScreen(page).getByRole('button', { name: '完成' }).isDisabled()).toBe(true)
  await known()
  const listed = await phone.holdResponse('/member/list')
  await press(page, '完成')
  await waitForBanner(page, '更改成功')
  expect((await phone.requestsTo('/manager/edit/member'))[0]!.body).toEqual({ uid: 'K5104', ids_permission: [3] })

  // A right that was just granted must be visible even if the sheet closed early and the list hasn't reloaded yet.
  const granted = await phone.holdResponse('/manager/edit/member')
  await row.click()
  await listed()
  await page.getByRole('checkbox', { name: '竞品卖家权限' }).click()
  await press(page, '完成')
  await page.goBack()
  await page.getByRole('checkbox').first().waitFor({ state: 'detached' })
  const saved = page.waitForResponse('**/manager/edit/member')
  await phone.holdResponse('/member/list')
  await granted()
  await saved
  await row.click()
  await page.getByRole('checkbox', { name: '竞品卖家权限', checked: true }).waitFor()
})

test("members without administrator rights see the other members, but can't change anything", async () => {
  const page = await phone.open('buyer', at('member_index'))
  await page.getByText('周启明').waitFor()
  expect(await page.getByText('禁止删除').count()).toBe(4)
  expect(await page.getByText('邀请成员').count()).toBe(0)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange'))) // as on return from another app
  await page.waitForTimeout(300)
  expect(await phone.requestsTo('/member/list')).toHaveLength(1)
})

test("a member who may not see the company's coins can delete his account too", async () => {
  await phone.mockResponse('/company/balance/check', { body: { res: 'f', msg: '没有权限' }, times: 0 })
  const page = await phone.open('buyer', at('security_center'))
  await press(page, '注销账户')
  await waitForScreen(page, '注销账户')
})

test('only a user without money in the app can delete his account, and his company is then deleted too', async () => {
  const purse = purseOf(phone.world(), 2103)
  purse.coins.money = 1
  const page = await phone.open('leaver', at('security_center'))
  const colleague = phone.world().people.find(({ user }) => user.uname === '方琪')!
  const { session } = phone.world().signIn(colleague)
  await expect.poll(() => phone.requestsTo('/company/balance/check')).toHaveLength(1)
  await press(page, '注销账户')
  await waitForBanner(page, '您的账户余额需要全部提现后方可注销账户')
  await phone.mockResponse('/company/balance/check', { drop: true })
  await press(page, '注销账户')
  // Without a response, the app must not say that the user still has money: he may have withdrawn it meanwhile.
  await waitForBanner(page, '网络出错，请重试')

  // The balance is checked again each time the user returns to the screen.
  purse.coins.money = 0
  await press(page, '我要投诉')
  await press(page, '返回')
  await press(page, '注销账户')
  await waitForScreen(page, '注销账户')
  await press(page, '注销账户')
  await waitForBanner(page, '请认真阅读协议，并在同意协议内容后，继续注销操作')
  await page.getByRole('checkbox').click()
  await press(page, '注销账户')

  await press(page, '确定注销')
  await waitForBanner(page, '请先获取验证码')
  await press(page, '获取验证码')
  await waitForBanner(page, '已成功发送验证码')
  await page.getByLabel('验证码').fill('000000')
  await press(page, '确定注销')
  await waitForBanner(page, '验证码错误')
  await page.getByLabel('验证码').fill(phone.world().codes[0]!.code)
  // The account is gone, so the server refuses the sign-out. The device must delete the session nevertheless.
  await phone.mockResponse('/user/logout', { body: { res: 'f' } })
  await page.route('**/user/remove', loseResponse)
  await press(page, '确定注销')
  await page.getByText('注销成功').waitFor()
  await waitForScreen(page, 'IC元器件商城')
  expect(await page.evaluate(() => localStorage.getItem('leaver/userkey'))).toBe('')
  expect(phone.world().sessions.has(session)).toBe(false)
  expect(phone.world().people).not.toContain(colleague)
})
