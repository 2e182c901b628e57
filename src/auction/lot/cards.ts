import { computed, type ComputedRef, proxyRefs, ref, shallowReactive, watch } from 'vue'
import type { ListState } from '../../shell/guards'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import type { Answer } from '../../shell/server'
import { askTerms } from '../api'
import type { Terms } from './record'

const PAGE = 7

/** A record in such a list. What is read for it later is written into it. */
interface Card {
  id_goods_revision: number | string
  terms?: Pick<Terms, 'is_unit_price'>
}

interface Wanted<One> {
  ask: () => Promise<Answer<One[]> | undefined>
  /** By its own id a record is known again. */
  idOf: (one: One) => number | string
  /** The first tab holds everything, the others what `tabOf` puts there. */
  tabs: string[]
  tabOf: (one: One) => number | undefined
  /** What a card needs besides the terms of its lot. */
  complete?: (one: One) => Promise<unknown>
}

/**
 * Lots, or orders of lots, that come in one answer whenever the screen shows. Seven cards stand there at first, seven more
 * at each arrival at their end, and each is completed once it shows. `card_list.vue` draws it.
 */
export function useCards<One extends Card>({ ask, idOf, tabs, tabOf, complete }: Wanted<One>) {
  const screen = useScreen()
  /** Read anew, the cards stay until the new ones are there, and keep their terms, so that none changes its height. */
  const list = useLoad(async () => {
    const answer = await ask()
    const terms = new Map(all.value.map((one) => [idOf(one), one.terms]))
    const data = answer?.data?.map((one): One => shallowReactive({ terms: terms.get(idOf(one)), ...one }))
    return answer && { ...answer, data }
  })
  const all: ComputedRef<One[]> = computed(() => list.data ?? [])
  const tab = ref(0)
  const most = ref(PAGE)

  const inTab = computed(() => all.value.filter((one) => !tab.value || tabOf(one) === tab.value))
  const shown = computed(() => inTab.value.slice(0, most.value))
  const state = computed<ListState>(() => {
    if (!all.value.length) return list.face.state
    if (shown.value.length < inTab.value.length) return 'more'
    return list.why ? 'stuck' : shown.value.length ? 'end' : 'empty'
  })

  function choose(chosen: number): void {
    tab.value = chosen
    most.value = PAGE
    screen.scrollTo(0, false)
  }

  /** What has been completed, or is about to be. */
  const completed = new WeakSet<One>()
  async function fill(one: One): Promise<void> {
    if (completed.has(one)) return
    completed.add(one)
    const answer = await askTerms(one.id_goods_revision)
    if (answer?.data) one.terms = answer.data
    else completed.delete(one) // asked again when more cards show
    if (answer?.res === 'f' && screen.state.shown) screen.banner(answer.msg)
    if (answer) await complete?.(one)
  }
  watch(shown, () => {
    for (const one of shown.value) void fill(one)
    if (state.value === 'more') void screen.grown()
  })

  screen.on('enter', () => choose(0))
  screen.on('bottom', () => {
    if (shown.value.length < inTab.value.length) most.value += PAGE
    else if (list.data && !list.why) screen.banner('没有更多了')
  })

  return proxyRefs({
    idOf,
    tabs,
    tab,
    shown,
    face: computed(() => ({ ...list.face, state: state.value })),
    choose,
    read: list.load,
    remove(gone: One): void {
      list.data = all.value.filter((one) => idOf(one) !== idOf(gone))
      void list.load() // what is on its way may still hold it
    },
  })
}
