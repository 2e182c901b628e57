import { settings } from '../settings'
import { device } from './device'

interface CarrierPlugin {
  prefetch(): Promise<void>
}

/**
 * Prepares one-tap sign-in by the phone's network operator. Does nothing on iOS, because only Android users are asked
 * for their consent to the privacy policy before the app calls this.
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
