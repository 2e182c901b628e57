import { files } from '../../platform/files'
import type { Screen } from '../../shell/navigation'
import { ask } from '../../shell/over'

/** Keeps a document on the device, and shows it when the user wants to see it. */
export async function keepDocument(screen: Screen, url: string): Promise<void> {
  if (!url || !(await files.save(url))) return screen.banner('文件下载失败，请重新下载')
  if (await ask({ title: '温馨提示', text: '文件已下载完成,是否立即查看？' })) await files.open(url)
}
