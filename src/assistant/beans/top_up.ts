import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import { requireSignInWithLoading } from '../chat/ai_user'

/** Returns a tap action that opens the screen for buying beans, after checking that the user is signed in. */
export function useOpenTopUp() {
  const screen = useScreen()
  return useTapAction(async () => {
    if (await screen.ifStillHere(requireSignInWithLoading())) screen.open('/subPages/views/aiQA/topUp')
  })
}
