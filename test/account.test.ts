/*
 * Drives the account screens through a real browser page and checks them from two sides: what the
 * user sees, and what reached the simulated server. A test opens a screen as a named user or as
 * nobody, fills and presses its way through, then compares the people in `phone.world()` or the
 * recorded requests with what it expects. Verification codes are read straight from that world, so
 * they must be requested through the screen before they can be typed. Several tests also lose,
 * delay or fake a response to see that the app still ends in the right place.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { screens } from '../src/account/screens'
import { testEveryScreen } from './every_screen'
import { fillByPlaceholder, loseResponse, press, usePhone, waitForBanner, waitForScreen } from './phone'

/**
 * The handle is shared by the tests and by the helpers below, which read the world and the
 * recorded requests through it.
 */
const phone = usePhone()
// The paths are the keys of `screens`, so a newly added entry is passed on without an edit here.
testEveryScreen(phone, Object.keys(screens))

/** Requests a verification code and returns it. `to` is the phone number or mail address that must get the code. */
async function codeFor(page: Page, to: string): Promise<string> {
  // Counted before the press. If it were read afterwards, the new code might already be included,
  // and the poll would wait for one more that never comes.
  const before = phone.world().codes.length
  await press(page, '获取验证码')
  await expect.poll(() => phone.world().codes.length).toBe(before + 1)
  // Takes the first element, so this relies on new codes being put at the front of the list. The
  // check of `to` fails the test if the code went to another number or address.
  const [sent] = phone.world().codes
  expect(sent!.to).toBe(to)
  return sent!.code
}

/** Waits for a success message, and skips the pause after which the app opens the next screen. */
async function skipSuccessPause(page: Page, text: string): Promise<void> {
  // The banner must come first. If the clock jumped before the app had started its pause, the
  // pause would still run in full afterwards. Tests that use this helper install the fake clock
  // beforehand.
  await waitForBanner(page, text)
  await page.clock.fastForward(3_000)
}

/** Describes the last request to each path: its method, session headers and content type. */
async function describeLastRequests(...paths: string[]): Promise<string[]> {
  // The lookups run in parallel, but Promise.all keeps the order of `paths`, so callers can
  // compare the result position by position.
  const all = await Promise.all(paths.map((path) => phone.requestsTo(path)))
  return all.map((requests) => {
    // Throws if a path was never requested, so a description also proves that the request was
    // made.
    const { method, header } = requests.at(-1)!
    // Header names must be spelled exactly as recorded, including the capital in `Cookie`. A
    // missing or empty header is left out of the description.
    const fields = ['Cookie', 'x-requested-with', 'userkey'].filter((name) => header[name])
    // A POST with `x-requested-with` and the content type application/json becomes "POST
    // x-requested-with json". Without a json or form content type the last part is undefined and
    // is filtered out, which leaves for example just "GET".
    return [method, ...fields, header['content-type']?.match(/json|form/)?.[0]].filter(Boolean).join(' ')
  })
}

test('a user can sign in with a password, but after a failed attempt he must also solve a captcha', async () => {
  const page = await phone.open(undefined, '/pages/personal/login')
  // '123456' is refused here, while 'wrong1', which is equally long, gets past this check below.
  // The length is therefore not the only condition on a password.
  await fillByPlaceholder(page, { 请输入您的手机号或邮箱: '13800007704', 请输入您的密码: '123456' })
  await press(page, '登录')
  await waitForBanner(page, '请输入密码，长度6位及以上')

  await fillByPlaceholder(page, { 请输入您的密码: 'wrong1' })
  await press(page, '登录')
  // The password's form is checked before the consent, and the consent before anything is sent.
  // The order of the steps in this test depends on that.
  await waitForBanner(page, '请同意用户协议')
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '登录')
  await waitForBanner(page, '账号或密码错误')

  // Reads the captcha out of the picture's SVG source: `>4</text>` yields 4, and the digits are
  // joined in document order. The cached copy is requested because a fresh download could show
  // other digits than the ones the server now expects.
  const read = await page.getByAltText('图形验证码').evaluate(async (picture: HTMLImageElement) => {
    const text = await (await fetch(picture.src, { cache: 'force-cache' })).text()
    return [...text.matchAll(/>(\d)<\/text>/g)].map(([, digit]) => digit).join('')
  })
  await fillByPlaceholder(page, { 请输入您的密码: 'kalvo2026', 请输入验证码: read })
  await press(page, '登录')

  // No other screen was open, so the app now shows a tab. The user key is stored for the next start of the app.
  await page.locator('.screen.root:not(.under)').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('userkey'))).toBe('key-5101')
  // A missing entry gives Number(null), which is 0, and unreadable text gives NaN. Both fail this
  // comparison, so it also proves that the entry exists.
  expect(await page.evaluate(() => Number(localStorage.getItem('CookieTime')))).toBeGreaterThan(0)
  // No session header appears in the description, because nobody was signed in when the request
  // was made.
  expect(await describeLastRequests('/user/login')).toEqual(['POST json'])
})

