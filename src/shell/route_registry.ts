import type { Component } from 'vue'
import type { Path } from './routes'

/** What a room's `screens.ts` says of a screen. */
export interface ScreenDefinition {
  title: string
  /** The screen itself, loaded when it is first opened. */
  view: () => Promise<{ default: Component }>
  /** The screen receives the pull-down refresh. */
  refresh?: true
  /** Wanted so often from a tab that its code is fetched with the tab's. */
  preload?: true
}
/** The screens of a room, each under its path. */
export type ScreenDefinitions = { [P in Path]?: ScreenDefinition }

export interface Route extends ScreenDefinition {
  path: Path
  /** The tab over which it opens when an address leads straight to it. */
  homeTab: Path
  /** One of the three tab roots. */
  isTab: boolean
}

export const TABS = {
  mall: '/pages/ic_index/ic_components',
  assistant: '/pages/aiQA/agent',
  personal: '/pages/personal/personal',
} as const

const routes = new Map<string, Route>()

/** Makes a room's screens known, which open over the tab `homeTab`. */
export function registerRoutes(screens: ScreenDefinitions, homeTab: Path): void {
  const tabs: Path[] = Object.values(TABS)
  for (const [path, entry] of Object.entries(screens) as [Path, ScreenDefinition][])
    routes.set(path, { ...entry, path, homeTab, isTab: tabs.includes(path) })
}

/** The screen that a text names, which may come from outside. */
export const routeOf = (path: string): Route | undefined => routes.get(path.startsWith('/') ? path : `/${path}`)

/** Most screens become known only when the start screen lives already. What leads to them before calls for them. */
let others = (): Promise<unknown> => Promise.resolve()

export function setScreensLoader(call: () => Promise<unknown>): void {
  others = call
}
export const whenAllRegistered = (): Promise<unknown> => others()

export const allRoutes = (): Route[] => [...routes.values()]
