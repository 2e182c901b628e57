import { computed, reactive, type Ref, shallowReactive } from 'vue'

/** The ticks of a list's rows, by their ids. Who reads `ids.has(id)` in the row itself draws only that row anew. */
export function useSelection<Row extends { id: number }>(rows: Readonly<Ref<Row[]>>) {
  const ids = shallowReactive(new Set<number>())
  /** In the list's order. A row that has left it takes its tick along. */
  const selected = computed(() => rows.value.filter(({ id }) => ids.has(id)))
  const allSelected = computed(() => selected.value.length === rows.value.length)
  return reactive({
    ids,
    selected,
    allSelected,
    toggle: (id: number) => void (ids.delete(id) || ids.add(id)),
    toggleAll: () => (allSelected.value ? ids.clear() : rows.value.forEach(({ id }) => ids.add(id))),
  })
}
export type RowSelection = ReturnType<typeof useSelection>
