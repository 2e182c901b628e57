import type { CapacitorConfig } from '@capacitor/cli'

export default {
  appId: 'com.kalvo.app',
  appName: 'Kalvo',
  webDir: 'dist',
  backgroundColor: '#ffffff',
  plugins: {
    // The status bar lies over the page, which keeps its place free by itself.
    StatusBar: { overlaysWebView: true, style: 'LIGHT', backgroundColor: '#ffffff' },
    PushNotifications: { presentationOptions: ['alert', 'sound'] },
  },
} satisfies CapacitorConfig
