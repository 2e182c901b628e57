import { device } from '../../platform/device'
import { files } from '../../platform/files'
import type { Screen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { fileHost } from '../../shell/server'

/** Part of a tap: keeps a document on the device, and shows it when the user wants to see it. */
export async function keepDocument(screen: Screen, url: string): Promise<void> {
  if (url && (await screen.here(files.save(url)))) {
    const yes = await screen.here(ask({ title: '温馨提示', text: '文件已下载完成,是否立即查看？' }))
    if (yes) await files.open(url, (work) => screen.here(work))
  } else if (!device.native && isElsewhere(url)) await device.openUrl(url)
  else screen.banner('文件下载失败，请重新下载')
}

/** Whether it lies on a host that lets a browser open its files, but perhaps not fetch them. */
function isElsewhere(url: string): boolean {
  const [, host] = /^https?:\/\/([^/?#]+)/i.exec(url) ?? []
  return !!host && ![location.host, new URL(fileHost).host].includes(host)
}
