import { settings } from '../settings'
import { device } from './device'

interface AttributionPlugin {
  init(options: { delayedStart: boolean; allowIdfa: boolean; allowOaid: boolean }): Promise<void>
  event(options: { name: string }): Promise<void>
}

let plugin: AttributionPlugin | undefined

/** Tells the install-attribution service which steps a new user takes. Browsers have none. */
export const attribution = {
  async start(): Promise<void> {
    if (!device.native) return
    const { registerPlugin } = await import('@capacitor/core')
    plugin = registerPlugin<AttributionPlugin>(settings.attributionPlugin)
    await plugin.init({ delayedStart: false, allowIdfa: true, allowOaid: true }).catch(() => {})
    await attribution.send('active')
  },

  async send(name: 'active' | 'authorization' | 'active_register' | 'active_pay'): Promise<void> {
    await plugin?.event({ name }).catch(() => {})
  },
}
