import { computed, reactive, type Ref, ref } from 'vue'
import { useLoad } from '../../shell/load'
import type { Answer } from '../../shell/server'
import { askFollowedCount, askLabels, askStorePictures } from '../../trade/store/api'
import { frontOf } from '../../trade/store/state'
import type { Store } from '../../trade/store/store'
import { askWares } from '../api'

type Id = number | string

/**
 * What a storefront shows beside the goods. What has not come yet, or could not be had, is undefined. `read` gives the
 * store; its pictures are known by its company alone, which `company` names. `opened` and `expired` go on with it.
 */
export function useFront(
  read: () => Promise<Answer<Store | null> | undefined>,
  company: () => Id | undefined,
  { opened, expired }: { opened?: (store: Store) => unknown; expired: () => unknown },
) {
  const record = useLoad(read, {
    once: true,
    tell: 'banner',
    came: (store) => {
      const front = frontOf(store)
      if (front === 'open') opened?.(store)
      if (front === 'expired') void expired()
    },
  })
  const store = computed(() => (frontOf(record.data) === 'open' ? record.data! : undefined))
  const by = () => store.value?.id_company
  return reactive({
    store,
    /** Where there is no store, or it isn't open, there is nothing. */
    face: computed(() => record.face),
    labels: useLoad(() => askLabels(by()!), { by, tell: 'banner' }),
    /** How many stores it follows. */
    follows: useLoad(() => askFollowedCount(by()!), { by, tell: 'banner' }),
    pictures: useLoad(() => askStorePictures(company()!), { by: company, tell: 'banner' }),
  })
}
export type Front = ReturnType<typeof useFront>

/** A store's goods, one page at a time: the next one takes the place of the one that is shown. */
export function useWares(size: number, company: () => Id | undefined, code: Ref<string>) {
  const page = ref(1)
  const wares = useLoad(() => askWares(company()!, code.value, { page_no: page.value, page_size: size }), {
    by: () => company() && `${company()} ${page.value} ${code.value}`,
  })
  const rows = computed(() => wares.data?.rows ?? [])
  return reactive({ page, rows, face: computed(() => wares.face), all: computed(() => wares.data) })
}
