import { device } from '../../platform/device'
import { files } from '../../platform/files'
import { showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { fileHost } from '../../shell/server'

/**
 * Saves a document on the device, and asks the user whether to open it. Call this only inside `useTapAction`, which
 * handles the exception that `ifStillHere` throws if the user leaves.
 */
export async function saveDocument(screen: Screen, url: string): Promise<void> {
  if (url && (await screen.ifStillHere(files.save(url)))) {
    const yes = await screen.ifStillHere(showConfirm({ title: '温馨提示', text: '文件已下载完成,是否立即查看？' }))
    if (yes) await files.open(url, (work) => screen.ifStillHere(work))
  } else if (!device.native && isOnOtherHost(url)) await device.openUrl(url)
  else screen.showBanner('文件下载失败，请重新下载')
}

/**
 * Returns whether a file is neither on the app's host nor on the file host. Browsers may refuse to download such a
 * file, but can open its URL.
 */
function isOnOtherHost(url: string): boolean {
  const [, host] = /^https?:\/\/([^/?#]+)/i.exec(url) ?? []
  return !!host && ![location.host, new URL(fileHost).host].includes(host)
}
