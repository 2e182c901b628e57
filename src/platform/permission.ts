import { device } from './device'

export type Permission = 'CALL_PHONE' | 'READ_EXTERNAL_STORAGE' | 'CAMERA'

/** iOS asks only once. Whoever refused then has to be told where he can still allow it. */
export const showPermissionRefused = (): void => alert('请在系统设置中允许Kalvo使用相机和相册')

/** Asks the system for a permission. A call only opens the dialler and a browser asks by itself: both are granted. */
export const permission = {
  async request(name: Permission): Promise<boolean> {
    if (!device.native || name === 'CALL_PHONE') return true
    const { Camera } = await import('@capacitor/camera')
    const kind = name === 'CAMERA' ? 'camera' : 'photos'
    const answer = await Camera.requestPermissions({ permissions: [kind] }).catch(() => undefined)
    const granted = answer?.[kind] === 'granted' || answer?.[kind] === 'limited'
    if (!granted) showPermissionRefused()
    return granted
  },
}
