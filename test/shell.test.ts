import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { TABS } from '../src/shell/route_registry'
import { press, topScreen, usePhone, waitForApp, waitForScreen, waitForText } from './phone'

const phone = usePhone()
const ORDERS = '/moduleIC/pages/list/seller_order_list'

/** Returns the titles of the open screens, the top one last. */
const stack = (page: Page) =>
  page.locator('.screen').evaluateAll((screens) => screens.map((screen) => (screen as HTMLElement).dataset.title))
const goTo = (page: Page, address: string) => page.evaluate((hash) => void (location.hash = hash), address)

test.each([
  ['buyer', { cookie: /^zolmek_zolmek=.+/, userkey: 'key-5101' }],
  ['', { cookie: /^$/, userkey: undefined }],
])('the first request contains the stored session and user key, if any: "%s"', async (as, { cookie, userkey }) => {
  const page = await phone.open(as)
  await page.getByRole('button', { name: 'KalvoAI' }).and(page.locator('[aria-current]')).waitFor()
  await expect.poll(() => phone.requestsTo('/get/user')).not.toHaveLength(0)
  const [first] = await phone.requestsTo('/')
  expect(first!.header.Cookie).toMatch(cookie)
  expect(first!.header['x-requested-with']).toBe('XMLHttpRequest')
  expect(first!.header.userkey).toBe(userkey)
})

test("a lost session is renewed without the user's help, unless he has opened the sign-in screen meanwhile", async () => {
  const kept = (page: Page) => page.evaluate(() => localStorage.getItem('buyer/Cookie'))
  await phone.mockResponse('/get/user', { body: { res: 's' }, times: 0 })
  const page = await phone.open('buyer')
  const lost = await kept(page)
  await expect.poll(() => kept(page)).not.toBe(lost)

  const pass = await phone.holdResponse('/user/uk/login')
  await page.reload()
  await expect.poll(() => phone.requestsTo('/user/uk/login')).toHaveLength(2)
  await goTo(page, '/pages/personal/login')
  await pass()
  await page.waitForTimeout(500)
  expect(await kept(page)).toBe('zolmek_zolmek=')
})

test("if the session is lost when the app starts, the user must sign in only if it can't be renewed, and his user key is kept", async () => {
  const page = await phone.open()
  const kept = { Cookie: 'zolmek_zolmek=lost', userkey: 'key-5101', userId: '5101' }
  await page.evaluate((kept) => void Object.assign(localStorage, kept), kept)
  const signIn = page.getByRole('button', { name: '立即登录' })

  await page.route('**/user/uk/login', (route) => route.fulfill({ json: { res: 's' } }))
  await page.reload()
  await signIn.waitFor()
  await page.unroute('**/user/uk/login')
  await page.reload()
  await expect.poll(() => phone.requestsTo('/api/balance/get')).not.toHaveLength(0)
  expect(await signIn.count()).toBe(0)

  await goTo(page, '/moduleAuction/pages/ic_goods_jieyong/buy_car')
  await expect.poll(() => page.evaluate(() => history.state.screens)).toHaveLength(2)
  phone.world().sessions.clear()
  await page.reload()
  await waitForText(page, 'STM32F103C8T6') // the list loads, although its first request had the lost session
})

test('if the session is lost when the user returns to the app, no sign-in screen opens as long as it can be renewed', async () => {
  const page = await phone.open('buyer', TABS.personal)
  await page.getByText('128640.50').waitFor()
  await page.waitForLoadState('networkidle') // until the session check of the app's start has ended
  phone.world().sessions.clear()
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(() => phone.requestsTo('/user/uk/login')).toHaveLength(1)
  await page.waitForTimeout(500)
  expect(await stack(page)).toEqual(['个人资料'])

  // The sign-in screen must not open either if the user sends a question before the session is renewed.
  await press(page, 'KalvoAI')
  phone.world().sessions.clear()
  const pass = await phone.holdResponse('/user/uk/login')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.getByPlaceholder('给KalvoAI发送消息').fill('LM358 的替代料')
  await press(page, '发送')
  await pass()
  await expect.poll(() => phone.requestsTo('/api/agent/app/ask')).toHaveLength(1)
})

