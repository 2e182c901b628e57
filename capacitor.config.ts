import type { CapacitorConfig } from '@capacitor/cli'

export default {
  appId: 'com.kalvo.app',
  appName: 'Kalvo',
  webDir: 'dist',
  backgroundColor: '#ffffff',
  plugins: {
    // The app sends its session in a header of each request. Cookies set by the servers would be sent too, or replace
    // that header, even after a sign-out. (On iOS, `tools/phone_shell.mjs` also has to disable the cookies of requests.)
    CapacitorCookies: { disabled: true },
    // The page extends below the phone's status bar and navigation bar; its CSS keeps their space free. `LIGHT` gives
    // the bars dark icons even in dark mode, because the app's background is always light.
    SystemBars: { style: 'LIGHT', initialViewportFitValueHint: 'cover' },
    Badge: { autoClear: true },
    // Makes iOS show push messages while the app is open. On Android, the app shows all messages itself (`launch.ts`), so
    // with this option they would appear twice.
    ...(process.argv.includes('ios') && { PushNotifications: { presentationOptions: ['banner', 'list', 'sound'] } }),
  },
} satisfies CapacitorConfig
