import { shallowRef } from 'vue'
import { useLatestOnly } from '../shell/latest_only'
import { useScreen } from '../shell/navigation'

/**
 * Handles taps on list rows whose target screen must first be looked up on the servers. `find` looks it up and returns a
 * function that opens the target, or shows an error and returns nothing. Only the target of the last tapped row is opened,
 * and none if the user has left the list meanwhile.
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
