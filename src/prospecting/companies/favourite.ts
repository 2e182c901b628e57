import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { asResponse } from '../../shell/signed_in_user'
import { useTapAction } from '../../shell/tap_action'
import { askIsFavourite, setFavourite } from '../api'
import type { Id } from './company'

/**
 * Loads whether a company is one of the user's favourites (`kept`). `toggle` adds the company to the favourites, or
 * removes it from them, and then calls `changed`.
 */
export function useFavourite(id: Id, { once, changed }: { once?: true; changed?: (on: boolean) => unknown } = {}) {
  const screen = useScreen()
  const kept = useLoad(() => asResponse(askIsFavourite(id)), { once, reportErrorTo: 'nobody' })
  const toggle = useTapAction(async () => {
    const on = !kept.data
    if (!screen.checkSuccess(await setFavourite(id, on))) return
    kept.data = on
    void kept.load() // a load that is still running may return the old state, so it is replaced by a new one
    changed?.(on)
  })
  return { kept, toggle }
}
