import { hasInjectionContext, ref } from 'vue'
import { USER_LEFT, useScreen } from './navigation'
import { type BannerMessage } from './screen_messages'
import { continueUserAction } from './tap_guard'

/**
 * Wraps the action of a tap, so that further taps do nothing while it runs. Templates read `busy` to show that it runs.
 * A pause after a success (`await screen.wait(1000)`) belongs in the action, so that taps do nothing during the pause.
 *
 * If the user leaves the screen before the action has sent its first change to a server, the action must end. So wrap
 * questions to the user and requests that only read data in `screen.ifStillHere`, which ends the action in this case.
 * Don't wrap requests that change data: once the first of them is sent, the action runs to its end.
 *
 *     const order = useTapAction(async () => {
 *       if (!(await screen.ifStillHere(showConfirm('确定下单？')))) return
 *       const payer = await screen.ifStillHere(askPayer())
 *       if (screen.checkSuccess(await createOrder(payer))) screen.replace(…)
 *     })
 */
export function useTapAction<Args extends unknown[]>(run: (...args: Args) => Promise<unknown>) {
  const screen = hasInjectionContext() ? useScreen() : undefined
  const busy = ref(false)
  /** The banner message that this action showed last, such as an error. It disappears when the action starts again. */
  let ownMessage: BannerMessage | undefined

  async function once(...args: Args): Promise<void> {
    if (busy.value) return
    busy.value = true
    screen?.clearMessage(ownMessage)
    const before = screen?.lastMessage
    try {
      await continueUserAction(run(...args))
    } catch (error) {
      if (error !== USER_LEFT) throw error
    } finally {
      busy.value = false
      ownMessage = screen?.lastMessage === before ? undefined : screen?.lastMessage
    }
  }
  return Object.defineProperty(once, 'busy', { get: () => busy.value }) as typeof once & { readonly busy: boolean }
}
