import { computed, shallowReactive } from 'vue'
import { visitStorage } from '../../common/screen_storage'
import { showAlert, showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { checkFeatureOpen } from '../../shell/remote_config'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'
import { useTapAction } from '../../shell/tap_action'
import type { Listing, Offer } from './listing'

/** What the enquiry form starts with: one listing of each store that is asked, and the part number. */
export const enquiryDraft = visitStorage<{ store_list: Partial<Offer>[]; code: string }>('qp_linshi_data')

/** Whether enquiries are switched on; a closed entry says why. The mall's home asks without it. */
export const checkEnquiriesOpen = (): Promise<boolean> => checkFeatureOpen('xjxjxj')

/** Listings, one for each seller to be asked, and the part number that stands for them. */
interface Wanted {
  chosen: Partial<Listing>[]
  code: string
}

/**
 * Part of a tap: goes on to the enquiry form with what is `wanted` by then. The user must have signed in; his own store is
 * left out.
 */
export async function openEnquiryForm(screen: Screen, wanted: Wanted): Promise<void> {
  const user = await screen.ifStillHere(askSignedInUser())
  if (user === NOT_KNOWN) return screen.showBanner(NETWORK_ERROR, 3)
  if (!user) {
    if (await screen.ifStillHere(showConfirm('询价前请先登录'))) screen.open('/pages/personal/login')
    return
  }
  const { chosen, code } = wanted
  const store_list = chosen.filter(({ id_company }) => !user.id_company || String(id_company) !== user.id_company)
  if (!store_list.length) return void showAlert(chosen.length ? '不可以对自己进行询价' : '请勾选型号')

  screen.open('/moduleIC/pages/goods/q_price', { id: enquiryDraft.save({ store_list, code }) })
}

/**
 * The enquiry buttons of a screen: `asking` holds the goods whose button waits. Whoever taps another one meanwhile has
 * changed his mind. `may` is asked first.
 */
export function useEnquiryButtons(screen: Screen, may?: () => Promise<boolean>) {
  const wanted = shallowReactive<Wanted>({ chosen: [], code: '' })
  const go = useTapAction(async () => {
    if (!may || (await screen.ifStillHere(may()))) await openEnquiryForm(screen, wanted)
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
