import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import { requireSignInWithLoading } from '../chat/ai_user'

/** The way to more beans, for who is signed in. */
export function useOpenTopUp() {
  const screen = useScreen()
  return useTapAction(async () => {
    if (await screen.ifStillHere(requireSignInWithLoading())) screen.open('/subPages/views/aiQA/topUp')
  })
}
