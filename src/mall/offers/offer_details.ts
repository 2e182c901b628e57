import { computed } from 'vue'
import { useLoad } from '../../shell/load'
import { NOT_KNOWN } from '../../shell/signed_in_user'
import { askDeliveryTimes, askListing, askPriceTiers } from '../../trade/listing/api'
import { askOrgType, askStoreOf, askStorePictures, NO_SESSION } from '../../trade/store/api'
import { logoOf, tradesOnline } from '../../trade/store/store'

/** All that everybody may know of an offer: its prices, its delivery, its seller. */
export function useOfferDetails(id: string) {
  const silent = { once: true, reportErrorTo: 'nobody' } as const
  /** `null`: the server has none. */
  const listing = useLoad(() => askListing(id, NO_SESSION), silent)
  const delivery = useLoad(() => askDeliveryTimes(id, NO_SESSION), silent)
  const prices = useLoad(() => askPriceTiers(id, NO_SESSION), silent)
  /** Of delivery, by its type. */
  const days = computed(() =>
    Object.fromEntries(delivery.data?.map((one) => [one.type_delivery, one.day_delivery]) ?? []),
  )

  const seller = () => listing.data?.id_company
  /** `null`: he has no store. */
  const store = useLoad(() => askStoreOf(seller()!, NO_SESSION), { dependsOn: seller, reportErrorTo: 'nobody' })
  const pictures = useLoad(() => askStorePictures(store.data!.id_company, NO_SESSION), {
    dependsOn: () => store.data?.id_company,
    reportErrorTo: 'banner',
  })
  /** A kind that the server won't tell is none. */
  const org_type = useLoad(
    async () => {
      const type = await askOrgType(seller()!, NO_SESSION)
      return type === NOT_KNOWN ? undefined : { res: 's' as const, data: type ?? 0 }
    },
    { dependsOn: () => store.data?.id_company, reportErrorTo: 'nobody' },
  )

  /** Whether he trades here. Nothing while that is not known. */
  const tradesHere = computed(() => {
    if (listing.data === null || (listing.data && !seller()) || store.data === null) return false
    if (store.data && !tradesOnline(store.data)) return false
    return org_type.data === undefined ? undefined : org_type.data !== 0
  })

  /** For a tap that can't do without it: what is missing is asked for once more. */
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
