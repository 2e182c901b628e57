/// <reference types="vite/client" />
import 'vue'

declare module 'vue' {
  /** Attributes that templates may set on every component. The types of library components lack them. */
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
    /** The last tap on a button or field before Vue had started. Stored by `index.html`, repeated by `main.ts`. */
    early?: MouseEvent
    /** Capacitor's global object. Only the phone apps have it; they define it before the page's own scripts run. */
    Capacitor?: { isNativePlatform(): boolean; getPlatform(): 'ios' | 'android' | 'web' }
  }

  /** The version in `package.json`. The phone apps use the version of their installed package instead. */
  const __VERSION__: string
}
