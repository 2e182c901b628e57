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

const MAX_COUNT = 3

/** Adds pictures to the question, from the camera or the album. */
export async function chooseImage(from: 'camera' | 'album'): Promise<void> {
  const left = MAX_COUNT - chat.fileList.length
  if (left <= 0) return toast('最多可上传3张图片')
  for (const file of await files.pickPictures(left, from))
    if (!(await showLoadingWhile('图片上传中...', handleSingleImage(file)))) toast('部分图片处理失败')
}

/** Compresses and uploads a picture, and adds it to the question. Returns false if that failed. */
async function handleSingleImage(file: File): Promise<boolean> {
  const image = await picture.read(file)
  if (!image) return false
  const { naturalWidth: width, naturalHeight: height } = image
  const small = await picture.cropAndResize(image, { x: 0, y: 0, width, height }, width, height, 0.1)
  URL.revokeObjectURL(image.src)
  const session = await getUploadSession()
  if (!small || !session) return false

  const response = await sendPicture(session, await base64(small))
  if (session !== (chat.currentChatId || chat.sessionId)) return true // the user has left this conversation
  const record = response?.res === 's' ? response.data?.data?.data : undefined
  if (record) chat.fileList.push({ ...record, path: aiFileUrl(record.url) })
  return !!record
}

/** Returns the id of the conversation that gets the pictures. Creates it if the user hasn't asked a question yet. */
async function getUploadSession(): Promise<string> {
  chat.sessionId = chat.currentChatId || chat.sessionId || (await createNewSession()) || ''
  return chat.sessionId
}

/** Pictures whose deletion got no response. If the service refuses to delete such a picture again, it is gone already. */
const perhapsDeleted = new WeakSet<Attachment>()

export async function delFile(file: Attachment): Promise<void> {
  const session = chat.currentChatId || chat.sessionId
  if (session && !file.is_quote) {
    const response = await showLoadingWhile('删除中...', deletePicture(session, file.id))
    const isGone = response?.res === 'f' && perhapsDeleted.has(file)
    if (!response) perhapsDeleted.add(file)
    if (!isGone && !checkSuccess(response, { textIfLost: '删除失败' })) return
  }
  chat.fileList = chat.fileList.filter(({ id }) => id !== file.id)
}

/** Adds a picture of an earlier question to the new question. */
export function imgQuote(file: Attachment): void {
  if (chat.fileList.some(({ id }) => id === file.id)) toast('请不要重复引用相同文件')
  else chat.fileList.push({ ...file, is_quote: 1 })
}

/** Quotes an earlier conversation in the question. Returns false if the question already has the maximum of quotes. */
export function quoteChat(quote: Quote): boolean {
  if (chat.quoteList.length >= MAX_COUNT) {
    toast('最多可引用3条对话')
    return false
  }
  if (!chat.quoteList.some(({ id }) => id === quote.id)) chat.quoteList.push(quote)
  return true
}
