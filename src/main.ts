import { createApp, createSSRApp } from 'vue'
import { surely } from './shell/surely'
import { screens as assistant } from './assistant/screens'
import './look.css'
import { storage } from './platform/storage'
import App from './shell/app.vue'
import { startNavigation } from './shell/history'
import { screens } from './shell/navigation'
import { register, registerSoon, TABS } from './shell/registry'
import { restoreSession } from './shell/store'

let others: Promise<void> | undefined

/** What nothing needs before the first tap or request, and so not before the start screen lives. */
function prepare(): Promise<void> {
  if (others) return others
  restoreSession()
  others = surely(() => import('./screens')).then(({ registerScreens }) => registerScreens())
  return others
}

async function start(): Promise<void> {
  register(assistant, TABS.assistant)
  registerSoon(prepare)
  await storage.open()
  if (document.documentElement.matches('.elsewhere')) await prepare()
  startNavigation()

  // The start screen stands in the page already (`first_paint.ts`), and only comes to life here.
  const top = screens.top()!
  const stands = document.querySelector('#app')!.hasChildNodes() && top.route.path === TABS.assistant
  if (stands) await top.loaded
  if (stands) wake()
  else {
    void prepare()
    createApp(App).mount('#app')
  }
  window.onclick = null
  document.documentElement.classList.remove('elsewhere')

  // Once the first screen has been painted, the app looks around.
  requestAnimationFrame(() =>
    setTimeout(async () => {
      ;(await surely(() => import('./shell/app'))).launch()
      await prepare()
      await (await surely(() => import('./shell/ahead'))).workAhead()
    }),
  )
}

/** Does over what the user has written and tapped while the screen could only be looked at. */
function wake(): void {
  const field = document.activeElement
  const written = field instanceof HTMLTextAreaElement ? field.value : ''
  createSSRApp(App).mount('#app')
  void prepare()
  if (field instanceof HTMLTextAreaElement) {
    field.value = written
    for (const event of ['focus', 'input']) field.dispatchEvent(new Event(event))
  }
  window.early?.click()
}

void start()
