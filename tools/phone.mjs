// Builds the app and lays it into a phone shell, which is made when it isn't there yet: npm run phone -- android
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { build } from './build.mjs'
import { installPackages, run } from './setup.mjs'

const shell = process.argv[2]
if (shell !== 'android' && shell !== 'ios') {
  console.error('Which phone? npm run phone -- android, or ios')
  process.exit(1)
}
installPackages()
await build('dist')
const made = !existsSync(shell)
run('npx', 'cap', made ? 'add' : 'sync', shell)
if (made) draw()

// Android would copy the session to the cloud, and to whatever phone that is set up from there. Up to Android 10, files can
// be saved where their user finds them only in the older way, and with his permission.
if (shell === 'android') {
  const manifest = 'android/app/src/main/AndroidManifest.xml'
  const text = readFileSync(manifest, 'utf8')
  const rules = 'android:allowBackup="false" android:requestLegacyExternalStorage="true"'
  writeFileSync(manifest, text.replace('android:allowBackup="true"', rules))
  for (const way of ['READ', 'WRITE']) {
    const name = `android.permission.${way}_EXTERNAL_STORAGE`
    beforeEnd(manifest, '</manifest>', `    <uses-permission android:name="${name}" android:maxSdkVersion="29" />\n`)
  }
}

// The app names its session itself in each request. A cookie that a server has set would go out beside it, or in its place,
// also after a sign-out.
if (shell === 'android')
  beforeEnd(
    'android/app/src/main/java/com/kalvo/app/MainActivity.java',
    '}',
    `
    @Override
    protected void onCreate(android.os.Bundle state) {
        super.onCreate(state);
        java.net.CookieHandler.setDefault(null);
    }
`,
  )
else
  beforeEnd(
    'ios/App/App/AppDelegate.swift',
    '}',
    `    override init() {
        super.init()
        HTTPCookieStorage.shared.cookieAcceptPolicy = .never
    }
`,
  )

// iOS ends an app that reaches for the camera or the album without a word on why, shows what the user has saved only when it
// is told to, and tells the shell of push messages only through these two functions.
if (shell === 'ios') {
  beforeEnd(
    'ios/App/App/Info.plist',
    '</dict>',
    `	<key>UIFileSharingEnabled</key>
	<true/>
	<key>LSSupportsOpeningDocumentsInPlace</key>
	<true/>
`,
  )
  beforeEnd(
    'ios/App/App/Info.plist',
    '</dict>',
    `	<key>NSCameraUsageDescription</key>
	<string>用于拍摄商品、单据和凭证</string>
	<key>NSPhotoLibraryUsageDescription</key>
	<string>用于选择商品、单据和凭证的图片</string>
	<key>NSPhotoLibraryAddUsageDescription</key>
	<string>用于保存图片</string>
`,
  )
  beforeEnd(
    'ios/App/App/AppDelegate.swift',
    '}',
    `    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
`,
  )
}

if (!process.env.VITE_WEB_HOST)
  console.warn('\nVITE_WEB_HOST is not set: on a phone this app has no server to talk to.')

/** Gives the shell its icon and splash from the mark, whose own ground goes on to the icon's edge. */
function draw() {
  const assets = mkdtempSync('node_modules/.assets-')
  const mark = readFileSync('public/kalvo.svg', 'utf8')
  writeFileSync(`${assets}/logo.svg`, mark.replace('<svg ', '<svg width="1024" height="1024" '))
  const colours = { iconBackgroundColor: '#1d2129', splashBackgroundColor: '#ffffff' } // by night as by day
  const options = Object.entries(colours).flatMap(([name, colour]) => [
    `--${name}=${colour}`,
    `--${name}Dark=${colour}`,
  ])
  run('npx', '--yes', '@capacitor/assets@4.0.0', 'generate', `--${shell}`, `--assetPath=${assets}`, ...options)
  rmSync(assets, { recursive: true })
}

/** Adds lines before the last `end` of a file, unless it has them. */
function beforeEnd(path, end, lines) {
  const text = readFileSync(path, 'utf8')
  const place = text.lastIndexOf(end)
  if (!text.includes(lines)) writeFileSync(path, text.slice(0, place) + lines + text.slice(place))
}
