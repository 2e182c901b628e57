import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { screens as assistant } from './assistant/screens'
import App from './shell/app.vue'
import { openScreen, screens } from './shell/navigation'
import { registerRoutes, TABS } from './shell/route_registry'

/** Renders the start screen to HTML. The build puts it into the page, so that it is visible before any script runs. */
export async function firstPaint(): Promise<string> {
  registerRoutes(assistant, TABS.assistant)
  openScreen(TABS.assistant)
  const start = screens.top()!
  await start.loaded
  const markup = await renderToString(createSSRApp(App))
  start.destroy() // cancels the screen's timers
  return markup
}
