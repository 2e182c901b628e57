import { device } from '../platform/device'
import { permission } from '../platform/permission'

/** Rings somebody up, when the user lets the app do so. */
export async function callPhone(phone: string): Promise<void> {
  if (await permission.request('CALL_PHONE')) await device.openUrl(`tel:${phone}`)
}
