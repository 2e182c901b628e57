import { ref } from 'vue'
import { useLatestOnly } from '../../shell/latest_only'
import type { Screen } from '../../shell/navigation'
import { type ListState } from '../../shell/paged_list'
import { useRetryTimer } from '../../shell/retry'
import { useRetry } from '../../shell/retry'
import { listOf } from '../../shell/server'
import { NOT_KNOWN } from '../../shell/signed_in_user'
import { askListing, askPriceTiers } from '../../trade/listing/api'
import type { Offer, PriceTier } from '../../trade/listing/listing'
import { askOrgType, askOrgTypeResponse, askSampleListings, askStoreOf, askStorePictures } from '../../trade/store/api'
import { firstPicture, logoOf } from '../../trade/store/store'
import { askDesignatedGoods, askHotOffers, askRecommendedStores } from '../api'
import {
  type DesignatedGoods,
  lowestPrices,
  readDesignated,
  readRecommended,
  type RecommendedStore,
  shuffle,
  toPages,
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
export function useMallHome(screen: Screen) {
  const selected = ref<RecommendedStore[]>([])
  const pages = ref<RecommendedStore[][]>([])
  const designated = ref<HotOffer[]>([])
  const general = ref<HotOffer[]>([])
  /** Designated goods on their way: they come first, so that their places are kept free. */
  const pendingDesignated = ref(0)
  const isRotating = ref(false)
  /** Of the whole; the goods come last. */
  const state = ref<ListState>('loading')

  const retry = useRetry()
  const aloud = useRetry('aloud')

  /** From the top of the list down, so that what is seen first is read first and a search can come between. */
  async function fewAtATime<T>(list: T[], read: (one: T) => Promise<unknown>): Promise<void> {
    const waiting = [...list].values() // a shuffle meanwhile must not change whose turn it is
    const lane = async () => {
      for (const one of waiting) await Promise.race([read(one), screen.wait(PATIENCE)])
    }
    await Promise.all([lane(), lane()])
  }

  const latest = useLatestOnly()
  const { retryNow, scheduleRetry, cancelRetry, loadOrRefetch: answered } = useRetryTimer(read)
  screen.on('show', retryNow)

  function load(): Promise<void> {
    state.value = 'loading'
    return read()
  }

  function fail(): void {
    state.value = 'failed'
    scheduleRetry()
  }

  async function askFront() {
    const [goods, stores] = await Promise.all([askDesignatedGoods(), askRecommendedStores()])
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
    pages.value = toPages(selected.value)
  }

  async function readStore(store: RecommendedStore): Promise<void> {
    const cookie = { header: 'cookie' } as const
    await Promise.all([
      aloud(() => askStorePictures(store.id, { ...cookie, type: 'form' })).then(
        (response) => (store.url_pic = firstPicture(response?.data)),
      ),
      aloud(() => askSampleListings(store.id, cookie)).then(
        (response) => (store.total_num = response?.data?.totalCount),
      ),
      retry(() => askStoreOf(store.id)).then((response) => (store.shopInfo = response?.data ?? undefined)),
    ])
  }

  async function readGeneral(ids: (number | string)[], first: DesignatedGoods[]): Promise<void> {
    const response = await latest(answered(() => askHotOffers(ids)))
    if (!response) return fail()
    cancelRetry()
    state.value = 'end'
    if (response.res === 's') general.value = listOf(response.data).slice(0, MOST)
    pendingDesignated.value = first.length
    void fewAtATime(general.value, readOffer)
    await readDesignatedGoods(first)
    pendingDesignated.value = 0
  }

  async function readOffer(offer: HotOffer): Promise<void> {
    const { id, id_company } = offer
    await Promise.all([
      readPrices(offer).then((tiers) => (offer.pricelist = tiers)),
      retry(() => askOrgTypeResponse(id_company)).then((read) => (offer.org_type = read?.data)),
      retry(() => askListing(id)).then((read) => read?.data && (offer.url_pic = read.data.url_pic)),
      retry(() => askStorePictures(id_company)).then((read) => (offer.logo_img = firstPicture(read?.data))),
    ])
  }

  async function readPrices(offer: HotOffer): Promise<PriceTier[] | undefined> {
    const response = await retry(() => askPriceTiers(offer.id))
    if (response?.data) Object.assign(offer, lowestPrices(response.data))
    return response?.data
  }

  /**
   * One after another; what can't be read ends the list. Each stands as soon as it is known itself: on a slow line its seller
   * comes seconds later.
   */
  async function readDesignatedGoods(first: DesignatedGoods[]): Promise<void> {
    for (const { id, id_company } of first) {
      const read = await askListing(id)
      if (read?.res !== 's' || !read.data) return
      designated.value.push({ ...read.data, company_name: '', level: 0 })
      pendingDesignated.value--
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
    if (type === NOT_KNOWN) return false
    offer.org_type = type
    return true
  }

  function random(): void {
    pages.value = shuffle(selected.value)
    isRotating.value = true
    screen.after(1_000, () => (isRotating.value = false))
  }

  return { load, state, pages, designated, pendingDesignated, general, isRotating, random }
}
