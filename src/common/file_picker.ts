import { files } from '../platform/files'
import { toast } from '../shell/dialogs'
import { showLoadingWhile } from '../shell/loading_indicator'
import type { ApiResponse } from '../shell/server'
import { uploadTo } from './api'

/** What `up-success` tells: after `upload` only of a success, after `up_it` also of a failure, as `data.res` "f". */
export type Uploaded =
  | { res: 's'; fileName: string; data: { id: string; statusCode: 200 } }
  | { res?: undefined; fileName: string; data: ApiResponse }

const DOCUMENTS = '.pdf,.doc,.docx,.xls,.xlsx,.ppt,.pptx'

/** Documents of a screen: uploads that report to `up-success`, and one download at a time. */
export function useFilePicker(on: { 'up-success'?: (report: Uploaded) => void } = {}) {
  let loading = false
  return {
    /** Lets the user choose a document and uploads it. What stands beside `url` and `name` becomes form fields. */
    async upload({ url, name = 'file', ...fields }: { url: string; name?: string } & Record<string, string>) {
      const file = await files.pickDocument(DOCUMENTS)
      if (!file) return
      const response = await showLoadingWhile('文件上传中', uploadTo(url, name, file, fields))
      if (response?.res !== 's') return toast(response?.msg || '上传失败，请重试')
      const id = /([^/?]*)(\?.*)?$/.exec(url)![1]! // of the record that the document now belongs to
      on['up-success']?.({ res: 's', fileName: file.name, data: { id, statusCode: 200 } })
    },

    /** Uploads a file that the screen already has. */
    async up_it(url: string, name: string, fields: Record<string, string>, file: File) {
      const response = await uploadTo(url, name, file, fields)
      on['up-success']?.({ fileName: file.name, data: response ?? { res: 'f' } })
    },

    /** Fetches a file, "local" for good, and answers where it lies. Nothing while another one is on its way. */
    async download(url: string, keep: 'temporary' | 'local' = 'temporary'): Promise<ApiResponse<string> | undefined> {
      if (loading) return void toast('还有个文件玩命处理中，请稍候..')
      loading = true
      const data = await (keep === 'local' ? files.save(url) : files.download(url))
      loading = false
      return data ? { res: 's', data } : { res: 'f', msg: '下载失败' }
    },

    open: files.open,
  }
}
