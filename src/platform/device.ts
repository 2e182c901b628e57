const shell = window.Capacitor?.isNativePlatform() ? window.Capacitor : undefined

function kind(): 'ios' | 'android' | 'web' {
  const known = shell?.getPlatform()
  if (known) return known
  if (/iPhone|iPad|iPod/.test(navigator.userAgent)) return 'ios'
  return /Android/.test(navigator.userAgent) ? 'android' : 'web'
}

/** Information about the device, and functions of its operating system. */
export const device = {
  /** True in the phone app, false in a browser. */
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
      return location.replace('about:blank') // most browsers close only windows that a script has opened
    }
    const { App } = await import('@capacitor/app')
    await App.exitApp()
  },

  /** Opens a web address in the browser, or a phone number in the dialler. Ignores other, possibly unsafe URLs. */
  async openUrl(url: string): Promise<void> {
    if (!/^(https?:|tel:)/i.test(url)) return
    if (!shell) {
      if (url.startsWith('tel:')) location.href = url
      else window.open(url, '_blank', 'noopener')
      return
    }
    const { AppLauncher } = await import('@capacitor/app-launcher')
    // iOS opens only encoded URLs and numbers without spaces.
    await AppLauncher.openUrl({ url: url.startsWith('tel:') ? url.replace(/\s/g, '') : new URL(url).href })
  },

  /**
   * Sets the number on the app's icon. In the phone app, 0 does nothing: the badge plugin removes the number by itself
   * when the app opens (`autoClear`), and a call for 0 would make iOS ask for notification permission.
   */
  async setBadge(count: number): Promise<void> {
    if (!shell) return void navigator.setAppBadge?.(count).catch(() => {})
    if (!count) return
    const { Badge } = await import('@capawesome/capacitor-badge')
    await Badge.set({ count }).catch(() => {})
  },

  /** Calls `run` whenever the app returns to the foreground. */
  onResume(run: () => void): void {
    document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && run())
  },

  /** Calls `run` on the phone's back key or gesture. The back button of browsers is handled in `browser_history.ts`. */
  onBack(run: () => void): void {
    if (shell) void import('@capacitor/app').then(({ App }) => App.addListener('backButton', run))
  },
}
