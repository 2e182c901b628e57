import type { Component } from 'vue'
import type { Path } from './routes'

/** How the `screens.ts` of a feature folder describes a screen. */
export interface ScreenDefinition {
  title: string
  /** Loads the screen's component. Called before the screen is first shown. */
  view: () => Promise<{ default: Component }>
  /** The user can pull the screen down to refresh it. The screen then gets a `refresh` event. */
  refresh?: true
  /** Users open this screen so often from a tab that its code is loaded right after the code of the tabs. */
  preload?: true
}
/** The screens of a feature folder, by path. */
export type ScreenDefinitions = { [P in Path]?: ScreenDefinition }

export interface Route extends ScreenDefinition {
  path: Path
  /** The tab that this screen belongs to. A deep link to the screen opens it above this tab. */
  homeTab: Path
  /** True for the root screens of the three tabs. */
  isTab: boolean
}

export const TABS = {
  mall: '/pages/ic_index/ic_components',
  assistant: '/pages/aiQA/agent',
  personal: '/pages/personal/personal',
} as const

const routes = new Map<string, Route>()

/** Registers screens, so that they can be opened. `homeTab`: the tab that the screens belong to. */
export function registerRoutes(screens: ScreenDefinitions, homeTab: Path): void {
  const tabs: Path[] = Object.values(TABS)
  for (const [path, entry] of Object.entries(screens) as [Path, ScreenDefinition][])
    routes.set(path, { ...entry, path, homeTab, isTab: tabs.includes(path) })
}

/** Returns the route for a path, or undefined if it isn't registered. The path may lack its first slash. */
export const routeOf = (path: string): Route | undefined => routes.get(path.startsWith('/') ? path : `/${path}`)

/**
 * Registers the screens that aren't needed at the app's start. Called after the start, or earlier if a link opens one.
 */
let registerOthers = (): Promise<unknown> => Promise.resolve()

export function setScreensLoader(register: () => Promise<unknown>): void {
  registerOthers = register
}
export const ensureAllRegistered = (): Promise<unknown> => registerOthers()

export const allRoutes = (): Route[] => [...routes.values()]
