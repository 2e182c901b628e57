import { shallowRef } from 'vue'
import { useLatestOnly } from '../shell/latest_only'
import { useScreen } from '../shell/navigation'

/**
 * Opens list rows whose target screen must first be looked up on the servers. `find` returns a function that opens the
 * target, or nothing if it has already shown an error. Only the last tapped row opens, and none if the user has left the
 * screen meanwhile.
 */
export function useOpenRowTarget<Row>(find: (row: Row) => Promise<(() => void) | undefined>) {
  const screen = useScreen()
  const latest = useLatestOnly()
  /** The tapped row whose target is being looked up. */
  const opening = shallowRef<Row>()

  async function open(row: Row): Promise<void> {
    if (opening.value === row) return
    opening.value = row
    const openTarget = await latest(find(row))
    opening.value = undefined
    if (screen.state.shown) openTarget?.()
  }
  return { opening, open }
}