test('the sign-in button stays in its place when errors appear', async () => {
  const page = await phone.open('', '/pages/personal/login')
  const button = page.getByRole('button', { name: '登录', exact: true })
  // Measured before the click. The comparison at the end covers the position as well as the size
  // of the button.
  const place = await button.boundingBox()
  await button.click()
  await waitForBanner(page, '请输入手机号或邮箱号')
  // Both messages must be visible before the button is measured again. Otherwise the comparison
  // could pass before the errors had changed the layout.
  await page.getByRole('alert').getByText('请输入密码').waitFor()
  expect(await button.boundingBox()).toEqual(place)
})

test('after signing in, the user returns to the screen where he was before, even if he opened the registration form too', async () => {
  const page = await phone.open('', '/subPages/views/personal/install')
  // Changing the hash moves within the running app, so the settings screen stays in its history.
  // Loading a new page instead would lose the place to which the user must return.
  await page.evaluate(() => (location.hash = '/pages/personal/login'))
  await press(page, '免费注册')
  await waitForScreen(page, '注册')
  await press(page, '登录')
  await waitForScreen(page, '登录')
  await fillByPlaceholder(page, { 请输入您的手机号或邮箱: '13800007704', 请输入您的密码: 'kalvo2026' })
  // Screens opened earlier can still be in the document beneath the current one, so the same
  // checkbox may be found more than once. The last one is taken.
  await page.getByRole('checkbox', { name: '同意用户协议' }).last().click()
  await press(page, '登录')
  // The registration form was opened between the settings and the second sign-in form, yet it must
  // not be the screen that appears now.
  await waitForScreen(page, '设置')
})

test('a user can sign in with an SMS code, and its countdown continues while he looks at the password form', async () => {
  // Failed sign-ins are counted per device, so the captcha appears even for a user who is still signed in.
  await phone.mockResponse('/user/get/error/times', { body: { res: 's', data: 1 } })
  const page = await phone.open('buyer', '/pages/personal/login')
  await page.getByAltText('图形验证码').waitFor()
  expect(await describeLastRequests('/user/get/error/times')).toEqual(['GET Cookie json'])

  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '手机号登录')
  await fillByPlaceholder(page, { 请输入您的手机号: '13900000000' })
  // An unregistered number is stopped with a message, and the same button must work right after
  // the number is corrected.
  await press(page, '获取验证码')
  await waitForBanner(page, '该手机号尚未注册')
  await fillByPlaceholder(page, { 请输入您的手机号: '13900002218' })
  const code = await codeFor(page, '13900002218')
  await press(page, '账号密码登录')
  await press(page, '手机号登录')
  // The pattern accepts 30 to 59 seconds. A label with 57s passes, whereas a button that is ready
  // for a new code, or one that shows 60s, doesn't match.
  await page.getByRole('button', { name: /再次发送\s[345]\ds/ }).waitFor()
  expect(await describeLastRequests('/user/mobile/exist/13900002218', '/user/send/sms/codes')).toEqual([
    'GET',
    'POST x-requested-with form',
  ])

  // A wrong code must not use up the right one, which is typed next and still has to work.
  await fillByPlaceholder(page, { 请输入验证码: '000000' })
  await press(page, '登录')
  await waitForBanner(page, '验证码错误')
  await fillByPlaceholder(page, { 请输入验证码: code })
  // The code can't be used twice, so the sign-in must succeed even if loading the user's data fails.
  await page.route('**/get/user', (route) => route.abort(), { times: 1 })
  await press(page, '登录')
  await page.locator('.screen.root:not(.under)').waitFor()
  // The tab can appear before the requests that follow a sign-in are finished. Waiting for this
  // one keeps the descriptions below from being read too early.
  await expect.poll(() => phone.requestsTo('/getui/add/update')).toHaveLength(1)
  // The first path ends before the phone number, so it finds requests for whatever number. Its
  // last match is now described as "GET json", while the check made before sending the code was a
  // plain "GET", so another check has followed.
  expect(await describeLastRequests('/user/mobile/exist/', '/user/login/smscode', '/get/user', '/getui/get')).toEqual([
    'GET json',
    'POST json',
    'GET Cookie x-requested-with userkey',
    'GET Cookie x-requested-with userkey',
  ])
})

