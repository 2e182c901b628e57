// Copies the built app into the Android or iOS project, and adapts the files that Capacitor creates from its templates.
import { existsSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { run } from './setup.mjs'

const read = (path) => readFileSync(path, 'utf8')

/** Updates the project in the folder `android` or `ios`. If it doesn't exist, creates it and calls `createIcons`. */
export function lay(platform, createIcons = () => {}) {
  // A project from an older major version of Capacitor doesn't work with the plugins, and the app stores reject it.
  const majorVersion = JSON.parse(read(`node_modules/@capacitor/${platform}/package.json`)).version.split('.')[0]
  const versionFile = `${platform}/.capacitor`
  const exists = existsSync(platform)
  if (exists && !(existsSync(versionFile) && read(versionFile) === majorVersion)) {
    console.error(
      `The folder ${platform}/ was made with another version of Capacitor. Back up your own changes in it, delete the folder, and run this command again.`,
    )
    process.exit(1)
  }
  process.env.CAP_TELEMETRY_DISABLED = '1'
  run('npx', '--yes', 'node@24', 'node_modules/.bin/cap', exists ? 'sync' : 'add', platform) // needs Node.js 24
  writeFileSync(versionFile, majorVersion)
  if (!exists) createIcons()

  // Deletes the compressed files, which only web servers use. With them, Android's build fails: it takes `x.js.gz` for
  // a second `x.js`.
  const folder = { android: 'android/app/src/main/assets/public', ios: 'ios/App/App/public' }[platform]
  for (const name of readdirSync(folder, { recursive: true })) if (/\.(br|gz)$/.test(name)) rmSync(`${folder}/${name}`)

  const { version } = JSON.parse(read('package.json'))
  // The app stores accept only growing build numbers. The start value -4,002,300 gives version 4.7.72 the number 4772.
  const buildNumber = version.split('.').reduce((sum, part, n) => sum + part * [1_000_000, 1_000, 1][n], -4_002_300)
  if (platform === 'android') patchAndroid(version, buildNumber)
  else patchIos(version, buildNumber)
}

function patchAndroid(version, buildNumber) {
  const gradle = 'android/app/build.gradle'
  patch(gradle, /versionCode \d+/, `versionCode ${buildNumber}`)
  patch(gradle, /versionName ".*"/, `versionName "${version}"`)

  // Keeps the user's session out of cloud backups and out of transfers to a new phone. For transfers, Android 12 and
  // later need a rule for each storage area. `requestLegacyExternalStorage` and the two permissions below are for
  // Android 10 and earlier, where the app couldn't save files in the user's folders without them.
  const manifest = 'android/app/src/main/AndroidManifest.xml'
  patch(
    manifest,
    'android:allowBackup="true"',
    `android:allowBackup="false"
        android:dataExtractionRules="@xml/data_extraction_rules"
        android:requestLegacyExternalStorage="true"`,
  )
  const storageAreas = ['root', 'file', 'database', 'sharedpref'].flatMap((area) => [area, `device_${area}`])
  writeFileSync(
    'android/app/src/main/res/xml/data_extraction_rules.xml',
    `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
    <device-transfer>
${[...storageAreas, 'external'].map((area) => `        <exclude domain="${area}" path="." />`).join('\n')}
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
  // Makes the page smaller while the keyboard is open, so that the keyboard doesn't cover its lower part.
  patch(
    manifest,
    'android:launchMode="singleTask"',
    'android:launchMode="singleTask"\n            android:windowSoftInputMode="adjustResize"',
  )
  // Keeps Firebase from requesting a push id as soon as the app starts. The app requests the id when the user signs in.
  patch(
    manifest,
    '    </application>',
    `        <meta-data android:name="firebase_messaging_auto_init_enabled" android:value="false" />
    </application>`,
  )

  // The app has no dark mode.
  const styles = 'android/app/src/main/res/values/styles.xml'
  patch(styles, 'Theme.AppCompat.DayNight.NoActionBar', 'Theme.AppCompat.Light.NoActionBar')
  patch(
    styles,
    'parent="Theme.SplashScreen">',
    `parent="Theme.SplashScreen">
        <item name="windowSplashScreenBackground">@android:color/white</item>`,
  )
}

function patchIos(version, buildNumber) {
  const project = 'ios/App/App.xcodeproj/project.pbxproj'
  patch(project, /CURRENT_PROJECT_VERSION = .*;/g, `CURRENT_PROJECT_VERSION = ${buildNumber};`)
  patch(project, /MARKETING_VERSION = .*;/g, `MARKETING_VERSION = ${version};`)

  // iOS ends an app that opens the camera or the photos without a text that explains why. The settings about documents
  // and file sharing let the user see the files that the app has saved. `Light` turns off the dark mode.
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

  // Makes iOS show its own texts in Chinese, such as those of the camera and of the menu for selected text.
  patch('ios/App/App/Info.plist', '<string>en</string>', '<string>zh_CN</string>')

  // `init` makes the app's requests ignore cookies; `capacitor.config.ts` explains why. The other functions pass on the
  // result of the registration for push messages. Capacitor's plugin doesn't get it otherwise.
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

  // The App Store rejects apps that don't declare why they store settings and read the dates of files.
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
  // Adds `PrivacyInfo.xcprivacy` to the Xcode project: copies each line about `config.xml`, with a new name and id.
  const addCopy = (line) =>
    line + line.replaceAll('config.xml', 'PrivacyInfo.xcprivacy').replaceAll('2FAD976', '2FAD977')
  if (!read(project).includes('PrivacyInfo')) patch(project, /^.* config\.xml .*\n/gm, addCopy)
}

/** Returns an entry of `PrivacyInfo.xcprivacy`: a kind of system function, and Apple's code for why the app uses it. */
function reason(kind, code) {
  return `		<dict>
			<key>NSPrivacyAccessedAPIType</key>
			<string>NSPrivacyAccessedAPICategory${kind}</string>
			<key>NSPrivacyAccessedAPITypeReasons</key>
			<array>
				<string>${code}</string>
			</array>
		</dict>`
}

/** Replaces text in a file, unless it already contains the new text. Throws an error if `from` isn't found. */
function patch(path, from, to) {
  const text = read(path)
  if (typeof to === 'string' && text.includes(to)) return
  const patched = text.replace(from, to)
  if (patched === text) throw new Error(`${path} has no match for ${from}`)
  writeFileSync(path, patched)
}
