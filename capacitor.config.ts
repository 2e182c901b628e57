import type { CapacitorConfig } from '@capacitor/cli'

export default {
  appId: 'com.kalvo.app',
  appName: 'Kalvo',
  webDir: 'dist',
  backgroundColor: '#ffffff',
  plugins: {
    // The app sends its session in a header of each request. Cookies from the servers would be sent besides or instead,
    // even after a sign-out. (iOS also stores cookies of requests elsewhere; `tools/phone_shell.mjs` turns that off.)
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
