import { useOnce } from '../../shell/guards'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { answerOf } from '../../shell/who'
import { askFavourite, keepFavourite } from '../api'
import type { Id } from './company'

/** Whether the user keeps a company among his favourites, and the way to change it. `changed` hears of that. */
export function useFavourite(id: Id, { once, changed }: { once?: true; changed?: (on: boolean) => unknown } = {}) {
  const screen = useScreen()
  const kept = useLoad(() => answerOf(askFavourite(id)), { once, tell: 'nobody' })
  const toggle = useOnce(async () => {
    const on = !kept.data
    if (!screen.took(await keepFavourite(id, on))) return
    kept.data = on
    void kept.load() // what was asked for before would take it back
    changed?.(on)
  })
  return { kept, toggle }
}
