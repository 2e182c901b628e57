import { computed, proxyRefs, ref, shallowReactive, shallowRef, watch } from 'vue'
import { type ListState, useLatest } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'
import type { Terms } from './record'

const PAGE = 7

/** A record in such a list. What is read for it later is written into it. */
interface Card {
  id_goods_revision: number | string
  terms?: Pick<Terms, 'is_unit_price'>
}

interface Wanted<One> {
  path: string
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
export function useCards<One extends Card>({ path, idOf, tabs, tabOf, complete }: Wanted<One>) {
  const screen = useScreen()
  const latest = useLatest()
  const all = shallowRef<One[]>([])
  const face = ref<'loading' | 'failed' | 'there'>('loading')
  /** Why there is no list. */
  const why = ref<string>()
  const tab = ref(0)
  const most = ref(PAGE)

  const inTab = computed(() => all.value.filter((one) => !tab.value || tabOf(one) === tab.value))
  const shown = computed(() => inTab.value.slice(0, most.value))
  const state = computed<ListState>(() => {
    if (face.value === 'loading') return all.value.length ? 'more' : 'loading'
    if (face.value === 'failed') return all.value.length ? 'stuck' : 'failed'
    if (!inTab.value.length) return 'empty'
    return shown.value.length < inTab.value.length ? 'more' : 'end'
  })

  function choose(chosen: number): void {
    tab.value = chosen
    most.value = PAGE
    screen.scrollTo(0, false)
  }

  /** Reads the list anew. The cards stay until it is there, and keep their terms, so that none changes its height. */
  async function read(): Promise<void> {
    face.value = 'loading'
    const answer = await latest(server.get<One[]>(path))
    why.value = answer?.msg || answer?.message
    if (answer?.res !== 's') {
      face.value = 'failed'
      if (answer && all.value.length) screen.banner(why.value)
      return
    }
    const terms = new Map(all.value.map((one) => [idOf(one), one.terms]))
    all.value = listOf(answer.data).map((one) => shallowReactive({ terms: terms.get(idOf(one)), ...one }))
    face.value = 'there'
  }

  /** What has been completed, or is about to be. */
  const completed = new WeakSet<One>()
  async function fill(one: One): Promise<void> {
    if (completed.has(one)) return
    completed.add(one)
    const answer = await server.get<Terms>(`/anon/goods/auction/get/pros/${one.id_goods_revision}`)
    if (answer?.res === 's' && answer.data) one.terms = answer.data
    else completed.delete(one) // asked again when more cards show
    if (answer?.res === 'f' && screen.state.shown) screen.banner(answer.msg)
    if (answer) await complete?.(one)
  }
  watch(shown, () => {
    for (const one of shown.value) void fill(one)
    if (state.value === 'more') void screen.grown()
  })

  screen.on('enter', () => choose(0))
  screen.on('show', read)
  screen.on('bottom', () => {
    if (shown.value.length < inTab.value.length) most.value += PAGE
    else if (face.value === 'there') screen.banner('没有更多了')
  })

  return proxyRefs({
    idOf,
    tabs,
    tab,
    shown,
    state,
    why,
    choose,
    read,
    remove(gone: One): void {
      all.value = all.value.filter((one) => idOf(one) !== idOf(gone))
      if (face.value === 'loading') void read() // what is on its way may still hold it
    },
  })
}
