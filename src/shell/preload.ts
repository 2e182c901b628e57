import { watch } from 'vue'
import { whenIdle } from './idle'
import { loadScreenComponent, prebuildTab, screens } from './navigation'
import { retryImport } from './retry_import'
import { allRoutes, type Route, routeOf, TABS } from './route_registry'

let scrolled = -Infinity
addEventListener('scroll', () => (scrolled = performance.now()), { capture: true, passive: true })

/** Not while a list moves under the finger: the styles of a new screen would make it stutter. */
async function still(): Promise<void> {
  while (performance.now() - scrolled < 500) await new Promise((done) => setTimeout(done, 500))
}

const fetched = new Set<Route>()

async function fetchAhead(routes: Route[]): Promise<void> {
  for (const route of routes) {
    if (fetched.has(route)) continue
    fetched.add(route)
    await still()
    await whenIdle(5)
    await loadScreenComponent(route).catch(() => fetched.delete(route))
  }
}

/**
 * A screen whose code is there stands at once when it is tapped, also without a network. So the tabs are fetched as soon
 * as the start screen lives, and the screens that open over a tab when the user has come to it.
 */
export async function preloadScreens(): Promise<void> {
  void retryImport(() => import('./dialogs.vue')) // a dialog must stand even when the network has gone
  await fetchAhead(Object.values(TABS).map((path) => routeOf(path)!))
  for (const path of [TABS.personal, TABS.mall]) {
    await whenIdle()
    prebuildTab(path)
  }
  await fetchAhead(allRoutes().filter(({ preload }) => preload))
  const { connection } = navigator as { connection?: { saveData?: boolean } }
  if (connection?.saveData) return
  watch(
    () => screens.currentTab(),
    (home) => void fetchAhead(allRoutes().filter((route) => route.homeTab === home)),
    { immediate: true },
  )
}
