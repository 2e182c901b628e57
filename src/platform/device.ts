const shell = window.Capacitor?.isNativePlatform() ? window.Capacitor : undefined

function kind(): 'ios' | 'android' | 'web' {
  const known = shell?.getPlatform()
  if (known) return known
  if (/iPhone|iPad|iPod/.test(navigator.userAgent)) return 'ios'
  return /Android/.test(navigator.userAgent) ? 'android' : 'web'
}

/** The phone itself: what it is, and the few things that only its system can do. */
export const device = {
  /** Inside one of the phone shells, not a browser. */
  native: !!shell,
  kind: kind(),

  async version(): Promise<string> {
    if (!shell) return __VERSION__
    const { App } = await import('@capacitor/app')
    return (await App.getInfo()).version
  },

  async quit(): Promise<void> {
    if (!shell) {
      window.close()
      return location.replace('about:blank') // most browsers close only what a page has opened
    }
    const { App } = await import('@capacitor/app')
    await App.exitApp()
  },

  /** Opens an address outside the app. Only web addresses and telephone numbers ever leave it. */
  async openUrl(url: string): Promise<void> {
    if (!/^(https?:|tel:)/i.test(url)) return
    if (!shell) {
      if (url.startsWith('tel:')) location.href = url
      else window.open(url, '_blank', 'noopener')
      return
    }
    const { AppLauncher } = await import('@capacitor/app-launcher')
    // iOS takes only what is encoded, and people write their numbers with blanks.
    await AppLauncher.openUrl({ url: url.startsWith('tel:') ? url.replace(/\s/g, '') : new URL(url).href })
  },

  /** The number on the app's icon. The shells clear it themselves: iOS would ask for notifications first. */
  async setBadge(count: number): Promise<void> {
    if (!shell) return void navigator.setAppBadge?.(count).catch(() => {})
    if (!count) return
    const { Badge } = await import('@capawesome/capacitor-badge')
    await Badge.set({ count }).catch(() => {})
  },

  /** The app comes back to the foreground. */
  onResume(run: () => void): void {
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && run())
  },

  /** The system's own back key or gesture. In a browser that is the back button, which navigation looks after. */
  onBack(run: () => void): void {
    if (shell) void import('@capacitor/app').then(({ App }) => App.addListener('backButton', run))
  },
}
