/// <reference types="vite/client" />
import 'vue'

declare module 'vue' {
  /** What a component from a library hands on to its outermost element, though its types don't say so. */
  interface ComponentCustomProps {
    role?: string
    inert?: boolean
    onKeydown?: (event: KeyboardEvent) => unknown
  }
}

declare global {
  interface ImportMetaEnv {
    readonly [name: `VITE_${string}`]: string | undefined
  }

  interface Window {
    /** The tap that hit a control before the app was alive; see `index.html`. */
    early?: MouseEvent
    /** Put there by the phone shells before the page's own scripts run. */
    Capacitor?: { isNativePlatform(): boolean; getPlatform(): 'ios' | 'android' | 'web' }
  }

  /** The installed version where no app store has installed one. */
  const __VERSION__: string
}
