import { files } from '../../platform/files'
import { base64 } from '../../platform/http'
import { picture } from '../../platform/picture'
import { toast } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { checkSuccess } from './ai_user'
import { aiFileUrl, deletePicture, sendPicture } from './api'
import { createNewSession } from './ask'
import { chat } from './chat'
import type { Attachment, Quote } from './records'

const MOST = 3

/** Adds pictures to the question, from the camera or the album. */
export async function chooseImage(from: 'camera' | 'album'): Promise<void> {
  const room = MOST - chat.fileList.length
  if (room <= 0) return toast('最多可上传3张图片')
  for (const file of await files.pickPictures(room, from))
    if (!(await showLoadingWhile('图片上传中...', handleSingleImage(file)))) toast('部分图片处理失败')
}

/** Makes a picture small and hands it to the service. Whether that went well. */
async function handleSingleImage(file: File): Promise<boolean> {
  const image = await picture.read(file)
  if (!image) return false
  const { naturalWidth: width, naturalHeight: height } = image
  const small = await picture.cropAndResize(image, { x: 0, y: 0, width, height }, width, height, 0.1)
  URL.revokeObjectURL(image.src)
  const session = await sessionOf()
  if (!small || !session) return false

  const response = await sendPicture(session, await base64(small))
  if (session !== (chat.currentChatId || chat.sessionId)) return true // the user has gone on without it
  const record = response?.res === 's' ? response.data?.data?.data : undefined
  if (record) chat.fileList.push({ ...record, path: aiFileUrl(record.url) })
  return !!record
}

/** Pictures belong to a conversation. A new one is opened for them before its first question. */
async function sessionOf(): Promise<string> {
  chat.sessionId = chat.currentChatId || chat.sessionId || (await createNewSession()) || ''
  return chat.sessionId
}

export async function delFile(file: Attachment): Promise<void> {
  const session = chat.currentChatId || chat.sessionId
  if (session && !file.is_quote) {
    const response = await showLoadingWhile('删除中...', deletePicture(session, file.id))
    if (!checkSuccess(response, { textIfLost: '删除失败' })) return
  }
  chat.fileList = chat.fileList.filter(({ id }) => id !== file.id)
}

/** Takes the picture of an earlier question into this one. */
export function imgQuote(file: Attachment): void {
  if (chat.fileList.some(({ id }) => id === file.id)) toast('请不要重复引用相同文件')
  else chat.fileList.push({ ...file, is_quote: 1 })
}

/** Quotes an earlier conversation. Whether the choice is over. */
export function quoteChat(quote: Quote): boolean {
  if (chat.quoteList.length >= MOST) {
    toast('最多可引用3条对话')
    return false
  }
  if (!chat.quoteList.some(({ id }) => id === quote.id)) chat.quoteList.push(quote)
  return true
}