test("what the user types and taps before the app has started isn't lost", async () => {
  const page = await phone.open('buyer')
  await page.route('**/assets/*.js', async (route) => {
    await new Promise((done) => setTimeout(done, 400))
    await route.continue()
  })
  await page.reload({ waitUntil: 'commit' })
  await page.getByPlaceholder('给KalvoAI发送消息').fill('LM358 的替代料')
  await page.mouse.click(180, 300) // hits no control; only the tap on "我的" counts
  await page.getByRole('button', { name: '我的' }).click()
  await page.mouse.click(180, 300)
  await waitForApp(page)
  await page.locator('.screen:not(.under)', { hasText: '账户余额' }).waitFor()
  await page.getByRole('button', { name: 'KalvoAI' }).click()
  expect(await page.getByPlaceholder('给KalvoAI发送消息').inputValue()).toBe('LM358 的替代料')
  await page.getByText('10/3000').waitFor()
})

test('scripts that fail to load at the start are loaded again, and a screen whose address was entered meanwhile opens', async () => {
  const page = await phone.open('buyer')
  const lose = async (file: RegExp, times: number) => {
    let lost = 0
    await page.route(file, (route) => (lost++ < times ? route.abort() : route.continue()))
  }
  await lose(/assets\/index-.*js/, 3)
  await lose(/assets\/drawer-.*js/, 2)
  await page.reload()
  await waitForApp(page)
  await press(page, '历史记录')
  await page.getByText('STM32F103C8T6 国产替代').waitFor()

  await lose(/assets\/index-.*js/, 2)
  await page.goto('about:blank')
  await page.goBack({ waitUntil: 'commit' })
  await page.locator('.hello').waitFor()
  await goTo(page, ORDERS)
  await waitForScreen(page, '已售管理')
})

test('a screen whose code failed to load opens by itself once the network is back', async () => {
  const page = await phone.open('buyer', TABS.personal)
  await page.route('**/assets/about_we-*.js', (route) => route.abort())
  await goTo(page, '/subPages/views/personal/about_we')
  await topScreen(page).getByText('重新加载').waitFor()
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.waitForTimeout(300) // the network is back, but its first requests still get lost
  await page.unrouteAll()
  await page.getByText('客服：').waitFor()
})

test('a screen whose code is gone from the server, because there is a newer build, opens after a page reload', async () => {
  const page = await phone.open('buyer', TABS.personal)
  let renewed = false
  page.on('request', (request) => (renewed ||= request.isNavigationRequest()))
  await page.route('**/assets/about_we-*.js', (route) => (renewed ? route.continue() : route.fulfill({ status: 404 })))
  await goTo(page, '/subPages/views/personal/about_we')
  await press(page, '重新加载')
  await page.getByText('客服：').waitFor()
  expect(await stack(page)).toEqual(['个人资料', '关于我们'])
})

test('the dialogs that the app shows at its start appear one after another, and none is skipped', async () => {
  await phone.mockResponse('/wandoujia/check/version', { body: '99.1', times: 0 })
  await phone.mockResponse('/static/js/libs/app.js', { body: 'var config = {"app_wh":"今晚停机维护"}', delay: 500 })
  const page = await phone.open('buyer', '', { userAgent: 'Mozilla/5.0 (Linux; Android 13) Chrome/120 Mobile' })
  await page.getByRole('dialog', { name: '"Kalvo"想给您发送通知' }).getByRole('button', { name: '不允许' }).click()
  await page.getByText('检测到当前版本有更新，是否前往更新!').waitFor()
  await page.getByRole('button', { name: '取消' }).click()
  await page.getByText('今晚停机维护').waitFor()
  expect(await page.getByRole('button', { name: '取消' }).count()).toBe(0)
  await page.getByRole('button', { name: '确定' }).click()
  await page.waitForURL('about:blank')

  // The dialog about notifications appears only at the first start, the other two at every start.
  await page.goBack()
  await page.getByText('检测到当前版本有更新，是否前往更新!').waitFor()
})

test('a tap on a menu entry that the remote configuration has disabled shows the reason', async () => {
  const config = { app_btn_data: { gwc: '0', wddd: 1, str: '功能升级中' } }
  await phone.mockResponse('/static/js/libs/app.js', { body: `var config = ${JSON.stringify(config)}` })
  const page = await phone.open('buyer', TABS.personal)
  await expect.poll(() => phone.requestsTo('/static/js/libs/app.js')).toHaveLength(1)
  await page.getByRole('button', { name: '购物车' }).click()
  await page.getByText('功能升级中').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await page.getByRole('button', { name: '我的订单' }).click()
  await expect.poll(() => stack(page)).toContain('我的订单')
})

