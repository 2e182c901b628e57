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

/** An offer on the mall's start screen. The fields below are loaded later, and undefined until then. */
export interface HotOffer extends Offer {
  pricelist?: PriceTier[]
  price_cn_min?: number
  price_hk_min?: number
}

const MAX_OFFERS = 20

/**
 * Longest time, in ms, that loading the details of one list row delays the next row. After that, the requests and their
 * retries continue in the background.
 */
const MAX_DELAY = 3_000

/**
 * Loads the contents of the mall's start screen: recommended stores in pages of three, and offers. `designated` are the
 * offers that the marketplace chose to show first, `general` the others.
 */
export function useMallHome(screen: Screen) {
  const selected = ref<RecommendedStore[]>([])
  const pages = ref<RecommendedStore[][]>([])
  const designated = ref<HotOffer[]>([])
  const general = ref<HotOffer[]>([])
  /** Number of designated offers that are still loading. The list shows a placeholder for each of them. */
  const pendingDesignated = ref(0)
  const isRotating = ref(false)
  /** State of the whole start screen: "loading" until the general offers have arrived. */
  const state = ref<ListState>('loading')

  const retry = useRetry()
  const aloud = useRetry('aloud')

  /**
   * Loads the details of list rows from top to bottom, two rows at a time. So the visible rows are complete first, and
   * the many requests don't delay a search.
   */
  async function forEachRow<T>(list: T[], read: (one: T) => Promise<unknown>): Promise<void> {
    const waiting = [...list].values() // a copy, because a shuffle would change the order of `list`
    const worker = async () => {
      for (const one of waiting) await Promise.race([read(one), screen.wait(MAX_DELAY)])
    }
    await Promise.all([worker(), worker()])
  }

  const latest = useLatestOnly()
  const { retryNow, scheduleRetry, cancelRetry, loadOrRefetch } = useRetryTimer(read)
  screen.on('show', retryNow)

  function load(): Promise<void> {
    state.value = 'loading'
    return read()
  }

  function fail(): void {
    state.value = 'failed'
    scheduleRetry()
  }

  async function askFiles() {
    const [goods, stores] = await Promise.all([askDesignatedGoods(), askRecommendedStores()])
    return stores === undefined ? undefined : { goods, stores }
  }

  async function read(): Promise<void> {
    const answer = await latest(loadOrRefetch(askFiles))
    if (!answer) return fail()
    const { goods, stores } = answer
    selected.value = readRecommended(stores, Date.now())
    const first = readDesignated(goods ?? '', Date.now())
    void readGeneral([...new Set([...first, ...selected.value].map(({ id }) => id))], first)
    void forEachRow(selected.value, readStore)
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
    const response = await latest(loadOrRefetch(() => askHotOffers(ids)))
    if (!response) return fail()
    cancelRetry()
    state.value = 'end'
    if (response.res === 's') general.value = listOf(response.data).slice(0, MAX_OFFERS)
    pendingDesignated.value = first.length
    void forEachRow(general.value, readOffer)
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
   * Loads the designated offers one after another, and stops at the first that fails. Each offer is shown without
   * waiting for the data about its seller, because loading them takes seconds on a slow network.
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

  /** Loads the data about an offer's seller. Returns false if a response was lost. */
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
