import { computed, proxyRefs, ref, watch } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import type { ListState } from '../../shell/paged_list'
import type { ApiResponse } from '../../shell/server'

const PAGE = 7

interface Wanted<One> {
  ask: () => Promise<ApiResponse<One[]> | undefined>
  /** By its own id a record is known again. */
  idOf: (one: One) => number | string
  /** The first tab holds everything, the others what `tabOf` puts there. */
  tabs: string[]
  tabOf: (one: One) => number | undefined
}

/**
 * Lots, or orders of lots, that come in one answer whenever the screen shows. Seven cards stand there at first, seven more
 * at each arrival at their end; what else a card needs, it reads itself. `card_list.vue` draws it.
 */
export function useLotCards<One>({ ask, idOf, tabs, tabOf }: Wanted<One>) {
  const screen = useScreen()
  const list = useLoad(ask)
  const tab = ref(0)
  const most = ref(PAGE)

  const inTab = computed(() => (list.data ?? []).filter((one) => !tab.value || tabOf(one) === tab.value))
  const shown = computed(() => inTab.value.slice(0, most.value))
  const state = computed<ListState>(() => {
    if (!list.data?.length) return list.placeholder.state
    if (shown.value.length < inTab.value.length) return 'more'
    return list.error ? 'stuck' : shown.value.length ? 'end' : 'empty'
  })
  watch(shown, () => void (state.value === 'more' && screen.checkBottom()))

  function choose(chosen: number): void {
    tab.value = chosen
    most.value = PAGE
    screen.scrollTo(0, false)
  }

  screen.on('enter', () => choose(0))
  screen.on('bottom', () => {
    if (shown.value.length < inTab.value.length) most.value += PAGE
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
    remove(gone: One): void {
      list.data = (list.data ?? []).filter((one) => idOf(one) !== idOf(gone))
      void list.load() // what is on its way may still hold it
    },
  })
}
