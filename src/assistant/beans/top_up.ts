import { useOnce } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { maySee } from '../chat/client'

/** The way to more beans, for who is signed in. */
export function useTopUp() {
  const screen = useScreen()
  return useOnce(async () => {
    if (await screen.here(maySee())) screen.open('/subPages/views/aiQA/topUp')
  })
}
