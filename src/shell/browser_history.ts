import { watch } from 'vue'
import { device } from '../platform/device'
import { openDeepLink, openScreen, restoreStack, type SavedScreen, serializeStack, systemBack } from './navigation'
import { TABS, whenAllRegistered } from './route_registry'

/** What an entry of the browser's history holds. */
interface Entry {
  at: number
  /** What to open when the page is loaded again. */
  screens?: SavedScreen[]
  /** The start screen isn't all of it (`index.html`). */
  elsewhere?: boolean
}
const entry = (): Entry | null => history.state

/**
 * A browser's back button is ours while entries of the app lie above the page's own in the history: one for each screen,
 * and one for what lies over it. Chrome passes over those that were added since the user's last touch, and would leave
 * the app with them. So they are added when he taps and when a screen opens, not while he goes back.
 */
let at = 0

function addEntries(): void {
  if (at > serializeStack().length) return
  while (at <= serializeStack().length) history.pushState({ at: ++at } satisfies Entry, '')
  keepScreens()
}

function travelled(): void {
  if (location.hash) {
    history.replaceState({ at: ++at } satisfies Entry, '')
    keepScreens()
    return void whenAllRegistered().then(openHash)
  }
  const before = at
  at = entry()?.at ?? 0
  if (at <= before && !systemBack()) return history.go(-at - 1)
  if (!at) addEntries()
  keepScreens() // this entry holds none yet, or those of another time
}

/** Opens what the address names after `#`, and takes it out of the bar: it can hold numbers and names of people. */
function openHash(): boolean {
  const address = location.hash.slice(1)
  if (location.hash) history.replaceState(history.state, '', location.pathname + location.search)
  return openDeepLink(address)
}

let keeping: ReturnType<typeof setTimeout> | undefined
let last = 0

/** At once, or a moment after the last time: browsers take only so many changes in a row, and none when the page is left. */
function keepScreens(): void {
  clearTimeout(keeping)
  const pause = Date.now() - last < 200 ? 200 : 0
  keeping = setTimeout(() => {
    last = Date.now()
    const screens = serializeStack()
    const elsewhere = screens.some(({ path }) => path !== TABS.assistant)
    history.replaceState({ at, screens, elsewhere } satisfies Entry, '')
  }, pause)
}

export function startNavigation(): void {
  device.onBack(() => systemBack() || void device.quit())
  if (device.native) return openScreen(TABS.assistant)
  at = entry()?.at ?? 0 // the page has been loaded again
  watch(serializeStack, (screens) => screens.length > 1 && addEntries(), { flush: 'sync' })
  watch(serializeStack, keepScreens)
  if (!openHash() && !restoreStack(entry()?.screens ?? [])) openScreen(TABS.assistant)
  addEventListener('popstate', travelled)
  addEventListener('click', addEntries, true)
}
