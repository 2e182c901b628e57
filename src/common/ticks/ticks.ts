import { computed, reactive, type Ref, shallowReactive } from 'vue'

/** The ticks of a list's rows, by their ids. Who reads `ids.has(id)` in the row itself draws only that row anew. */
export function useTicks<Row extends { id: number }>(rows: Readonly<Ref<Row[]>>) {
  const ids = shallowReactive(new Set<number>())
  /** In the list's order. A row that has left it takes its tick along. */
  const ticked = computed(() => rows.value.filter(({ id }) => ids.has(id)))
  const all = computed(() => ticked.value.length === rows.value.length)
  return reactive({
    ids,
    ticked,
    all,
    toggle: (id: number) => void (ids.delete(id) || ids.add(id)),
    toggleAll: () => (all.value ? ids.clear() : rows.value.forEach(({ id }) => ids.add(id))),
  })
}
export type Ticks = ReturnType<typeof useTicks>
