import type { CapacitorConfig } from '@capacitor/cli'

export default {
  appId: 'com.kalvo.app',
  appName: 'Kalvo',
  webDir: 'dist',
  backgroundColor: '#ffffff',
  plugins: {
    // The app names its session itself in each request. A cookie that a server has set would go out beside it, or in its
    // place, also after a sign-out. (On iOS, requests have a jar of their own: `tools/phone.mjs` closes it.)
    CapacitorCookies: { disabled: true },
    // The page lies under the system's bars and keeps their place free by itself. Its ground is light, also by night.
    SystemBars: { style: 'LIGHT', initialViewportFitValueHint: 'cover' },
    Badge: { autoClear: true },
    // Android leaves every message to the app, and would show it a second time.
    ...(process.argv.includes('ios') && { PushNotifications: { presentationOptions: ['banner', 'list', 'sound'] } }),
  },
} satisfies CapacitorConfig
