import { files } from '../platform/files'
import { toast } from '../shell/dialogs'
import { showLoadingWhile } from '../shell/loading_indicator'
import type { ApiResponse } from '../shell/server'
import { uploadTo } from './api'

/** The result of an upload. `upload` reports only successes; `up_it` also reports failures, with "f" as `data.res`. */
export type UploadResult =
  | { res: 's'; fileName: string; data: { id: string; statusCode: 200 } }
  | { res?: undefined; fileName: string; data: ApiResponse }

const DOCUMENTS = '.pdf,.doc,.docx,.xls,.xlsx,.ppt,.pptx'

/** Uploads and downloads documents for a screen. The callback `up-success` receives the results of uploads. */
export function useFilePicker(on: { 'up-success'?: (report: UploadResult) => void } = {}) {
  let downloading = false
  return {
    /** Lets the user choose a document and uploads it to `url`. Further options are sent as form fields. */
    async upload({ url, name = 'file', ...fields }: { url: string; name?: string } & Record<string, string>) {
      const file = await files.pickDocument(DOCUMENTS)
      if (!file) return
      const response = await showLoadingWhile('文件上传中', uploadTo(url, name, file, fields))
      if (response?.res !== 's') return toast(response?.msg || '上传失败，请重试')
      const id = /([^/?]*)(\?.*)?$/.exec(url)![1]! // the URL ends with the id of the document's record
      on['up-success']?.({ res: 's', fileName: file.name, data: { id, statusCode: 200 } })
    },

    /** Uploads the given file, without asking the user to choose one. */
    async up_it(url: string, name: string, fields: Record<string, string>, file: File) {
      const response = await uploadTo(url, name, file, fields)
      on['up-success']?.({ fileName: file.name, data: response ?? { res: 'f' } })
    },

    /**
     * Downloads a file and returns its path. With `keep` "local", the file is saved permanently. Only one download can run
     * at a time: a second one shows a toast and returns nothing.
     */
    async download(url: string, keep: 'temporary' | 'local' = 'temporary'): Promise<ApiResponse<string> | undefined> {
      if (downloading) return void toast('还有个文件玩命处理中，请稍候..')
      downloading = true
      const data = await (keep === 'local' ? files.save(url) : files.download(url))
      downloading = false
      return data ? { res: 's', data } : { res: 'f', msg: '下载失败' }
    },

    open: files.open,
  }
}
