import { execFile } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { fillByPlaceholder, press, usePhone, waitForApp, waitForScreen } from './phone'

const phone = usePhone()

type Listener = (data: object) => void
interface Shell {
  /** The calls that the app has made to native plugins. */
  calls: { name: string; options?: object }[]
  /** Sends an event to the app, as if it came from a native plugin. */
  emit: (event: string, data: object) => void
}
declare global {
  interface Window {
    shell: Shell
  }
}

/** In the page: imitates the native part of the Android app, with the plugins that have no effect in a browser. */
function playShell(): void {
  const listeners: Record<string, Listener[]> = {}
  const shell: Shell = {
    calls: [],
    emit: (event, data) => listeners[event]?.forEach((listener) => listener(data)),
  }
  const ask = async (plugin: string, method: string, options?: object) => {
    shell.calls.push({ name: `${plugin}.${method}`, options })
    if (method === 'register') setTimeout(() => shell.emit('PushNotifications.registration', { value: 'device-1' }))
    return { version: '4.7.72', display: 'granted' }
  }
  const listen = async (plugin: string, _: string, { eventName }: { eventName: string }, listener: Listener) => {
    shell.calls.push({ name: `${plugin}.addListener` })
    ;(listeners[`${plugin}.${eventName}`] ??= []).push(listener)
    return eventName
  }
  const plugin = (name: string, ...methods: string[]) => ({
    name,
    methods: [
      { name: 'addListener', rtype: 'callback' },
      ...methods.map((method) => ({ name: method, rtype: 'promise' })),
    ],
  })
  const browserFetch = window.fetch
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
        plugin('LocalNotifications', 'checkPermissions', 'schedule'),
        plugin('NativeSettings', 'open'),
        plugin('PushNotifications', 'register'),
      ],
    },
    // Only the native part can send a `Cookie` header. Pages send `X-Session-Cookie` instead; the sandbox accepts both.
    fetch: (url: string, init: RequestInit = {}) => {
      const headers = new Headers(init.headers)
      const { Cookie } = { ...(init.headers as Record<string, string>) }
      if (Cookie) headers.set('X-Session-Cookie', Cookie)
      return browserFetch(url, { ...init, headers })
    },
  })
}

test('in the Android app, a user can sign in, get push messages, and close the app with the back key', async () => {
  const page = await phone.open()
  await page.addInitScript(playShell)
  await page.reload()
  await waitForApp(page)
  const calls = (name: string) => page.evaluate((n) => window.shell.calls.filter((call) => call.name === n), name)
  const emit = (event: string, data: object) =>
    page.evaluate(([e, d]) => window.shell.emit(e, d), [event, data] as const)

  // The app may register for push messages only after the user has accepted the terms. Reading them isn't enough.
  const asked = page.getByRole('dialog', { name: '用户协议和隐私声明' })
  for (const paper of ['《用户服务协议》', '《隐私声明》']) {
    await asked.getByRole('link', { name: paper }).click()
    await waitForScreen(page, paper === '《隐私声明》' ? '隐私声明' : '用户协议')
    expect(await asked.count()).toBe(0)
    await emit('App.backButton', {})
  }
  await asked.waitFor()
  await emit('App.backButton', {})
  await expect.poll(() => calls('App.exitApp')).toHaveLength(1)
  expect(await calls('PushNotifications.addListener')).toHaveLength(0)
  await page.reload()
  await asked.getByRole('button', { name: '同意', exact: true }).click()

  await page.getByRole('button', { name: '允许', exact: true }).click()
  await expect.poll(() => calls('NativeSettings.open')).toHaveLength(1)
  await page.getByText('立即登录').click()
  await waitForScreen(page, '登录')
  await fillByPlaceholder(page, { 请输入您的手机号或邮箱: '13900002218', 请输入您的密码: 'kalvo2026' })
  await page.getByRole('checkbox', { name: '同意用户协议' }).click()
  await press(page, '登录')
  await waitForScreen(page, 'KalvoAI')
  await expect.poll(() => phone.requestsTo('/getui/add/update')).toMatchObject([{ body: { cid: 'device-1' } }])
  expect(await page.evaluate(() => localStorage.getItem('CapacitorStorage.userkey'))).toBe('key-5102')

  await emit('PushNotifications.pushNotificationReceived', { title: '新订单', data: { payload: '{"type":"ORDER"}' } })
  await expect.poll(() => calls('LocalNotifications.schedule')).toHaveLength(1)
  const [made] = await calls('LocalNotifications.schedule')
  const [notification] = (made!.options as { notifications: object[] }).notifications
  await emit('LocalNotifications.localNotificationActionPerformed', { notification })
  await waitForScreen(page, '已售管理')
  await page.getByText('订单编号').first().waitFor()

  await emit('App.backButton', {})
  await waitForScreen(page, '个人资料')
  expect(await calls('App.exitApp')).toHaveLength(0)
  await emit('App.backButton', {})
  await expect.poll(() => calls('App.exitApp')).toHaveLength(1)

  await page.reload()
  await expect.poll(() => calls('PushNotifications.addListener')).not.toHaveLength(0)
  expect(await asked.count()).toBe(0)
})

