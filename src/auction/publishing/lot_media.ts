import { askAttachments, askGoodsPictures, askPictures } from '../api'
import { useStoredRecord } from './stored_record'

/** Main picture of a lot, which lists and search results show. */
export interface MainPicture {
  index: number
  url_pic: string
  url_pic_small?: string
}
export interface GoodsPicture {
  index_pic: number
  url_pic: string
}
/** Attachment of a lot: a file with the lot's parts list. */
export interface LotAttachment {
  name_file: string
  md5_file: string
  url_file: string
}

/**
 * Loads the pictures and attachments of a lot. `samples`: all pictures except the main one. Uploads and deletions are
 * saved immediately, not together with the form.
 */
export const useLotMedia = (id: string) => ({
  pictures: useStoredRecord(() => askPictures(id)),
  samples: useStoredRecord(() => askGoodsPictures(id)),
  attachments: useStoredRecord(() => askAttachments(id)),
})
