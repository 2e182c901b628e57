import { settings } from '../settings'
import { device } from './device'

interface AttributionPlugin {
  init(options: { delayedStart: boolean; allowIdfa: boolean; allowOaid: boolean }): Promise<void>
  event(options: { name: string }): Promise<void>
}

let plugin: AttributionPlugin | undefined

/**
 * Reports a new user's steps, such as the first payment, to the service that finds out which advert brought the user.
 */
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
