import type { Component } from 'vue'
import type { Path } from './routes'

export interface Route {
  path: Path
  title: string
  /** The screen itself, loaded when it is first opened. Without one the screen is still to be built. */
  view?: () => Promise<{ default: Component }>
  /** The screen receives the pull-down refresh. */
  refresh?: true
  /** Wanted so often from a tab that its code is fetched with the tab's. */
  near?: true
  /** One of the three tab roots. */
  tab?: true
}

export const TABS = {
  mall: '/pages/ic_index/ic_components',
  assistant: '/pages/aiQA/agent',
  personal: '/pages/personal/personal',
} as const

const routes = new Map<string, Route>()
const homes = new Map<Route, string>()

/** Makes a room's screens known. `home` is the tab over which they open when an address leads straight to them. */
export function register(screens: Route[], home: string): void {
  for (const route of screens) {
    const tab = Object.values<string>(TABS).includes(route.path)
    const known = tab ? { ...route, tab } : route
    routes.set(route.path, known as Route)
    homes.set(known as Route, home)
  }
}

export const routeOf = (path: string): Route | undefined => routes.get(path.startsWith('/') ? path : `/${path}`)

/** Most screens become known only when the start screen lives already. What leads to them before calls for them. */
let others = (): Promise<unknown> => Promise.resolve()

export function registerSoon(call: () => Promise<unknown>): void {
  others = call
}
export const allKnown = (): Promise<unknown> => others()

export const homeOf = (route: Route): string => homes.get(route)!
export const allRoutes = (): Route[] => [...routes.values()]
