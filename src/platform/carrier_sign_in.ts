import { settings } from '../settings'
import { device } from './device'

interface CarrierPlugin {
  prefetch(): Promise<void>
}

/**
 * Prepares one-tap sign-in by the phone's network operator. Android only, where the privacy terms are accepted first.
 */
export const carrierSignIn = {
  async prefetch(): Promise<void> {
    if (!device.native || device.kind !== 'android') return
    const { registerPlugin } = await import('@capacitor/core')
    await registerPlugin<CarrierPlugin>(settings.carrierPlugin)
      .prefetch()
      .catch(() => {})
  },
}
