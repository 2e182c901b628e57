import { computed, ref } from 'vue'
import { useOnce } from '../../shell/guards'
import type { Screen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'
import { unknown } from '../../shell/who'
import { askOrgType, askStoreOf, askStorePictures, PUBLIC } from '../../trade/store/api'
import { askListing } from '../../trade/listing/api'
import { logoOf, type Store, tradesOnline } from '../../trade/store/store'
import { type Delivery, type Listing, type PriceTier } from '../../trade/listing/listing'

/**
 * All that everybody may know of an offer: its prices, its delivery, its seller. What was lost on the way is asked for
 * again when the user comes back to the screen.
 */
export function useWholeOffer(screen: Screen, id: string) {
  /** Empty when the server has none. */
  const listing = ref<Partial<Listing>>()
  const failed = ref(false)
  /** Of delivery, by its type. */
  const days = ref<Record<number, number>>()
  const prices = ref<PriceTier[]>()
  const pricesFailed = ref(false)

  screen.on('show', load)

  function load(): void {
    if (!listing.value) void loadListing()
    else void loadSeller()
    if (!days.value) void loadDelivery()
    if (!prices.value) void loadPrices()
  }

  const loadListing = useOnce(async () => {
    failed.value = false
    const answer = await askListing(id, PUBLIC)
    failed.value = !answer
    if (!answer) return
    listing.value = (answer.res === 's' && answer.data) || {}
    await loadSeller()
  })

  const loadDelivery = useOnce(async () => {
    const answer = await server.get<Delivery[]>(`/anon/ic/delivery/${id}`, {}, PUBLIC)
    const told = answer?.res === 's' ? listOf(answer.data) : []
    if (answer) days.value = Object.fromEntries(told.map((one) => [one.type_delivery, one.day_delivery]))
  })

  const loadPrices = useOnce(async () => {
    pricesFailed.value = false
    const answer = await server.get<PriceTier[]>(`/anon/ic/price/${id}`, {}, PUBLIC)
    pricesFailed.value = !answer
    if (answer) prices.value = answer.res === 's' ? listOf(answer.data) : []
  })

  /** `null`: he has no store. */
  const store = ref<Store | null>()
  const logo = ref<string>()
  const org_type = ref<number>()

  /** Whether he trades here. Nothing while that is not known: then a tap asks again. */
  const open = computed(() => {
    if (listing.value && !listing.value.id_company) return false
    if (!store.value) return store.value === null ? false : undefined
    return tradesOnline(store.value) && (org_type.value === undefined ? undefined : org_type.value !== 0)
  })

  const loadSeller = useOnce(async () => {
    const { id_company } = listing.value!
    if (!id_company) return
    if (!store.value) {
      const answer = await askStoreOf(id_company, PUBLIC)
      if (!answer) return
      store.value = (answer.res === 's' && answer.data) || null
    }
    if (!store.value) return
    if (logo.value === undefined) void loadLogo(store.value.id_company)
    if (org_type.value !== undefined) return
    const type = await askOrgType(id_company, PUBLIC)
    if (type !== unknown) org_type.value = type ?? 0
  })

  async function loadLogo(id_company: number): Promise<void> {
    const pictures = await askStorePictures(id_company, PUBLIC)
    if (pictures?.res === 's') logo.value = logoOf(pictures.data) ?? ''
    if (pictures?.res === 'f') screen.banner(pictures.msg)
  }

  return { listing, failed, days, prices, pricesFailed, store, logo, org_type, open, load, loadPrices, loadSeller }
}
