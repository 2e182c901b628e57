import { device } from '../platform/device'

/** Click handler for an element that shows external text: opens its links in the browser instead of the app. */
export function openLinkOutside(event: MouseEvent): void {
  const link = (event.target as Element).closest('a')
  if (!link) return
  event.preventDefault()
  void device.openUrl(link.href)
}
