import { shallowReactive } from 'vue'
import { useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { type Known, known } from '../../shell/who'
import type { Id } from './company'

/** Whether the user keeps this company among his favourites. */
export async function askFavourite(id: Id): Promise<Known<boolean>> {
  const answer = await server.get(`/epc/get/store/${id}`)
  return known(answer?.res === 's' ? answer : undefined, ({ data }) => !!data)
}

/** Keeps companies among the favourites, or takes them out: of each one at a time, however often it is tapped. */
export function useFavourites() {
  const screen = useScreen()
  /** Whose answer is on its way. */
  const waits = shallowReactive(new Set<Id>())
  return {
    waits,
    /** Whether the server did it. */
    async keep(id: Id, on: boolean): Promise<boolean> {
      if (waits.has(id)) return false
      waits.add(id)
      const answer = await server.post(on ? `/epc/store/${id}` : `/epc/cancel/store/${id}`)
      const done = screen.took(answer)
      waits.delete(id)
      return done
    },
  }
}
