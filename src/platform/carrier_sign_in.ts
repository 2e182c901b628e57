import { settings } from '../settings'
import { device } from './device'

interface CarrierPlugin {
  prefetch(): Promise<void>
}

/** The carrier's one-tap sign-in, which can be made ready ahead of time: where the user was asked, at the first start. */
export const carrierSignIn = {
  async prefetch(): Promise<void> {
    if (!device.native || device.kind !== 'android') return
    const { registerPlugin } = await import('@capacitor/core')
    await registerPlugin<CarrierPlugin>(settings.carrierPlugin)
      .prefetch()
      .catch(() => {})
  },
}
