import { device } from './device'

export type Permission = 'CALL_PHONE' | 'READ_EXTERNAL_STORAGE' | 'CAMERA'

/** Asks the system for a permission. A call only opens the dialler and a browser asks by itself: both are granted. */
export const permission = {
  async request(name: Permission): Promise<boolean> {
    if (!device.native || name === 'CALL_PHONE') return true
    const { Camera } = await import('@capacitor/camera')
    const kind = name === 'CAMERA' ? 'camera' : 'photos'
    const answer = await Camera.requestPermissions({ permissions: [kind] }).catch(() => undefined)
    return answer?.[kind] === 'granted' || answer?.[kind] === 'limited'
  },
}
