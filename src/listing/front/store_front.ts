import { computed, reactive, type Ref, ref } from 'vue'
import { useLoad } from '../../shell/load'
import type { ApiResponse } from '../../shell/server'
import { askFollowedCount, askStoreLabels, askStorePictures } from '../../trade/store/api'
import { storeStateForVisitors } from '../../trade/store/state'
import type { Store } from '../../trade/store/store'
import { askStoreGoods } from '../api'

type Id = number | string

/**
 * Loads the data of a store's screen, except the goods. Data that aren't loaded yet are undefined.
 *
 * `read` loads the store. `company` returns the id of the store's company; the pictures are loaded as soon as it is
 * known. `opened` runs if the store is open, `expired` if its paid term has ended.
 */
export function useStoreFront(
  read: () => Promise<ApiResponse<Store | null> | undefined>,
  company: () => Id | undefined,
  { opened, expired }: { opened?: (store: Store) => unknown; expired: () => unknown },
) {
  const record = useLoad(read, {
    once: true,
    reportErrorTo: 'banner',
    onLoaded: (store) => {
      const front = storeStateForVisitors(store)
      if (front === 'open') opened?.(store)
      if (front === 'expired') void expired()
    },
  })
  const store = computed(() => (storeStateForVisitors(record.data) === 'open' ? record.data! : undefined))
  const dependsOn = () => store.value?.id_company
  return reactive({
    store,
    /** Props of the placeholder that is shown while `store` is undefined. A closed store looks like a missing one. */
    placeholder: computed(() => record.placeholder),
    labels: useLoad(() => askStoreLabels(dependsOn()!), { dependsOn, reportErrorTo: 'banner' }),
    /** Number of stores that this store's company follows. */
    follows: useLoad(() => askFollowedCount(dependsOn()!), { dependsOn, reportErrorTo: 'banner' }),
    pictures: useLoad(() => askStorePictures(company()!), { dependsOn: company, reportErrorTo: 'banner' }),
  })
}
export type StoreFront = ReturnType<typeof useStoreFront>

/** Loads one page of a store's goods whose part number matches `code`. A change of `page` replaces the rows. */
export function useStoreGoods(size: number, company: () => Id | undefined, code: Ref<string>) {
  const page = ref(1)
  const wares = useLoad(() => askStoreGoods(company()!, code.value, { page_no: page.value, page_size: size }), {
    dependsOn: () => company() && `${company()} ${page.value} ${code.value}`,
  })
  const rows = computed(() => wares.data?.rows ?? [])
  return reactive({ page, rows, placeholder: computed(() => wares.placeholder), all: computed(() => wares.data) })
}
