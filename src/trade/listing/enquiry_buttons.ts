import { computed, shallowReactive } from 'vue'
import { visitStorage } from '../../common/screen_storage'
import { showAlert, showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { checkFeatureOpen } from '../../shell/remote_config'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { askSignedInUser, NOT_KNOWN } from '../../shell/signed_in_user'
import { useTapAction } from '../../shell/tap_action'
import type { Listing, Offer } from './listing'

/** Data passed to the enquiry form: one listing of each store that will get the enquiry, and the part number. */
export const enquiryDraft = visitStorage<{ store_list: Partial<Offer>[]; code: string }>('qp_linshi_data')

/**
 * Returns whether enquiries are switched on in the remote configuration; if not, a dialog says why. All screens with
 * enquiry buttons check this, except the mall's home screen.
 */
export const checkEnquiriesOpen = (): Promise<boolean> => checkFeatureOpen('xjxjxj')

/** An enquiry that the user wants to write: one listing of each seller to ask, and the part number. */
interface Wanted {
  chosen: Partial<Listing>[]
  code: string
}

/**
 * Opens the enquiry form for the chosen sellers, without the user's own store. Signed-out users are asked to sign in.
 * Call this function only inside `useTapAction`. Reads `wanted` only after the user is loaded, because another tap can
 * change `wanted` until then.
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
 * Returns the state and the action (`start`) of a screen's enquiry buttons, which open the enquiry form. If the user
 * taps several buttons before the form opens, the last one counts. If `checkAllowed` returns false, no form opens.
 */
export function useEnquiryButtons(screen: Screen, checkAllowed?: () => Promise<boolean>) {
  const wanted = shallowReactive<Wanted>({ chosen: [], code: '' })
  const go = useTapAction(async () => {
    if (!checkAllowed || (await screen.ifStillHere(checkAllowed()))) await openEnquiryForm(screen, wanted)
  })
  return {
    /** The listings whose enquiry button is busy. */
    asking: computed(() => (go.busy ? wanted.chosen : [])),
    busy: computed(() => go.busy),
    start(chosen: Partial<Listing>[], code: string): void {
      Object.assign(wanted, { chosen, code })
      void go()
    },
  }
}
