import { settings } from '../settings'
import { device } from './device'

interface CarrierPlugin {
  /** Whether the user has accepted the privacy policy in the first-start prompt. */
  consented(): Promise<{ value: boolean }>
  prefetch(): Promise<void>
}

/** The carrier's one-tap sign-in, which can be made ready ahead of time. */
export const carrier = {
  async prefetch(): Promise<void> {
    if (!device.native) return
    const { registerPlugin } = await import('@capacitor/core')
    const plugin = registerPlugin<CarrierPlugin>(settings.carrierPlugin)
    const consent = await plugin.consented().catch(() => undefined)
    if (consent?.value) await plugin.prefetch().catch(() => {})
  },
}