test('a user who leaves the sign-in screen while his phone number is being checked gets no code', async () => {
  const page = await phone.open('', '/pages/personal/login')
  await press(page, '手机号登录')
  await fillByPlaceholder(page, { 请输入您的手机号: '13900002218' })
  // The response is kept back until `pass` is called, which leaves time to go away while the app
  // is still waiting for it.
  const pass = await phone.holdResponse('/user/mobile/exist/13900002218')
  await press(page, '获取验证码')
  // The request must have left before the user goes back. Otherwise the test would only show that
  // an unstarted check sends no code.
  await expect.poll(() => phone.requestsTo('/user/mobile/exist/')).toHaveLength(1)
  await press(page, '返回')
  await pass()
  // That nothing happens can only be seen after some time. Without this pause the check below
  // would pass before the app had handled the released response.
  await page.waitForTimeout(500)
  expect(await phone.requestsTo('/user/send/sms/codes')).toHaveLength(0)
})

test('a user can sign in with WeChat, and sees the reason if that fails', async () => {
  const page = await phone.open('', '/pages/personal/login')
  await press(page, '微信登录')
  await waitForBanner(page, '请同意用户协议')
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '微信登录')
  // The first attempt is cancelled in the simulated WeChat step. The reason must be shown in a
  // dialog, and after closing it the user can try again without ticking the checkbox a second
  // time.
  await page.getByRole('button', { name: '取消' }).click()
  await page.getByRole('dialog').getByText('用户取消').waitFor()
  await page.getByRole('button', { name: '确定' }).click()

  await press(page, '微信登录')
  await page.getByRole('button', { name: '成功' }).click()
  await page.locator('.screen.root:not(.under)').waitFor()
  expect(await describeLastRequests('/get/biztime', '/user/wechat/app/login')).toEqual(['GET', 'POST json'])
})