test('a remote configuration that failed to load disables nothing: the next tap loads it again', async () => {
  await phone.mockResponse('/static/js/libs/app.js', { drop: true, times: 2 })
  const page = await phone.open('buyer', TABS.personal)
  await expect.poll(() => phone.requestsTo('/static/js/libs/app.js')).toHaveLength(1)
  await press(page, '我的订单')
  await page.getByText('网络出错，请重试').waitFor()
  await page.getByRole('button', { name: '确定' }).click()
  await press(page, '我的订单')
  await waitForScreen(page, '我的订单')
})

test('a push message shows a notice, and a tap on it opens the right screen', async () => {
  const page = await phone.open('seller')
  const push = (type: string) => phone.ask('/sandbox/push', { title: '新消息', content: type, payload: { type } })
  await expect.poll(() => push('ORDER')).toEqual({ received: 1 })
  await page.getByRole('button', { name: 'ORDER' }).click()
  await expect.poll(() => stack(page)).toEqual(['KalvoAI', '已售管理'])
  for (const type of ['OTHER', 'ORDER']) {
    await push(type)
    await page.getByRole('button', { name: type }).click()
  }
  await expect.poll(() => stack(page)).toEqual(['KalvoAI', '已售管理', '已售管理'])
  for (const type of ['ENQUIRY', 'QUOTATION']) {
    await push(type)
    await page.getByRole('button', { name: type }).click()
  }
  await expect.poll(async () => (await stack(page)).slice(3)).toEqual(['收到询价', '我的询价'])

  // A tap on the notice must also close a dialog that is open on the old screen.
  await page.goBack()
  await topScreen(page).getByRole('button', { name: '忽略' }).first().click()
  await page.getByText('是否忽略此询价单?').waitFor()
  await push('ORDER')
  await page.getByRole('button', { name: 'ORDER' }).click()
  await expect.poll(async () => (await stack(page)).slice(3)).toEqual(['收到询价', '已售管理'])
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('a list whose request hangs loads again once the network is back, even if another screen covers it', async () => {
  const page = await phone.open('buyer')
  await page.route('**/enquiry/list?*', () => {}, { times: 1 })
  const asked = page.waitForRequest('**/enquiry/list?*')
  await goTo(page, '/moduleIC/pages/list/enquiry_list')
  await asked
  await goTo(page, '/subPages/views/personal/about_we')
  await waitForScreen(page, '关于我们')
  await page.evaluate(() => dispatchEvent(new Event('online')))
  await page.goBack()
  await topScreen(page).getByText('个已报价').first().waitFor()
})

test('the start screen is visible before any script has run', async () => {
  const page = await phone.open('buyer')
  await page.route('**/assets/**', (route) => route.abort())
  await page.reload({ waitUntil: 'commit' })
  await page.getByPlaceholder('给KalvoAI发送消息').waitFor()
  const tabs = await page.getByRole('button', { name: '元器件商城' }).boundingBox()
  expect(tabs!.y).toBeGreaterThan(700) // the tabs are at the bottom, so the styles are there too
  await page.unroute('**/assets/**')
})

test('while the app is open, it loads the signed-in user again every 25 minutes', async () => {
  const page = await phone.open()
  await page.clock.install()
  await page.reload()
  await waitForApp(page)
  await expect.poll(() => phone.requestsTo('/get/user')).not.toHaveLength(0)
  await page.waitForTimeout(500)
  const before = (await phone.requestsTo('/get/user')).length
  for (let n = 0; n < 3; n++) await page.clock.fastForward(1_501_000)
  await expect.poll(async () => (await phone.requestsTo('/get/user')).length).toBeGreaterThanOrEqual(before + 3)
})

test('an address opens its screen and disappears from the address bar, and the browser goes back screen by screen', async () => {
  const page = await phone.open('seller', `${ORDERS}?phone=13900002218`)
  await expect.poll(() => stack(page)).toEqual(['个人资料', '已售管理'])
  await goTo(page, '/subPages/views/personal/about_we')
  await expect.poll(() => stack(page)).toEqual(['个人资料', '已售管理', '关于我们'])
  await goTo(page, '/no/such/screen')
  await expect.poll(() => page.url()).not.toContain('#')
  expect(await stack(page)).toHaveLength(3)

  await page.goBack()
  await expect.poll(() => stack(page)).toEqual(['个人资料', '已售管理'])
  await page.goBack()
  await expect.poll(() => stack(page)).toEqual(['个人资料'])
  await goTo(page, TABS.mall)
  await page.getByRole('button', { name: '元器件商城' }).and(page.locator('[aria-current]')).waitFor()
})

test('after a page reload the same screens are open, and the user can go back through them', async () => {
  const page = await phone.open('buyer', TABS.personal)
  await press(page, '设置')
  await press(page, '关于我们')
  await expect.poll(() => page.evaluate(() => history.state.screens)).toHaveLength(3)
  await page.reload()
  await waitForScreen(page, '关于我们')
  await page.goBack()
  await expect.poll(() => stack(page)).toEqual(['个人资料', '设置'])
})

test('a page reload shows the same screen again, even after the back button has closed a menu on it', async () => {
  const page = await phone.open('buyer', '/subPages/views/category/category')
  await press(page, '更多')
  await page.goBack()
  await topScreen(page).locator('.menu').waitFor({ state: 'detached' })
  await expect.poll(() => page.evaluate(() => history.state.screens)).toHaveLength(2)
  await page.reload()
  await waitForScreen(page, '商品分类')
})

test("the system's back button closes the menu or drawer that opened last, and the app stays open", async () => {
  const page = await phone.open('buyer')
  const menu = page.getByRole('menu')
  const drawer = page.getByRole('dialog', { name: '历史记录' })
  await page.getByRole('button', { name: 'Dravik4.5 专家' }).click()
  await menu.waitFor()
  await page.goBack()
  await menu.waitFor({ state: 'detached' })

  await page.getByRole('button', { name: '历史记录' }).click()
  await drawer.locator('.log button').first().click({ delay: 600 })
  await menu.waitFor()
  await page.goBack()
  await menu.waitFor({ state: 'detached' })
  expect(await drawer.isVisible()).toBe(true)
  await page.goBack()
  await drawer.waitFor({ state: 'hidden' })
  expect(await stack(page)).toEqual(['KalvoAI'])
})

test("the second of two quick taps doesn't press a control that has just appeared under the finger", async () => {
  const page = await phone.open('', '/pages/personal/login')
  const register = page.locator('.screen[data-title="登录"]').getByRole('button', { name: '免费注册' })
  const finger = await page.context().newCDPSession(page)
  for (const pause of [0.05, 0.33]) {
    await waitForScreen(page, '登录')
    const { x, y } = (await register.boundingBox())!
    // The events contain their own times, so that the pause between the taps is right even on a busy machine.
    const first = Date.now() / 1_000
    for (const timestamp of [first, first + pause]) {
      const touchPoints = [{ x: x + 20, y: y + 20 }]
      await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints, timestamp })
      await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [], timestamp: timestamp + 0.01 })
      await page.waitForTimeout(pause * 1_000)
    }
    await waitForScreen(page, '注册')
    expect(await page.evaluate(() => document.activeElement?.tagName)).not.toBe('INPUT')
    await page.goBack()
  }
})

