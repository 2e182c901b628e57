import { ref } from 'vue'
import { type ListState, useAgain, useLatest } from '../../shell/guards'
import { useLookUp } from '../../shell/load'
import type { Screen } from '../../shell/navigation'
import { listOf } from '../../shell/server'
import { unknown } from '../../shell/who'
import { askListing, askPrices } from '../../trade/listing/api'
import type { Offer, PriceTier } from '../../trade/listing/listing'
import { askOrgType, askOrgTypeOrWhy, askSomeGoods, askStoreOf, askStorePictures } from '../../trade/store/api'
import { firstPicture, logoOf } from '../../trade/store/store'
import { askDesignated, askHotOffers, askRecommended } from '../api'
import {
  type Designated,
  lowestPrices,
  pagesOf,
  readDesignated,
  readRecommended,
  type RecommendedStore,
  shuffle,
} from './recommended'

/** A card of the hot list. Its fields fill in as they are read. */
export interface HotOffer extends Offer {
  pricelist?: PriceTier[]
  price_cn_min?: number
  price_hk_min?: number
}

const MOST = 20

/** So long what is asked for one row holds up the next: what got lost is asked for again meanwhile. */
const PATIENCE = 3_000

/** What stands on the mall's home: recommended stores, three to a page, and the goods to show first. */
export function useFront(screen: Screen) {
  const selected = ref<RecommendedStore[]>([])
  const pages = ref<RecommendedStore[][]>([])
  const designated = ref<HotOffer[]>([])
  const general = ref<HotOffer[]>([])
  /** Designated goods on their way: they come first, so that their places are kept free. */
  const coming = ref(0)
  const isRotating = ref(false)
  /** Of the whole; the goods come last. */
  const state = ref<ListState>('loading')

  const lookUp = useLookUp()
  const aloud = useLookUp('aloud')

  /** From the top of the list down, so that what is seen first is read first and a search can come between. */
  async function fewAtATime<T>(list: T[], read: (one: T) => Promise<unknown>): Promise<void> {
    const waiting = [...list].values() // a shuffle meanwhile must not change whose turn it is
    const lane = async () => {
      for (const one of waiting) await Promise.race([read(one), screen.wait(PATIENCE)])
    }
    await Promise.all([lane(), lane()])
  }

  const latest = useLatest()
  const { again, lost, found, read: answered } = useAgain(read)
  screen.on('show', again)

  function load(): Promise<void> {
    state.value = 'loading'
    return read()
  }

  function fail(): void {
    state.value = 'failed'
    lost()
  }

  async function askFront() {
    const [goods, stores] = await Promise.all([askDesignated(), askRecommended()])
    return stores === undefined ? undefined : { goods, stores }
  }

  async function read(): Promise<void> {
    const answer = await latest(answered(askFront))
    if (!answer) return fail()
    const { goods, stores } = answer
    selected.value = readRecommended(stores, Date.now())
    const first = readDesignated(goods ?? '', Date.now())
    void readGeneral([...new Set([...first, ...selected.value].map(({ id }) => id))], first)
    void fewAtATime(selected.value, readStore)
    pages.value = pagesOf(selected.value)
  }

  async function readStore(store: RecommendedStore): Promise<void> {
    const cookie = { header: 'cookie' } as const
    await Promise.all([
      aloud(() => askStorePictures(store.id, { ...cookie, type: 'form' })).then(
        (answer) => (store.url_pic = firstPicture(answer?.data)),
      ),
      aloud(() => askSomeGoods(store.id, cookie)).then((answer) => (store.total_num = answer?.data?.totalCount)),
      lookUp(() => askStoreOf(store.id)).then((answer) => (store.shopInfo = answer?.data ?? undefined)),
    ])
  }

  async function readGeneral(ids: (number | string)[], first: Designated[]): Promise<void> {
    const answer = await latest(answered(() => askHotOffers(ids)))
    if (!answer) return fail()
    found()
    state.value = 'end'
    if (answer.res === 's') general.value = listOf(answer.data).slice(0, MOST)
    coming.value = first.length
    void fewAtATime(general.value, readOffer)
    await readDesignatedGoods(first)
    coming.value = 0
  }

  async function readOffer(offer: HotOffer): Promise<void> {
    const { id, id_company } = offer
    await Promise.all([
      readPrices(offer).then((tiers) => (offer.pricelist = tiers)),
      lookUp(() => askOrgTypeOrWhy(id_company)).then((read) => (offer.org_type = read?.data)),
      lookUp(() => askListing(id)).then((read) => read?.data && (offer.url_pic = read.data.url_pic)),
      lookUp(() => askStorePictures(id_company)).then((read) => (offer.logo_img = firstPicture(read?.data))),
    ])
  }

  async function readPrices(offer: HotOffer): Promise<PriceTier[] | undefined> {
    const answer = await lookUp(() => askPrices(offer.id))
    if (answer?.data) Object.assign(offer, lowestPrices(answer.data))
    return answer?.data
  }

  /**
   * One after another; what can't be read ends the list. Each stands as soon as it is known itself: on a slow line its seller
   * comes seconds later.
   */
  async function readDesignatedGoods(first: Designated[]): Promise<void> {
    for (const { id, id_company } of first) {
      const read = await askListing(id)
      if (read?.res !== 's' || !read.data) return
      designated.value.push({ ...read.data, company_name: '', level: 0 })
      coming.value--
      const offer = designated.value.at(-1)!
      if (!(await readSeller(offer, id_company))) return
      void readPrices(offer)
    }
  }

  /** Whether every question about the seller was answered. */
  async function readSeller(offer: HotOffer, id_company: string): Promise<boolean> {
    const pictures = await askStorePictures(offer.id_company)
    if (!pictures) return false
    offer.logo_img = logoOf(pictures.data)

    const store = await askStoreOf(id_company)
    if (!store) return false
    if (store.res === 's' && store.data) {
      offer.company_name = store.data.name
      offer.level = store.data.level
    }

    const type = await askOrgType(id_company)
    if (type === unknown) return false
    offer.org_type = type
    return true
  }

  function random(): void {
    pages.value = shuffle(selected.value)
    isRotating.value = true
    screen.after(1_000, () => (isRotating.value = false))
  }

  return { load, state, pages, designated, coming, general, isRotating, random }
}
