import { device } from '../platform/device'

/** For the element around a text from outside: its links open outside the app. */
export function openLinkOutside(event: MouseEvent): void {
  const link = (event.target as Element).closest('a')
  if (!link) return
  event.preventDefault()
  void device.openUrl(link.href)
}
