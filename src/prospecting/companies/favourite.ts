import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { asResponse } from '../../shell/signed_in_user'
import { useTapAction } from '../../shell/tap_action'
import { askIsFavourite, setFavourite } from '../api'
import type { Id } from './company'

/** Whether the user keeps a company among his favourites, and the way to change it. `changed` hears of that. */
export function useFavourite(id: Id, { once, changed }: { once?: true; changed?: (on: boolean) => unknown } = {}) {
  const screen = useScreen()
  const kept = useLoad(() => asResponse(askIsFavourite(id)), { once, reportErrorTo: 'nobody' })
  const toggle = useTapAction(async () => {
    const on = !kept.data
    if (!screen.checkSuccess(await setFavourite(id, on))) return
    kept.data = on
    void kept.load() // what was asked for before would take it back
    changed?.(on)
  })
  return { kept, toggle }
}
