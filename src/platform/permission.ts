import { device } from './device'

export type Permission = 'CALL_PHONE' | 'READ_EXTERNAL_STORAGE' | 'CAMERA'

/** Points the user to the system settings after a refusal, because iOS shows its permission dialog only once. */
export const showPermissionRefused = (): void => alert('请在系统设置中允许Kalvo使用相机和相册')

/** Asks the user for a system permission. Browsers need none, nor do phone calls: the app only opens the dialler. */
export const permission = {
  async request(name: Permission): Promise<boolean> {
    if (!device.native || name === 'CALL_PHONE') return true
    const { Camera } = await import('@capacitor/camera')
    const kind = name === 'CAMERA' ? 'camera' : 'photos'
    const response = await Camera.requestPermissions({ permissions: [kind] }).catch(() => undefined)
    const granted = response?.[kind] === 'granted' || response?.[kind] === 'limited'
    if (!granted) showPermissionRefused()
    return granted
  },
}