test('after registering, a new user is signed in and sees the assistant, even if he had tried to sign in before', async () => {
  // Leaves a sign-in attempt behind for a number that isn't registered yet. The automatic sign-in
  // after the registration must work in spite of it.
  await phone.ask('/user/login', { account: '16600001234', password: 'Fresh2026' })
  const page = await phone.open('', '/pages/personal/login')
  await press(page, '免费注册')
  await waitForScreen(page, '注册')
  await press(page, '免费注册')
  await page.getByRole('alert').getByText('请填写手机号').waitFor()

  // This number belongs to an existing user, so the check must stop the request for a code. Only
  // the next number gets one.
  await fillByPlaceholder(page, { 请输入您的手机号码: '13800007704' })
  await press(page, '获取验证码')
  await page.getByRole('alert').getByText('该手机号已注册').waitFor()
  await fillByPlaceholder(page, { 请输入您的手机号码: '16600001234' })
  const code = await codeFor(page, '16600001234')
  await page.getByRole('button', { name: /^再次发送\d+s$/ }).waitFor()

  // The repeated password is checked as soon as it is long enough.
  await fillByPlaceholder(page, { 请输入验证码: code, 请输入您的密码: 'Fresh2026', 再次输入您的密码: 'Fresh202' })
  await page.getByRole('alert').getByText('两次输入的密码不一致').waitFor()
  await fillByPlaceholder(page, { 再次输入您的密码: 'Fresh2026' })
  await press(page, '免费注册')
  await page.getByRole('alert').getByText('请同意用户协议').waitFor()
  // The sign-in screen lies beneath this one, so the search is limited to the screen that isn't
  // covered.
  await page.locator('.screen:not(.under)').getByText('请先阅读并同意').click()
  await page.route('**/user/register', loseResponse) // registers the user; a second request would be refused
  await press(page, '免费注册')

  // Both conditions must hold for the same button: it is the assistant's tab, and it is marked as
  // the current one. The mere presence of the tab would prove nothing.
  await page.getByRole('button', { name: 'KalvoAI' }).and(page.locator('[aria-current]')).waitFor()
  expect(await describeLastRequests('/user/send/sms/codes', '/user/register', '/user/login')).toEqual([
    'POST form',
    'POST x-requested-with json',
    'POST json',
  ])
  // New people are added at the end of the list. The comparison covers just the listed fields, so
  // other properties of the user may differ.
  expect(phone.world().people.at(-1)).toMatchObject({ user: { uphone: '16600001234' }, password: 'Fresh2026' })
})

test('a user who forgot his password can set a new one with a code sent to his phone', async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/forget_pwd')
  await page.clock.install()
  const number = page.getByPlaceholder('请输入您的手机号码')
  // The user's own number is filled in after it has been loaded. Asking for a code earlier could
  // send an empty field.
  await expect.poll(() => number.inputValue()).toBe('13800007704')
  const code = await codeFor(page, '13800007704')
  await page.getByRole('button', { name: /^再次获取\d+s$/ }).waitFor()

  await fillByPlaceholder(page, { 请输入验证码: code, 请输入密码: 'Fresh2026', 请输入确认密码: 'Fresh2027' })
  await press(page, '确认修改')
  await page.getByRole('alert').getByText('两次输入的密码不一致').waitFor()
  // One fault is corrected while another is introduced, so the next message can't be left over
  // from the previous press.
  await fillByPlaceholder(page, { 请输入确认密码: 'Fresh2026', 请输入您的手机号码: '13900000000' })
  await press(page, '确认修改')
  await page.getByRole('alert').getByText('该手机号未注册').waitFor()
  await fillByPlaceholder(page, { 请输入您的手机号码: '13800007704' })
  // Leaving the field makes the app check the number again. The old error must disappear from this
  // alone, before the button is pressed.
  await number.blur()
  await page.getByRole('alert').getByText('该手机号未注册').waitFor({ state: 'detached' })
  await press(page, '确认修改')
  await skipSuccessPause(page, '成功修改密码，即将为您跳转')
  await page.locator('.screen.root:not(.under)').waitFor()
  expect(phone.world().person('buyer').password).toBe('Fresh2026')
  expect(await describeLastRequests('/user/send/sms/codes', '/user/reset/psw/valid/mobile')).toEqual([
    'POST Cookie form',
    'POST Cookie x-requested-with userkey json',
  ])
})

test("a phone number that the user types isn't overwritten by his own number, which loads late", async () => {
  const page = await phone.open('buyer')
  // Requests made while the app starts must be finished first. Otherwise the hold below might
  // catch one of those instead of the request made by the screen under test.
  await page.waitForLoadState('networkidle')
  const pass = await phone.holdResponse('/get/user')
  await page.evaluate(() => (location.hash = '/subPages/views/personal/forget_pwd'))
  await fillByPlaceholder(page, { 请输入您的手机号码: '13900000000' })
  // The wait is set up before the response is released, because it notices only responses that
  // arrive later.
  const read = page.waitForResponse('**/get/user')
  await pass()
  await read
  // Gives the app time to handle the late number. Without it the field would be read before an
  // overwrite could happen.
  await page.waitForTimeout(200)
  expect(await page.getByPlaceholder('请输入您的手机号码').inputValue()).toBe('13900000000')
})

