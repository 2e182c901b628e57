import { computed, reactive, type Ref, shallowReactive } from 'vue'

/**
 * Manages which rows of a list are selected, by their ids. Read `ids.has(id)` in a small component inside each row, not in
 * the list itself: then a change re-renders only these components.
 */
export function useSelection<Row extends { id: number }>(rows: Readonly<Ref<Row[]>>) {
  const ids = shallowReactive(new Set<number>())
  /** The selected rows in the order of the list, without those that are no longer in it. */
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
