/// <reference types="vite/client" />

interface ImportMetaEnv {
  readonly [name: `VITE_${string}`]: string | undefined
}

interface Window {
  /** What was tapped before the app was alive; see `index.html`. */
  early?: HTMLElement
  /** Put there by the phone shells before the page's own scripts run. */
  Capacitor?: { isNativePlatform(): boolean; getPlatform(): 'ios' | 'android' | 'web' }
}

/** The installed version where no app store has installed one. */
declare const __VERSION__: string
