import { watch } from 'vue'
import { whenIdle } from './idle'
import { loadScreenComponent, prebuildTab, screens } from './navigation'
import { retryImport } from './retry_import'
import { allRoutes, type Route, routeOf, TABS } from './route_registry'

let lastScroll = -Infinity
addEventListener('scroll', () => (lastScroll = performance.now()), { capture: true, passive: true })

/** Waits until nothing has scrolled for 0.5 s. Adding the styles of a new screen would make scrolling stutter. */
async function scrollEnd(): Promise<void> {
  while (performance.now() - lastScroll < 500) await new Promise((done) => setTimeout(done, 500))
}

const fetched = new Set<Route>()

async function fetchAhead(routes: Route[]): Promise<void> {
  for (const route of routes) {
    if (fetched.has(route)) continue
    fetched.add(route)
    await scrollEnd()
    await whenIdle(5)
    await loadScreenComponent(route).catch(() => fetched.delete(route))
  }
}

/**
 * Loads the code of screens before the user opens them, so that they appear at once, even without a network. Starts
 * with the tabs and the most used screens; the other screens of a tab follow when the user opens that tab.
 */
export async function preloadScreens(): Promise<void> {
  void retryImport(() => import('./dialogs.vue')) // dialogs must work without a network too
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
