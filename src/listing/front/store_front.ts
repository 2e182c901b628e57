import { computed, reactive, type Ref, ref } from 'vue'
import { useLoad } from '../../shell/load'
import type { ApiResponse } from '../../shell/server'
import { askFollowedCount, askStoreLabels, askStorePictures } from '../../trade/store/api'
import { storeStateForVisitors } from '../../trade/store/state'
import type { Store } from '../../trade/store/store'
import { askStoreGoods } from '../api'

type Id = number | string

/**
 * What a storefront shows beside the goods. What has not come yet, or could not be had, is undefined. `read` gives the
 * store; its pictures are known by its company alone, which `company` names. `opened` and `expired` go on with it.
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
    /** Where there is no store, or it isn't open, there is nothing. */
    placeholder: computed(() => record.placeholder),
    labels: useLoad(() => askStoreLabels(dependsOn()!), { dependsOn, reportErrorTo: 'banner' }),
    /** How many stores it follows. */
    follows: useLoad(() => askFollowedCount(dependsOn()!), { dependsOn, reportErrorTo: 'banner' }),
    pictures: useLoad(() => askStorePictures(company()!), { dependsOn: company, reportErrorTo: 'banner' }),
  })
}
export type StoreFront = ReturnType<typeof useStoreFront>

/** A store's goods, one page at a time: the next one takes the place of the one that is shown. */
export function useStoreGoods(size: number, company: () => Id | undefined, code: Ref<string>) {
  const page = ref(1)
  const wares = useLoad(() => askStoreGoods(company()!, code.value, { page_no: page.value, page_size: size }), {
    dependsOn: () => company() && `${company()} ${page.value} ${code.value}`,
  })
  const rows = computed(() => wares.data?.rows ?? [])
  return reactive({ page, rows, placeholder: computed(() => wares.placeholder), all: computed(() => wares.data) })
}
