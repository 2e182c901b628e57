import { listOf } from '../../shell/server'
import { useKept } from './kept'

/** The picture under which a lot is found. */
export interface MainPicture {
  index: number
  url_pic: string
  url_pic_small?: string
}
export interface Sample {
  index_pic: number
  url_pic: string
}
/** A file of the list of what is sold. */
export interface Paper {
  name_file: string
  md5_file: string
  url_file: string
}

const list = <T>(data: unknown) => listOf(data as T[] | undefined)

/** What a seller shows of a lot. It is on the servers as soon as it was chosen, whatever becomes of the words. */
export const useShown = (id: string) => ({
  pictures: useKept(`/anon/goods/pics/${id}`, list<MainPicture>),
  samples: useKept(`/anon/goods/auction/pics/${id}`, list<Sample>),
  papers: useKept(`/anon/goods/auction/get/attachments/${id}`, list<Paper>),
})
