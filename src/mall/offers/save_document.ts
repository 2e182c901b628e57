import { device } from '../../platform/device'
import { files } from '../../platform/files'
import { showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { fileHost } from '../../shell/server'

/** Part of a tap: keeps a document on the device, and shows it when the user wants to see it. */
export async function saveDocument(screen: Screen, url: string): Promise<void> {
  if (url && (await screen.ifStillHere(files.save(url)))) {
    const yes = await screen.ifStillHere(showConfirm({ title: '温馨提示', text: '文件已下载完成,是否立即查看？' }))
    if (yes) await files.open(url, (work) => screen.ifStillHere(work))
  } else if (!device.native && isElsewhere(url)) await device.openUrl(url)
  else screen.showBanner('文件下载失败，请重新下载')
}

/** Whether it lies on a host that lets a browser open its files, but perhaps not fetch them. */
function isElsewhere(url: string): boolean {
  const [, host] = /^https?:\/\/([^/?#]+)/i.exec(url) ?? []
  return !!host && ![location.host, new URL(fileHost).host].includes(host)
}
