import type { CapacitorConfig } from '@capacitor/cli'

export default {
  appId: 'com.kalvo.app',
  appName: 'Kalvo',
  webDir: 'dist',
  backgroundColor: '#ffffff',
  // On phones whose WebView is too old for the app, shows a page that asks the user to update it, instead of a white screen.
  // Not for iOS, which would also show this page whenever a navigation is cancelled.
  ...(process.argv.includes('android') && {
    android: { minWebViewVersion: 97 },
    server: { errorPath: 'old_webview.html' },
  }),
  plugins: {
    // Turns off cookies. The app itself sends its session in a header of each request. A stored cookie could add
    // another session or replace the app's, even after a sign-out. (iOS: see also `tools/phone_shell.mjs`.)
    CapacitorCookies: { disabled: true },
    // The page extends below the phone's status bar and navigation bar; its CSS keeps their space free. `LIGHT` gives
    // the bars dark icons even in dark mode, because the app's background is always light.
    SystemBars: { style: 'LIGHT', initialViewportFitValueHint: 'cover' },
    Badge: { autoClear: true },
    // Makes iOS show push messages while the app is open. On Android, the app shows them itself (`shell/launch.ts`), so
    // this option would show them twice.
    ...(process.argv.includes('ios') && { PushNotifications: { presentationOptions: ['banner', 'list', 'sound'] } }),
  },
} satisfies CapacitorConfig