test('a user who forgot his password can set a new one with a code sent by mail, and each code works only once', async () => {
  const page = await phone.open('', '/subPages/views/personal/email_pwd')
  await page.clock.install()
  await fillByPlaceholder(page, { 请输入您的邮箱号: 'nobody@kalvo.test' })
  await press(page, '获取验证码')
  await waitForBanner(page, '请输入正确的邮箱!')
  await fillByPlaceholder(page, { 请输入您的邮箱号: 'seller@kalvo.test' })
  const code = await codeFor(page, 'seller@kalvo.test')
  // Accepts 50 to 60 seconds, so a slow start of the check doesn't fail the test.
  await page.getByRole('button', { name: /^再次获取(60|5\d)s$/ }).waitFor()
  await fillByPlaceholder(page, { 请输入验证码: code })
  await press(page, '下一步')

  await fillByPlaceholder(page, { 请输入您的新密码: 'Fresh2026', 再次输入您的密码: 'short' })
  await press(page, '确定')
  await page.getByRole('alert').getByText('输入的密码不一致').waitFor()
  await fillByPlaceholder(page, { 再次输入您的密码: 'Fresh2026' })
  await press(page, '确定')
  await skipSuccessPause(page, '修改成功,即将为您跳转到登录页面!')
  await waitForScreen(page, '登录')
  expect(phone.world().person('seller').password).toBe('Fresh2026')
  // Sends the body of the successful request again, outside the app. The code in it has been used,
  // so the server must refuse it.
  const { body } = (await phone.requestsTo('/user/reset/psw')).at(-1)!
  expect(await phone.ask('/user/reset/psw', body)).toMatchObject({ res: 'f' })
})

test('a new payment password is refused if it no longer matches its repetition, and is otherwise sent only once', async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/forget_pwd_zf')
  await page.clock.install()
  await expect.poll(() => page.getByPlaceholder('请输入您的手机号码').inputValue()).toBe('13800007704')
  const code = await codeFor(page, '13800007704')
  // The two entries match at first, then the first one is changed to 135791. A comparison made
  // when the repetition was typed is now outdated, so the app must compare again on submitting.
  await fillByPlaceholder(page, { 请输入验证码: code, 请输入支付密码: '246810', 请输入确认支付密码: '246810' })
  await fillByPlaceholder(page, { 请输入支付密码: '135791' })
  await press(page, '确认')
  await page.getByRole('alert').getByText('两次输入的密码不一致').waitFor()
  expect(await phone.requestsTo('/member/paysetup')).toEqual([])

  await fillByPlaceholder(page, { 请输入支付密码: '246810' })
  // Two quick clicks must lead to one request, which is counted at the end of the test.
  await page.getByRole('button', { name: '确认' }).dblclick()
  await skipSuccessPause(page, '成功设置支付密码，即将为您跳转')
  await page.locator('.screen.root:not(.under)').waitFor()
  expect(phone.world().person('buyer').pay_password).toBe('246810')
  expect(await phone.requestsTo('/member/paysetup')).toHaveLength(1)
  expect(await describeLastRequests('/user/send/reset/sms')).toEqual(['POST Cookie form'])
})

test('a user can change his phone number once he has verified the old one', async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/test_old_phone?udata=13800007704&type=1')
  await page.clock.install()
  // The argument is evaluated first: codeFor presses the button and waits for the code, and then
  // the field is filled.
  await fillByPlaceholder(page, { 请输入验证码: await codeFor(page, '13800007704') })
  await press(page, '提交')
  await skipSuccessPause(page, '验证手机号成功')
  await waitForScreen(page, '修改手机号')

  await fillByPlaceholder(page, { 请输入手机号码: '16600001234' })
  await phone.mockResponse('/user/send/sms/codes', { body: { res: 'f', msg: '发送过于频繁' } })
  await press(page, '获取验证码')
  await waitForBanner(page, '发送过于频繁')
  // After the refused request the button must be usable at once, since codeFor presses it again
  // and waits for a real code.
  await fillByPlaceholder(page, { 请输入验证码: await codeFor(page, '16600001234') })
  await page.route('**/member/bindedit/phone', loseResponse) // the server changes the number nevertheless
  await press(page, '提交')
  await skipSuccessPause(page, '修改手机号成功')
  await waitForScreen(page, '个人资料')
  // Read from the world, because the app never received the answer that confirmed the change.
  expect(phone.world().person('buyer').user.uphone).toBe('16600001234')
  expect(await describeLastRequests('/user/send/reset/sms', '/user/valid/reset/sms', '/member/bindedit/phone')).toEqual(
    ['POST Cookie x-requested-with form', 'POST Cookie x-requested-with', 'POST Cookie x-requested-with json'],
  )
})