test('in a desktop window, Tab stays within the open sheet, and Escape closes it', async () => {
  const desk = { viewport: { width: 1_280, height: 800 }, hasTouch: false, isMobile: false }
  const page = await phone.open('buyer', '/moduleIC/pages/seek/seek_publish', desk)
  await page.getByRole('button', { name: '购物有效期' }).click()
  const sheet = page.getByRole('dialog', { name: '购物有效期' })
  await sheet.getByRole('button', { name: '取消' }).focus()
  await page.keyboard.press('Tab')
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('关闭')
  await page.keyboard.press('Escape')
  await sheet.waitFor({ state: 'hidden' })
  const field = topScreen(page).getByRole('textbox').first()
  await field.fill('LM358')
  // A key that is held down repeats. Holding Escape must only leave the field, and not close the screen too.
  for (const key of ['down', 'down', 'up'] as const) await page.keyboard[key]('Escape')
  await page.waitForTimeout(300)
  expect(await field.inputValue()).toBe('LM358')
  await page.keyboard.press('Escape')
  await waitForScreen(page, 'IC元器件商城')
})

test("going back adds no entry to the browser's history, because Chrome would skip that entry and leave the app", async () => {
  const page = await phone.open('buyer', TABS.personal)
  await press(page, '设置')
  await press(page, '关于我们')
  await page.evaluate(() => {
    history.pushState = () => {
      throw new Error('added on the way back')
    }
  })
  for (const left of [['个人资料', '设置'], ['个人资料']]) {
    await page.goBack()
    await expect.poll(() => stack(page)).toEqual(left)
  }
})

