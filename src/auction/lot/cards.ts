import { computed, proxyRefs, ref, watch } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import type { ListState } from '../../shell/paged_list'
import type { ApiResponse } from '../../shell/server'

const PAGE_SIZE = 7

interface Options<One> {
  ask: () => Promise<ApiResponse<One[]> | undefined>
  idOf: (one: One) => number | string
  /** Names of the tabs. The first tab shows all records. Tab n shows the records for which `tabOf` returns n. */
  tabs: string[]
  tabOf: (one: One) => number | undefined
}

/**
 * Loads a list of lots or auction orders whenever the screen is shown. The response contains all records, but at first
 * only seven cards are drawn, and seven more whenever the user reaches the bottom. `card_list.vue` draws the result.
 */
export function useLotCards<One>({ ask, idOf, tabs, tabOf }: Options<One>) {
  const screen = useScreen()
  const list = useLoad(ask)
  const tab = ref(0)
  const limit = ref(PAGE_SIZE)

  const inTab = computed(() => (list.data ?? []).filter((one) => !tab.value || tabOf(one) === tab.value))
  const shown = computed(() => inTab.value.slice(0, limit.value))
  const state = computed<ListState>(() => {
    if (!list.data?.length) return list.placeholder.state
    if (shown.value.length < inTab.value.length) return 'more'
    return list.error ? 'stuck' : shown.value.length ? 'end' : 'empty'
  })
  watch(shown, () => void (state.value === 'more' && screen.checkBottom()))

  function choose(chosen: number): void {
    tab.value = chosen
    limit.value = PAGE_SIZE
    screen.scrollTo(0, false)
  }

  screen.on('enter', () => choose(0))
  screen.on('bottom', () => {
    if (shown.value.length < inTab.value.length) limit.value += PAGE_SIZE
    else if (list.data && !list.error) screen.showBanner('没有更多了')
  })

  return proxyRefs({
    idOf,
    tabs,
    tab,
    shown,
    placeholder: computed(() => ({ ...list.placeholder, state: state.value })),
    choose,
    read: list.load,
    remove(removed: One): void {
      list.data = (list.data ?? []).filter((one) => idOf(one) !== idOf(removed))
      void list.load() // replaces a running request, which could bring the record back
    },
  })
}
