import { computed } from 'vue'
import { useLoad } from '../../shell/load'
import { unknown } from '../../shell/who'
import { askDelivery, askListing, askPrices } from '../../trade/listing/api'
import { askOrgType, askStoreOf, askStorePictures, PUBLIC } from '../../trade/store/api'
import { logoOf, tradesOnline } from '../../trade/store/store'

/** All that everybody may know of an offer: its prices, its delivery, its seller. */
export function useWholeOffer(id: string) {
  const silent = { once: true, tell: 'nobody' } as const
  /** `null`: the server has none. */
  const listing = useLoad(() => askListing(id, PUBLIC), silent)
  const delivery = useLoad(() => askDelivery(id, PUBLIC), silent)
  const prices = useLoad(() => askPrices(id, PUBLIC), silent)
  /** Of delivery, by its type. */
  const days = computed(() =>
    Object.fromEntries(delivery.data?.map((one) => [one.type_delivery, one.day_delivery]) ?? []),
  )

  const seller = () => listing.data?.id_company
  /** `null`: he has no store. */
  const store = useLoad(() => askStoreOf(seller()!, PUBLIC), { by: seller, tell: 'nobody' })
  const pictures = useLoad(() => askStorePictures(store.data!.id_company, PUBLIC), {
    by: () => store.data?.id_company,
    tell: 'banner',
  })
  /** A kind that the server won't tell is none. */
  const org_type = useLoad(
    async () => {
      const type = await askOrgType(seller()!, PUBLIC)
      return type === unknown ? undefined : { res: 's' as const, data: type ?? 0 }
    },
    { by: () => store.data?.id_company, tell: 'nobody' },
  )

  /** Whether he trades here. Nothing while that is not known. */
  const open = computed(() => {
    if (listing.data === null || (listing.data && !seller()) || store.data === null) return false
    if (store.data && !tradesOnline(store.data)) return false
    return org_type.data === undefined ? undefined : org_type.data !== 0
  })

  /** For a tap that can't do without it: what is missing is asked for once more. */
  async function need(): Promise<boolean | undefined> {
    if (store.data === undefined) await store.load()
    if (store.data && org_type.data === undefined) await org_type.load()
    return open.value
  }

  return { listing, delivery, days, prices, store, logo: computed(() => logoOf(pictures.data)), org_type, open, need }
}
