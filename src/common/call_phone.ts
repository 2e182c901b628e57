import { device } from '../platform/device'
import { permission } from '../platform/permission'

/** Opens the dialler with a number, if the app has the permission to call. */
export async function callPhone(phone: string): Promise<void> {
  if (await permission.request('CALL_PHONE')) await device.openUrl(`tel:${phone}`)
}
