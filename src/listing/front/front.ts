import { shallowReactive } from 'vue'
import { askLabels, askStorePictures, countFollowed } from '../../trade/store/api'
import type { Listing } from '../../trade/listing/listing'
import type { Store, StorePicture } from '../../trade/store/store'
import { type ListState, useLatest } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { type Answer, listOf, server } from '../../shell/server'

type Id = number | string

/** What a storefront shows beside the goods. What has not come yet, or could not be had, is undefined. */
export interface Front {
  /** `empty`: there is no store, or it isn't open. */
  state: ListState
  /** Why it could not be had. */
  why?: string
  store?: Store
  pictures: StorePicture[]
  labels?: string[]
  /** How many stores it follows, and how many companies follow it. */
  follows?: number
  fans?: number
}

export function useFront() {
  const screen = useScreen()
  const front = shallowReactive<Front>({ state: 'loading', pictures: [] })

  /** Goes on with what the server tells; a refusal is said. */
  async function read<T>(asked: Promise<Answer<T> | undefined>, take: (data: T | undefined) => void): Promise<void> {
    const answer = await asked
    if (answer?.res === 'f') screen.banner(answer.msg)
    if (answer?.res === 's') take(answer.data)
  }

  return {
    front,
    read,
    loadPictures: (id: Id) => read(askStorePictures(id), (pictures) => (front.pictures = listOf(pictures))),

    /** Shows a store's record. Whether it is open; `expired` is for the screen to answer. */
    show(store: Store | null | undefined): 'open' | 'expired' | 'closed' {
      const left = store && store.state > 0 ? store.ltm_expire - Date.now() : 0
      front.state = left > 0 ? 'end' : 'empty'
      if (left <= 0) return left ? 'expired' : 'closed'
      front.store = store!
      const id = store!.id_company
      void read(askLabels(id), (labels) => {
        front.labels = listOf(labels).map(({ name_catelog }) => name_catelog)
      })
      void read(countFollowed(id), (count) => (front.follows = count))
      return 'open'
    },
  }
}

/** A store's goods, one page at a time: the next one takes the place of the one that is shown. */
export function useWares(size: number) {
  const latest = useLatest()
  const wares = shallowReactive({
    state: 'loading' as ListState,
    rows: [] as Listing[],
    why: undefined as string | undefined,
    page: 1,
    totalPage: 1,
    totalCount: 0,
  })
  return {
    wares,
    async load(id_company: Id, code: string, page = 1): Promise<void> {
      Object.assign(wares, { state: 'loading', rows: [], page })
      const query = { page_no: page, page_size: size, id_company, code }
      type Found = { list?: Listing[][]; totalPage?: number; totalCount?: number }
      const answer = await latest(server.post<Found>('/anon/ic/query', query))
      wares.why = answer?.msg
      if (answer?.res !== 's') return void (wares.state = 'failed')
      wares.rows = listOf(answer.data?.list).flatMap(listOf)
      wares.totalPage = Number(answer.data?.totalPage ?? 1)
      wares.totalCount = Number(answer.data?.totalCount ?? wares.rows.length)
      wares.state = wares.rows.length ? 'end' : 'empty'
    },
  }
}
