import { useScreen } from '../../shell/navigation'
import { useListings } from '../own/listings'
import { useTicks } from '../../common/ticks/ticks'

/** The company's listings on sale, those in its refresh list or the others, to be ticked. */
export function useRefreshRows(inList: boolean) {
  const screen = useScreen()
  const { code = '' } = screen.query
  const listings = useListings('/ic/refresh/page', {
    size: 10,
    query: () => ({ flag_refresh: inList ? 1 : 0, code, state_goods: 4 }),
  })
  screen.on('bottom', listings.more)
  return { ...listings, ticks: useTicks(listings.rows) }
}
