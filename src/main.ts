import { createApp } from 'vue'
import './look.css'
import { storage } from './platform/storage'
import { registerScreens } from './screens'
import App from './shell/app.vue'
import { startNavigation } from './shell/navigation'
import { restoreSession } from './shell/store'

async function start(): Promise<void> {
  await storage.open()
  restoreSession() // before any screen can ask for something
  registerScreens()
  startNavigation()
  createApp(App).mount('#app')

  // Once the first screen has been painted, the app looks around.
  requestAnimationFrame(() => setTimeout(async () => (await import('./shell/app')).launch()))
}

void start()
