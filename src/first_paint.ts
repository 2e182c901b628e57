import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { screens as assistant } from './assistant/screens'
import App from './shell/app.vue'
import { openScreen, screens } from './shell/navigation'
import { registerRoutes, TABS } from './shell/route_registry'

/** The start screen as markup. The build lays it into the page, where it can be read before any script has run. */
export async function firstPaint(): Promise<string> {
  registerRoutes(assistant, TABS.assistant)
  openScreen(TABS.assistant)
  const start = screens.top()!
  await start.loaded
  const markup = await renderToString(createSSRApp(App))
  start.destroy() // and with it what it had planned
  return markup
}
