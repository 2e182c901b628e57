import { computed, shallowReactive } from 'vue'
import { forVisit } from '../../common/hand_over'
import { entryOpen } from '../../shell/configuration'
import { useOnce } from '../../shell/guards'
import type { Screen } from '../../shell/navigation'
import { ask, tell } from '../../shell/over'
import { LOST } from '../../shell/speaking'
import { askUser, unknown } from '../../shell/who'
import type { Listing, Offer } from './listing'

/** What the enquiry form starts with: one listing of each store that is asked, and the part number. */
export const toAsk = forVisit<{ store_list: Partial<Offer>[]; code: string }>('qp_linshi_data')

/** Whether enquiries are switched on; a closed entry says why. The mall's home asks without it. */
export const enquiriesOpen = (): Promise<boolean> => entryOpen('xjxjxj')

/** Listings, one for each seller to be asked, and the part number that stands for them. */
interface Wanted {
  chosen: Partial<Listing>[]
  code: string
}

/**
 * Part of a tap: goes on to the enquiry form with what is `wanted` by then. The user must have signed in; his own store is
 * left out.
 */
export async function enquire(screen: Screen, wanted: Wanted): Promise<void> {
  const user = await screen.here(askUser())
  if (user === unknown) return screen.banner(LOST, 3)
  if (!user) {
    if (await screen.here(ask('询价前请先登录'))) screen.open('/pages/personal/login')
    return
  }
  const { chosen, code } = wanted
  const store_list = chosen.filter(({ id_company }) => !user.id_company || String(id_company) !== user.id_company)
  if (!store_list.length) return void tell(chosen.length ? '不可以对自己进行询价' : '请勾选型号')

  screen.open('/moduleIC/pages/goods/q_price', { id: toAsk.leave({ store_list, code }) })
}

/**
 * The enquiry buttons of a screen: `asking` holds the goods whose button waits. Whoever taps another one meanwhile has
 * changed his mind. `may` is asked first.
 */
export function useAskPrice(screen: Screen, may?: () => Promise<boolean>) {
  const wanted = shallowReactive<Wanted>({ chosen: [], code: '' })
  const go = useOnce(async () => {
    if (!may || (await screen.here(may()))) await enquire(screen, wanted)
  })
  return {
    asking: computed(() => (go.busy ? wanted.chosen : [])),
    busy: computed(() => go.busy),
    start(chosen: Partial<Listing>[], code: string): void {
      Object.assign(wanted, { chosen, code })
      void go()
    },
  }
}
