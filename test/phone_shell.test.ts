import { expect, test } from 'vitest'
import { alive, fill, on, press, usePhone } from './phone'

const phone = usePhone()

type Told = (data: object) => void
interface Shell {
  /** What the app has asked of the phone. */
  calls: { name: string; options?: object }[]
  /** Something happens on the phone. */
  tell: (event: string, data: object) => void
}
declare global {
  interface Window {
    shell: Shell
  }
}

/** In the page: plays Android's shell around it, with the plugins that have no stand-in of their own for browsers. */
function playShell(): void {
  const heard: Record<string, Told[]> = {}
  const shell: Shell = {
    calls: [],
    tell: (event, data) => heard[event]?.forEach((told) => told(data)),
  }
  const ask = async (plugin: string, method: string, options?: object) => {
    shell.calls.push({ name: `${plugin}.${method}`, options })
    if (method === 'register') setTimeout(() => shell.tell('PushNotifications.registration', { value: 'device-1' }))
    return { version: '4.7.72' }
  }
  const listen = async (plugin: string, _: string, { eventName }: { eventName: string }, told: Told) => {
    ;(heard[`${plugin}.${eventName}`] ??= []).push(told)
    return eventName
  }
  const plugin = (name: string, ...methods: string[]) => ({
    name,
    methods: [
      { name: 'addListener', rtype: 'callback' },
      ...methods.map((method) => ({ name: method, rtype: 'promise' })),
    ],
  })
  const sent = window.fetch
  Object.assign(window, {
    shell,
    CapacitorCustomPlatform: { name: 'android' },
    Capacitor: {
      isNativePlatform: () => true,
      getPlatform: () => 'android',
      nativePromise: ask,
      nativeCallback: listen,
      PluginHeaders: [
        plugin('App', 'getInfo', 'exitApp'),
        plugin('Badge', 'set'),
        plugin('LocalNotifications', 'schedule'),
        plugin('NativeSettings', 'open'),
        plugin('PushNotifications', 'register'),
      ],
    },
    // The shell sends the session's line by itself; a page can't.
    fetch: (url: string, init: RequestInit = {}) => {
      const headers = new Headers(init.headers)
      const { Cookie } = { ...(init.headers as Record<string, string>) }
      if (Cookie) headers.set('X-Session-Cookie', Cookie)
      return sent(url, { ...init, headers })
    },
  })
}

test("in Android's shell somebody signs in, is reached by messages, and leaves by the back key", async () => {
  const page = await phone.open()
  await page.addInitScript(playShell)
  await page.reload()
  await alive(page)
  const calls = (name: string) => page.evaluate((n) => window.shell.calls.filter((call) => call.name === n), name)
  const tell = (event: string, data: object) =>
    page.evaluate(([e, d]) => window.shell.tell(e, d), [event, data] as const)

  await page.getByRole('button', { name: '允许', exact: true }).click()
  await expect.poll(() => calls('NativeSettings.open')).toHaveLength(1)
  await page.getByText('立即登录').click()
  await on(page, '登录')
  await fill(page, { 请输入您的手机号或邮箱: '13900002218', 请输入您的密码: 'kalvo2026' })
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '登录')
  await on(page, 'KalvoAI')
  await expect.poll(() => phone.received('/getui/add/update')).toMatchObject([{ body: { cid: 'device-1' } }])
  expect(await page.evaluate(() => localStorage.getItem('CapacitorStorage.userkey'))).toBe('key-5102')

  await tell('PushNotifications.pushNotificationReceived', { title: '新订单', data: { payload: '{"type":"ORDER"}' } })
  await expect.poll(() => calls('LocalNotifications.schedule')).toHaveLength(1)
  const [made] = await calls('LocalNotifications.schedule')
  const [notification] = (made!.options as { notifications: object[] }).notifications
  await tell('LocalNotifications.localNotificationActionPerformed', { notification })
  await on(page, '已售管理')
  await page.getByText('订单编号').first().waitFor()

  await tell('App.backButton', {})
  await on(page, '个人资料')
  expect(await calls('App.exitApp')).toHaveLength(0)
  await tell('App.backButton', {})
  await expect.poll(() => calls('App.exitApp')).toHaveLength(1)
})
