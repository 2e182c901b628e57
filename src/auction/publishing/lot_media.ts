import { askAttachments, askGoodsPictures, askPictures } from '../api'
import { useStoredRecord } from './stored_record'

/** The picture under which a lot is found. */
export interface MainPicture {
  index: number
  url_pic: string
  url_pic_small?: string
}
export interface GoodsPicture {
  index_pic: number
  url_pic: string
}
/** A file of the list of what is sold. */
export interface LotAttachment {
  name_file: string
  md5_file: string
  url_file: string
}

/** What a seller shows of a lot. It is on the servers as soon as it was chosen, whatever becomes of the words. */
export const useLotMedia = (id: string) => ({
  pictures: useStoredRecord(() => askPictures(id)),
  samples: useStoredRecord(() => askGoodsPictures(id)),
  attachments: useStoredRecord(() => askAttachments(id)),
})
