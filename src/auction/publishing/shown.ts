import { askPapers, askPictures, askSamples } from '../api'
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

/** What a seller shows of a lot. It is on the servers as soon as it was chosen, whatever becomes of the words. */
export const useShown = (id: string) => ({
  pictures: useKept(() => askPictures(id)),
  samples: useKept(() => askSamples(id)),
  papers: useKept(() => askPapers(id)),
})
