import { shallowRef } from 'vue'
import { useLatestOnly } from '../shell/latest_only'
import { useScreen } from '../shell/navigation'

/**
 * Rows that ask the servers where they lead. `find` gives what opens, or nothing when it has said why not. The last tap
 * counts, and none once the user is elsewhere.
 */
export function useOpenRowTarget<Row>(find: (row: Row) => Promise<(() => void) | undefined>) {
  const screen = useScreen()
  const latest = useLatestOnly()
  /** What has been tapped on and is about to open. */
  const opening = shallowRef<Row>()

  async function open(row: Row): Promise<void> {
    if (opening.value === row) return
    opening.value = row
    const go = await latest(find(row))
    opening.value = undefined
    if (screen.state.shown) go?.()
  }
  return { opening, open }
}