test('a message at the top of a screen stays for ten seconds, or until a newer one replaces it', async () => {
  const page = await phone.open('', '/pages/personal/login')
  const enter = page.getByRole('button', { name: '登录', exact: true })
  const banner = page.locator('.banner')
  await enter.waitFor()
  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  await enter.click()
  await banner.getByText('请输入手机号或邮箱号').waitFor()
  await page.clock.runFor(2_000)

  await page.getByLabel('用户名').fill('13800007704')
  await enter.click()
  await page.clock.runFor(799)
  expect(await banner.innerText()).toBe('请输入手机号或邮箱号')
  await page.clock.runFor(1)
  expect(await banner.innerText()).toBe('请输入密码')
  await page.clock.runFor(9_999)
  expect(await banner.getAttribute('class')).toContain('inside')
  await page.clock.runFor(1 + 799)
  expect(await banner.count()).toBe(1)
  await page.clock.runFor(1)
  expect(await banner.count()).toBe(0)
})

test('a long screen keeps its scroll position while another one covers it, and has a button to the top', async () => {
  const page = await phone.open('buyer', '/subPages/views/personal/protocol')
  const scroller = page.locator('.screen:not(.under) .page')
  const more = page.getByRole('button', { name: '更多' })
  const scrollTo = (top: number) => scroller.evaluate((element, top) => (element.scrollTop = top), top)
  await more.click()
  await page.getByRole('button', { name: '首页' }).waitFor()
  await scrollTo(3_000)
  await more.waitFor({ state: 'detached' })
  await page.waitForTimeout(100)
  await scrollTo(2_800)
  await page.getByRole('button', { name: '回到顶部' }).waitFor()

  await goTo(page, '/subPages/views/personal/about_we')
  await expect.poll(() => stack(page)).toHaveLength(3)
  await page.goBack()
  await expect.poll(() => stack(page)).toHaveLength(2)
  expect(await scroller.evaluate((element) => element.scrollTop)).toBe(2_800)

  await page.waitForTimeout(100)
  await page.mouse.move(180, 400)
  await page.mouse.wheel(0, -100)
  await page.getByRole('button', { name: '回到顶部' }).click()
  await more.waitFor()

  // Scrolling while the screen slides away must not cause an error.
  await scroller.evaluate((element) => {
    history.back()
    setTimeout(() => (element.scrollTop = 100), 50)
  })
  await expect.poll(() => stack(page)).toHaveLength(1)
})

test('the search bar remembers searches, and a long press offers to delete one', async () => {
  const page = await phone.open('buyer')
  const kept = () => page.evaluate(() => localStorage.getItem('buyer/search_history_ic'))
  await page.evaluate(() => localStorage.setItem('buyer/search_history_ic', '[{"t":"LM358DR"},{"t":"SS34"}]'))
  await goTo(page, '/moduleIC/pages/list/ic_search')
  const box = page.getByRole('searchbox')
  const past = page.locator('.searched')
  const asked = async () => (await phone.requestsTo('/anon/ic/query/pc')).map(({ body }) => body.code)

  await box.click()
  await past.getByText('SS34').click()
  await expect.poll(asked).toContain('SS34')
  await box.fill(' STM32 F103 ')
  await box.press('Enter')
  await expect.poll(asked).toContain('STM32F103')
  await past.waitFor({ state: 'detached' })

  await box.click()
  // Waits until the list has slid in. Before that, it would move away from under the finger during the long press.
  await past.evaluate((list) =>
    Promise.all(
      list
        .closest('section')!
        .getAnimations()
        .map(({ finished }) => finished),
    ),
  )
  await past.getByText('LM358DR').click({ delay: 600 })
  await page.getByRole('button', { name: '删除 LM358DR' }).click()
  expect(JSON.parse((await kept())!).map(({ t }: { t: string }) => t)).toEqual(['STM32F103', 'SS34'])
})
