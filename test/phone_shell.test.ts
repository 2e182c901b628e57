import { execFile } from 'node:child_process'
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { expect, onTestFinished, test } from 'vitest'
import { fillByPlaceholder, press, usePhone, waitForApp, waitForScreen } from './phone'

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
    return { version: '4.7.72', display: 'granted' }
  }
  const listen = async (plugin: string, _: string, { eventName }: { eventName: string }, told: Told) => {
    shell.calls.push({ name: `${plugin}.addListener` })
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
        plugin('LocalNotifications', 'checkPermissions', 'schedule'),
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
  await waitForApp(page)
  const calls = (name: string) => page.evaluate((n) => window.shell.calls.filter((call) => call.name === n), name)
  const tell = (event: string, data: object) =>
    page.evaluate(([e, d]) => window.shell.tell(e, d), [event, data] as const)

  // Nobody else hears of the user before he has agreed, and reading the papers is no answer.
  const asked = page.getByRole('dialog', { name: '用户协议和隐私声明' })
  for (const paper of ['《用户服务协议》', '《隐私声明》']) {
    await asked.getByRole('link', { name: paper }).click()
    await waitForScreen(page, paper === '《隐私声明》' ? '隐私声明' : '用户协议')
    expect(await asked.count()).toBe(0)
    await tell('App.backButton', {})
  }
  await asked.waitFor()
  await tell('App.backButton', {})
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

  await tell('PushNotifications.pushNotificationReceived', { title: '新订单', data: { payload: '{"type":"ORDER"}' } })
  await expect.poll(() => calls('LocalNotifications.schedule')).toHaveLength(1)
  const [made] = await calls('LocalNotifications.schedule')
  const [notification] = (made!.options as { notifications: object[] }).notifications
  await tell('LocalNotifications.localNotificationActionPerformed', { notification })
  await waitForScreen(page, '已售管理')
  await page.getByText('订单编号').first().waitFor()

  await tell('App.backButton', {})
  await waitForScreen(page, '个人资料')
  expect(await calls('App.exitApp')).toHaveLength(0)
  await tell('App.backButton', {})
  await expect.poll(() => calls('App.exitApp')).toHaveLength(1)

  await page.reload()
  await expect.poll(() => calls('PushNotifications.addListener')).not.toHaveLength(0)
  expect(await asked.count()).toBe(0)
})

/** Makes a shell around an empty page, and lays the page into it once more. Reads from it. */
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

test("Android's shell is one that its store takes", async () => {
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
  // The session lies with the page's storage in the root, and with the shell's settings.
  const [, kept] = read('app/src/main/res/xml/data_extraction_rules.xml').split('<device-transfer>')
  for (const place of ['root', 'sharedpref']) expect(kept).toContain(`<exclude domain="${place}" path="." />`)
  expect(JSON.parse(read('app/src/main/assets/capacitor.config.json')).plugins).toEqual({
    Badge: { autoClear: true },
    CapacitorCookies: { disabled: true },
    SystemBars: { style: 'LIGHT', initialViewportFitValueHint: 'cover' },
  })
}, 180_000)

test("iOS' shell is one that its store takes", async () => {
  const read = await makeShell('ios')
  const project = read('App/App.xcodeproj/project.pbxproj')
  expect(times(project, `MARKETING_VERSION = ${version};`)).toBe(2)
  expect(times(project, /CURRENT_PROJECT_VERSION = 4\d{3};/)).toBe(2)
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
