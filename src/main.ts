import './look/start.css'
import { createApp, createSSRApp } from 'vue'
import { screens as assistant } from './assistant/screens'
import { device } from './platform/device'
import { storage } from './platform/storage'
import App from './shell/app.vue'
import { startNavigation } from './shell/browser_history'
import { screens } from './shell/navigation'
import { retryImport } from './shell/retry_import'
import { registerRoutes, setScreensLoader, TABS } from './shell/route_registry'
import { renewSession } from './shell/session'
import { restoreSession, store } from './shell/store'
import { asUserAction, observePageChanges, startTapGuard } from './shell/tap_guard'

let others: Promise<void> | undefined

/** All other screens, and the look that they share. They come when the start screen lives, or when something leads to them. */
const fetchScreens = (): Promise<void> =>
  (others ??= retryImport(() => import('./screens')).then(({ registerScreens }) => registerScreens()))

async function start(): Promise<void> {
  startTapGuard()
  registerRoutes(assistant, TABS.assistant)
  setScreensLoader(fetchScreens)
  await storage.open()
  restoreSession() // before any screen can ask for something
  if (location.hash || document.documentElement.matches('.elsewhere')) {
    if (store.head.userkey) void renewSession() // what a screen reads meanwhile is asked for again
    await fetchScreens()
  }
  startNavigation()

  // The start screen stands in the page already (`first_paint.ts`), and only comes to life here.
  const top = screens.top()!
  const stands = document.querySelector('#app')!.hasChildNodes() && top.route.path === TABS.assistant
  if (stands) await top.loaded
  if (stands) wake()
  else {
    await fetchScreens()
    createApp(App).mount('#app')
  }
  window.onclick = null
  document.documentElement.classList.remove('elsewhere')

  // Once the first screen has been painted, the app looks around.
  requestAnimationFrame(() =>
    setTimeout(async () => {
      observePageChanges()
      const known = fetchScreens()
      await begin()
      await known
      ;(await import('./screens')).watchPayments()
      await (await retryImport(() => import('./shell/preload'))).preloadScreens()
    }),
  )
}

/** The launch. In Android's shell the user is asked first: it tells others about him. */
async function begin(): Promise<void> {
  const { launch } = await retryImport(() => import('./shell/launch'))
  if (device.native && device.kind === 'android') {
    const { requireConsent } = await import('./shell/privacy')
    if (!(await requireConsent())) return
  }
  launch()
}

/** Does over what the user has written and tapped while the screen could only be looked at. */
function wake(): void {
  const field = document.activeElement
  const written = field instanceof HTMLTextAreaElement ? field.value : ''
  createSSRApp(App).mount('#app')
  if (field instanceof HTMLTextAreaElement) {
    field.value = written
    for (const event of ['focus', 'input']) field.dispatchEvent(new Event(event))
  }
  window.early?.target!.dispatchEvent(window.early) // with its place: a second tap there is watched
}

void asUserAction(start()) // what comes up has been waited for
