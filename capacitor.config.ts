import type { CapacitorConfig } from '@capacitor/cli'

export default {
  appId: 'com.kalvo.app',
  appName: 'Kalvo',
  webDir: 'dist',
  backgroundColor: '#ffffff',
  plugins: {
    // The status bar lies over the page, which keeps its place free by itself. Not in Android, where the keyboard would then
    // lie over it too: over the entry in which the user writes.
    StatusBar: { overlaysWebView: !process.argv.includes('android'), style: 'LIGHT', backgroundColor: '#ffffff' },
    PushNotifications: { presentationOptions: ['alert', 'sound'] },
  },
} satisfies CapacitorConfig