test('a new member name appears in the profile even if the response was lost', async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/personage_datum')
  await press(page, '会员名 林晓航')
  await page.route('**/member/update/name', loseResponse)
  await fillByPlaceholder(page, { 请输入新的会员名: '晴野小陈' })
  await press(page, '保存')
  await waitForScreen(page, '个人资料')
  // The button's name joins the label and the value, so this waits for the profile to show the new
  // name.
  await page.getByRole('button', { name: '会员名 晴野小陈' }).waitFor()
})

test('a user whose account has no phone number can merge it into the account that already has his number', async () => {
  const page = await phone.open('wechat', '/subPages/views/personal/change_phone')
  await page.clock.install()
  await fillByPlaceholder(page, { 请输入手机号码: '17600006638' })
  await press(page, '获取验证码')
  await page.getByText('该手机号已注册，是否进行合并').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await waitForScreen(page, '账号合并')
  // The exact match excludes the label 手机号码, which contains this one. The last match is used
  // because the screen for changing the number may still lie beneath.
  await page.getByLabel('手机号', { exact: true }).last().fill('17600006638')
  await page
    .getByLabel('验证码', { exact: true })
    .last()
    .fill(await codeFor(page, '17600006638'))
  await press(page, '提交')
  await skipSuccessPause(page, '账号合并成功')
  await page.locator('.screen.root:not(.under)').waitFor()
  const user = (await phone.requestsTo('/member/combine/user')).at(-1)!
  expect(user.body).toMatchObject({ mobile: '17600006638' })
  // Comparing arrays also compares their length. One person may have a `unionid` after the merge,
  // so the test fails if the former account kept its own or if the other account didn't get one.
  expect(phone.world().people.filter(({ unionid }) => unionid)).toMatchObject([{ as: 'newcomer' }])
})

test("after a user has added his mail address, the screen closes even if his data can't be loaded again", async () => {
  const page = await phone.open('newcomer', '/subPages/views/personal/change_email')
  await fillByPlaceholder(page, { 请输入邮箱: 'new@kalvo.test' })
  const code = await codeFor(page, 'new@kalvo.test')
  // The countdown is short on this screen: the pattern accepts 10s or a single digit, but not 57s.
  await page.getByRole('button', { name: /再次发送\s(10|\d)s/ }).waitFor()
  await fillByPlaceholder(page, { 请输入验证码: code })
  // Set before the press, so that the reload after the successful change is the one that fails.
  await phone.mockResponse('/get/user', { drop: true })
  await press(page, '绑定邮箱')
  await waitForBanner(page, '邮箱绑定成功')
  await waitForScreen(page, '个人资料')
  expect(phone.world().person('newcomer').user.uemail).toBe('new@kalvo.test')
})

test('a user who must add a phone number is signed out if he leaves without doing so', async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/change_phone?want=wandp')
  await fillByPlaceholder(page, { 请输入手机号码: '17600006638' })
  await press(page, '获取验证码')
  await page.getByRole('button', { name: '确定' }).click()
  await waitForScreen(page, '账号合并')
  await press(page, '返回')
  await waitForScreen(page, 'IC元器件商城')
  expect(await describeLastRequests('/user/logout')).toEqual(['POST Cookie x-requested-with userkey'])
  // The key has the prefix `buyer/` because the page was opened as that user. The first test,
  // opened without a user, reads the plain key instead.
  expect(await page.evaluate(() => localStorage.getItem('buyer/userkey'))).toBe('')
})