/** Creates the native project of an empty app and updates it once. Returns a function that reads the project files. */
async function makeShell(shell: 'android' | 'ios') {
  const folder = mkdtempSync(join(tmpdir(), 'kalvo-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const name of ['package.json', 'capacitor.config.ts']) cpSync(name, join(folder, name))
  symlinkSync(resolve('node_modules'), join(folder, 'node_modules'))
  mkdirSync(join(folder, 'dist'))
  for (const name of ['index.html', 'a.js', 'a.js.gz']) writeFileSync(join(folder, 'dist', name), '<head></head>')
  const script = `import { lay } from '${resolve('tools/phone_shell.mjs')}'; lay('${shell}'); lay('${shell}')`
  await promisify(execFile)(process.execPath, ['--input-type=module', '-e', script], { cwd: folder })
  return (path: string) => readFileSync(join(folder, shell, path), 'utf8')
}

const times = (text: string, piece: string | RegExp) => text.split(piece).length - 1
const { version } = JSON.parse(readFileSync('package.json', 'utf8'))

test('the Android project meets the rules of the app stores', async () => {
  const read = await makeShell('android')
  const gradle = read('app/build.gradle')
  expect(gradle).toContain(`versionName "${version}"`)
  expect(Number(/versionCode (\d+)/.exec(gradle)![1])).toBeGreaterThanOrEqual(4772)
  expect(Number(/targetSdkVersion = (\d+)/.exec(read('variables.gradle'))![1])).toBeGreaterThanOrEqual(36)
  expect(times(read('app/src/main/java/com/kalvo/app/MainActivity.java'), 'void onCreate(')).toBe(1)
  expect(read('app/src/main/res/values/styles.xml')).not.toContain('DayNight')

  expect(read('app/src/main/assets/public/a.js')).toBeTruthy()
  expect(() => read('app/src/main/assets/public/a.js.gz')).toThrow()

  const manifest = read('app/src/main/AndroidManifest.xml')
  const once = [
    'android:allowBackup="false"',
    'android:dataExtractionRules="@xml/data_extraction_rules"',
    'android:windowSoftInputMode="adjustResize"',
    'android:name="firebase_messaging_auto_init_enabled" android:value="false"',
    'android:name="android.permission.WRITE_EXTERNAL_STORAGE" android:maxSdkVersion="29"',
  ]
  for (const piece of once) expect(times(manifest, piece), piece).toBe(1)
  // A transfer to a new phone must leave out the session: the web view's storage (`root`) and the app's preferences.
  const [, kept] = read('app/src/main/res/xml/data_extraction_rules.xml').split('<device-transfer>')
  for (const place of ['root', 'sharedpref']) expect(kept).toContain(`<exclude domain="${place}" path="." />`)
  expect(JSON.parse(read('app/src/main/assets/capacitor.config.json')).plugins).toEqual({
    Badge: { autoClear: true },
    CapacitorCookies: { disabled: true },
    SystemBars: { style: 'LIGHT', initialViewportFitValueHint: 'cover' },
  })
}, 180_000)

test('the iOS project meets the rules of the App Store', async () => {
  const read = await makeShell('ios')
  const project = read('App/App.xcodeproj/project.pbxproj')
  expect(times(project, `MARKETING_VERSION = ${version};`)).toBe(2)
  expect(times(project, /CURRENT_PROJECT_VERSION = \d{4,};/)).toBe(2)
  expect(times(project, 'PrivacyInfo.xcprivacy in Resources */,')).toBe(1)

  const info = read('App/App/Info.plist')
  expect(info).toMatch(/<key>UIUserInterfaceStyle<\/key>\s*<string>Light</)
  for (const key of ['NSCameraUsageDescription', 'NSPhotoLibraryUsageDescription', 'UIFileSharingEnabled'])
    expect(times(info, `<key>${key}</key>`), key).toBe(1)
  const delegate = read('App/App/AppDelegate.swift')
  for (const piece of ['cookieAcceptPolicy = .never', 'didRegisterForRemoteNotificationsWithDeviceToken'])
    expect(times(delegate, piece), piece).toBe(1)
  const { plugins } = JSON.parse(read('App/App/capacitor.config.json'))
  expect(plugins.PushNotifications).toEqual({ presentationOptions: ['banner', 'list', 'sound'] })
}, 180_000)
