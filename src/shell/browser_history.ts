import { watch } from 'vue'
import { device } from '../platform/device'
import { openDeepLink, openScreen, restoreStack, type SavedScreen, serializeStack, systemBack } from './navigation'
import { ensureAllRegistered, TABS } from './route_registry'

/** The state that the app stores in an entry of the browser's history. `at`: position of the entry, counted from 0. */
interface Entry {
  at: number
  /** The open screens, which a page reload opens again. */
  screens?: SavedScreen[]
  /** A screen other than the start screen is open. Makes `index.html` hide the start screen after a page reload. */
  elsewhere?: boolean
}
const entry = (): Entry | null => history.state

/** Position of the current entry in the browser's history; 0 is the entry with which the page was opened. */
let at = 0

/**
 * Adds entries to the browser's history until there is one for each open screen, and one more in case a sheet is open.
 * Without them, the back button would leave the app. Also called on taps, because Chrome's back button skips entries
 * that were added without a tap.
 */
function addEntries(): void {
  if (at > serializeStack().length) return
  while (at <= serializeStack().length) history.pushState({ at: ++at } satisfies Entry, '')
  keepScreens()
}

function onPopState(): void {
  if (location.hash) {
    history.replaceState({ at: ++at } satisfies Entry, '')
    keepScreens()
    return void ensureAllRegistered().then(openHash)
  }
  const before = at
  at = entry()?.at ?? 0
  if (at <= before && !systemBack()) return history.go(-at - 1)
  if (!at) addEntries() // otherwise the next press of the back button would leave the app
  keepScreens() // this entry has stored no screens yet, or outdated ones
}

/**
 * Opens the screen that the page's address names after `#`. Removes that part from the address bar, because it can
 * contain people's names and phone numbers.
 */
function openHash(): boolean {
  const address = location.hash.slice(1)
  if (location.hash) history.replaceState(history.state, '', location.pathname + location.search)
  return openDeepLink(address)
}

let saveTimer: ReturnType<typeof setTimeout> | undefined
let lastSaved = 0

/**
 * Stores the open screens in the current history entry, at most every 200 ms because browsers limit the number of such
 * changes. This can't wait until the page closes: browsers ignore changes then.
 */
function keepScreens(): void {
  clearTimeout(saveTimer)
  const pause = Date.now() - lastSaved < 200 ? 200 : 0
  saveTimer = setTimeout(() => {
    lastSaved = Date.now()
    const screens = serializeStack()
    const elsewhere = screens.some(({ path }) => path !== TABS.assistant)
    history.replaceState({ at, screens, elsewhere } satisfies Entry, '')
  }, pause)
}

export function startNavigation(): void {
  device.onBack(() => systemBack() || void device.quit())
  if (device.native) return openScreen(TABS.assistant)
  at = entry()?.at ?? 0 // a page reload keeps the state of the entry
  watch(serializeStack, (screens) => screens.length > 1 && addEntries(), { flush: 'sync' })
  watch(serializeStack, keepScreens)
  if (!openHash() && !restoreStack(entry()?.screens ?? [])) openScreen(TABS.assistant)
  addEventListener('popstate', onPopState)
  addEventListener('click', addEntries, true)
}
