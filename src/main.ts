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
import { continueUserAction, observePageChanges, startTapGuard } from './shell/tap_guard'

let otherScreens: Promise<void> | undefined

/**
 * Loads and registers all screens except the assistant's, and loads their shared CSS. Called after the first paint, or
 * earlier if the app opens with one of these screens.
 */
const loadOtherScreens = (): Promise<void> =>
  (otherScreens ??= retryImport(() => import('./screens')).then(({ registerScreens }) => registerScreens()))

async function start(): Promise<void> {
  startTapGuard()
  registerRoutes(assistant, TABS.assistant)
  setScreensLoader(loadOtherScreens)
  await storage.open()
  restoreSession() // before any screen sends a request
  if (location.hash || document.documentElement.matches('.elsewhere')) {
    // Not awaited: if requests are refused before the session is renewed, `retryAfterRenewal` repeats them.
    if (store.head.userkey) void renewSession()
    await loadOtherScreens()
  }
  startNavigation()

  // The page already contains the start screen's HTML, which the build has rendered (`first_paint.ts`). If the app
  // opens with the start screen, Vue hydrates this HTML instead of rendering the screen again.
  const top = screens.top()!
  const isPrerendered = document.querySelector('#app')!.hasChildNodes() && top.route.path === TABS.assistant
  if (isPrerendered) await top.loaded
  if (isPrerendered) hydrateStartScreen()
  else {
    await loadOtherScreens()
    createApp(App).mount('#app')
  }
  window.onclick = null
  document.documentElement.classList.remove('elsewhere')

  // Everything else waits until the first screen has been painted.
  requestAnimationFrame(() =>
    setTimeout(async () => {
      observePageChanges()
      const registered = loadOtherScreens()
      await launchWithConsent()
      await registered
      ;(await import('./screens')).watchPayments()
      await (await retryImport(() => import('./shell/preload'))).preloadScreens()
    }),
  )
}

/**
 * Starts the app's background tasks. The Android app first asks for the user's consent, because some of them send data
 * about the user to other companies.
 */
async function launchWithConsent(): Promise<void> {
  const { startBackgroundTasks } = await retryImport(() => import('./shell/launch'))
  if (device.native && device.kind === 'android') {
    const { requireConsent } = await import('./shell/privacy')
    if (!(await requireConsent())) return
  }
  startBackgroundTasks()
}

/**
 * Makes the prerendered start screen interactive. Then repeats the input events for the text that the user has already
 * typed, and the last tap, because Vue has missed them.
 */
function hydrateStartScreen(): void {
  const field = document.activeElement
  const typedText = field instanceof HTMLTextAreaElement ? field.value : ''
  createSSRApp(App).mount('#app')
  if (field instanceof HTMLTextAreaElement) {
    field.value = typedText
    for (const event of ['focus', 'input']) field.dispatchEvent(new Event(event))
  }
  // Repeats the last tap with its original event, because `tap_guard.ts` needs the position of the tap.
  window.early?.target!.dispatchEvent(window.early)
}

void continueUserAction(start()) // makes `tap_guard.ts` accept taps on the first screen at once
