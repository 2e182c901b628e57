import { settings } from '../settings'
import { device } from './device'

interface CarrierPlugin {
  prefetch(): Promise<void>
}

/**
 * Prepares one-tap sign-in by the phone's network operator. This sends data to the operator, so the user must first
 * accept the privacy policy. The app asks only Android users for that, so this does nothing on iOS.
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
