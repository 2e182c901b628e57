// Lays what has been built into a phone shell, and makes of what Capacitor gives everybody the shell of this app.
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { run } from './setup.mjs'

const read = (path) => readFileSync(path, 'utf8')

/** A shell that isn't there yet is made, and gets its pictures by `draw`. */
export function lay(shell, draw = () => {}) {
  // Each generation of Capacitor makes its shells anew: an older one doesn't fit the plugins, and no store takes it.
  const generation = JSON.parse(read(`node_modules/@capacitor/${shell}/package.json`)).version.split('.')[0]
  const mark = `${shell}/.capacitor`
  const there = existsSync(shell)
  if (there && !(existsSync(mark) && read(mark) === generation)) {
    console.error(
      `The folder ${shell}/ was made with another version of Capacitor. Save your own files from it, delete it, and run this again.`,
    )
    process.exit(1)
  }
  process.env.CAP_TELEMETRY_DISABLED = '1'
  run('npx', '--yes', 'node@24', 'node_modules/.bin/cap', there ? 'sync' : 'add', shell) // it takes no older Node.js
  writeFileSync(mark, generation)
  if (!there) draw()

  // Nobody asks for the compressed files here, and Android's build stops at them: it takes `x.js.gz` for another `x.js`.
  const page = { android: 'android/app/src/main/assets/public', ios: 'ios/App/App/public' }[shell]
  for (const name of readdirSync(page, { recursive: true })) if (/\.(br|gz)$/.test(name)) rmSync(`${page}/${name}`)

  const { version } = JSON.parse(read('package.json'))
  const code = version.split('.').reduce((sum, part, n) => sum + part * [1000, 100, 1][n], 0) // 4772 for 4.7.72
  if (shell === 'android') patchAndroid(version, code)
  else patchIos(version, code)
}

function patchAndroid(version, code) {
  const gradle = 'android/app/build.gradle'
  patch(gradle, /versionCode \d+/, `versionCode ${code}`)
  patch(gradle, /versionName ".*"/, `versionName "${version}"`)

  // Android would copy the session to the cloud, and to whatever phone that is set up from there. From Android 12 on, a new
  // phone also takes it over from this one, unless each place is named. Up to Android 10, files can be saved where their user
  // finds them only in the older way, and with his permission.
  const manifest = 'android/app/src/main/AndroidManifest.xml'
  patch(
    manifest,
    'android:allowBackup="true"',
    `android:allowBackup="false"
        android:dataExtractionRules="@xml/data_extraction_rules"
        android:requestLegacyExternalStorage="true"`,
  )
  const places = ['root', 'file', 'database', 'sharedpref'].flatMap((place) => [place, `device_${place}`])
  writeFileSync(
    'android/app/src/main/res/xml/data_extraction_rules.xml',
    `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
    <device-transfer>
${[...places, 'external'].map((place) => `        <exclude domain="${place}" path="." />`).join('\n')}
    </device-transfer>
</data-extraction-rules>
`,
  )
  patch(
    manifest,
    '</manifest>',
    `    <uses-permission android:name="android.permission.READ_EXTERNAL_STORAGE" android:maxSdkVersion="29" />
    <uses-permission android:name="android.permission.WRITE_EXTERNAL_STORAGE" android:maxSdkVersion="29" />
</manifest>`,
  )
  // The page ends above the keyboard.
  patch(
    manifest,
    'android:launchMode="singleTask"',
    'android:launchMode="singleTask"\n            android:windowSoftInputMode="adjustResize"',
  )
  // Firebase would fetch a name for this phone as soon as the process starts. The app asks for it at the sign-in.
  patch(
    manifest,
    '    </application>',
    `        <meta-data android:name="firebase_messaging_auto_init_enabled" android:value="false" />
    </application>`,
  )

  // The app is light, also by night.
  const styles = 'android/app/src/main/res/values/styles.xml'
  patch(styles, 'Theme.AppCompat.DayNight.NoActionBar', 'Theme.AppCompat.Light.NoActionBar')
  patch(
    styles,
    'parent="Theme.SplashScreen">',
    `parent="Theme.SplashScreen">
        <item name="windowSplashScreenBackground">@android:color/white</item>`,
  )
}

function patchIos(version, code) {
  const project = 'ios/App/App.xcodeproj/project.pbxproj'
  patch(project, /CURRENT_PROJECT_VERSION = .*;/g, `CURRENT_PROJECT_VERSION = ${code};`)
  patch(project, /MARKETING_VERSION = .*;/g, `MARKETING_VERSION = ${version};`)

  // iOS ends an app that reaches for the camera or the album without a word on why, and shows what the user has saved only
  // when it is told to. By night the app stays light.
  patch(
    'ios/App/App/Info.plist',
    '</dict>\n</plist>',
    `	<key>LSSupportsOpeningDocumentsInPlace</key>
	<true/>
	<key>NSCameraUsageDescription</key>
	<string>用于拍摄商品、单据和凭证</string>
	<key>NSPhotoLibraryAddUsageDescription</key>
	<string>用于保存图片</string>
	<key>NSPhotoLibraryUsageDescription</key>
	<string>用于选择商品、单据和凭证的图片</string>
	<key>UIFileSharingEnabled</key>
	<true/>
	<key>UIUserInterfaceStyle</key>
	<string>Light</string>
</dict>
</plist>`,
  )

  // What iOS itself writes into the app (the camera, the menu over a text) is in the app's language.
  patch('ios/App/App/Info.plist', '<string>en</string>', '<string>zh_CN</string>')

  // Closes the jar in which requests keep the servers' cookies (`capacitor.config.ts` tells why). The shell hears of push
  // messages only through the other two.
  patch(
    'ios/App/App/AppDelegate.swift',
    'class AppDelegate: NSObject, UIApplicationDelegate {\n',
    `class AppDelegate: NSObject, UIApplicationDelegate {
    override init() {
        super.init()
        HTTPCookieStorage.shared.cookieAcceptPolicy = .never
    }

    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }

`,
  )

  // The App Store takes no app that doesn't say why it keeps settings and looks at the dates of files.
  writeFileSync(
    'ios/App/App/PrivacyInfo.xcprivacy',
    `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>NSPrivacyAccessedAPITypes</key>
	<array>
${reason('UserDefaults', 'CA92.1')}
${reason('FileTimestamp', 'C617.1')}
	</array>
</dict>
</plist>
`,
  )
  // It joins the project as `config.xml` did, line by line.
  const beside = (line) =>
    line + line.replaceAll('config.xml', 'PrivacyInfo.xcprivacy').replaceAll('2FAD976', '2FAD977')
  if (!read(project).includes('PrivacyInfo')) patch(project, /^.* config\.xml .*\n/gm, beside)
}

function reason(kind, why) {
  return `		<dict>
			<key>NSPrivacyAccessedAPIType</key>
			<string>NSPrivacyAccessedAPICategory${kind}</string>
			<key>NSPrivacyAccessedAPITypeReasons</key>
			<array>
				<string>${why}</string>
			</array>
		</dict>`
}

/** Puts one text in place of another, unless it stands there already. */
function patch(path, from, to) {
  const text = read(path)
  if (typeof to === 'string' && text.includes(to)) return
  const patched = text.replace(from, to)
  if (patched === text) throw new Error(`${path} has no match for ${from}`)
  writeFileSync(path, patched)
}
