import { computed } from 'vue'
import { useLoad } from '../../shell/load'
import { NOT_KNOWN } from '../../shell/signed_in_user'
import { askDeliveryTimes, askListing, askPriceTiers } from '../../trade/listing/api'
import { askOrgType, askStoreOf, askStorePictures, NO_SESSION } from '../../trade/store/api'
import { logoOf, tradesOnline } from '../../trade/store/store'

/** Loads the public data of an offer: the listing, its delivery times, its prices and its seller. */
export function useOfferDetails(id: string) {
  const silent = { once: true, reportErrorTo: 'nobody' } as const
  /** The listing. `data` is null if no listing has this id. */
  const listing = useLoad(() => askListing(id, NO_SESSION), silent)
  const delivery = useLoad(() => askDeliveryTimes(id, NO_SESSION), silent)
  const prices = useLoad(() => askPriceTiers(id, NO_SESSION), silent)
  /** Delivery times in days, keyed by the place of delivery: 1 mainland, 2 Hong Kong. */
  const days = computed(() =>
    Object.fromEntries(delivery.data?.map((one) => [one.type_delivery, one.day_delivery]) ?? []),
  )

  const seller = () => listing.data?.id_company
  /** The seller's store. `data` is null if the seller has no store. */
  const store = useLoad(() => askStoreOf(seller()!, NO_SESSION), { dependsOn: seller, reportErrorTo: 'nobody' })
  const pictures = useLoad(() => askStorePictures(store.data!.id_company, NO_SESSION), {
    dependsOn: () => store.data?.id_company,
    reportErrorTo: 'banner',
  })
  /** Kind of seller: 1 enterprise, 2 individual business, 0 without a certified company or if the server refuses. */
  const org_type = useLoad(
    async () => {
      const type = await askOrgType(seller()!, NO_SESSION)
      return type === NOT_KNOWN ? undefined : { res: 's' as const, data: type ?? 0 }
    },
    { dependsOn: () => store.data?.id_company, reportErrorTo: 'nobody' },
  )

  /** Whether buyers can send enquiries to the seller. Undefined while data about the seller are missing. */
  const tradesHere = computed(() => {
    if (listing.data === null || (listing.data && !seller()) || store.data === null) return false
    if (store.data && !tradesOnline(store.data)) return false
    return org_type.data === undefined ? undefined : org_type.data !== 0
  })

  /** Returns `tradesHere` for a tap that needs it. First loads the data about the seller if they are missing. */
  async function loadTradesHere(): Promise<boolean | undefined> {
    if (store.data === undefined) await store.load()
    if (store.data && org_type.data === undefined) await org_type.load()
    return tradesHere.value
  }

  return {
    listing,
    delivery,
    days,
    prices,
    store,
    logo: computed(() => logoOf(pictures.data)),
    org_type,
    tradesHere,
    loadTradesHere,
  }
}
