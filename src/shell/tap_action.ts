import { hasInjectionContext, ref } from 'vue'
import { USER_LEFT, useScreen } from './navigation'
import { type BannerMessage } from './screen_messages'
import { asUserAction } from './tap_guard'

/**
 * What is started by a tap runs once at a time: a second tap does nothing until the first one's work is done, the pause
 * after its success included (`await screen.wait(1000)`). `busy` tells the template.
 *
 * Leaving ends a tap as long as it has changed nothing: so what it asks the user or the servers is awaited by `screen.ifStillHere`.
 * What it changes is not, and so runs to its end, however many requests that takes.
 *
 *     const order = useTapAction(async () => {
 *       if (!(await screen.ifStillHere(ask('确定下单？')))) return
 *       const payer = await screen.ifStillHere(askPayer())
 *       if (screen.checkSuccess(await createOrder(payer))) screen.tradesHere(…)
 *     })
 */
export function useTapAction<Args extends unknown[]>(run: (...args: Args) => Promise<unknown>) {
  const screen = hasInjectionContext() ? useScreen() : undefined
  const busy = ref(false)
  /** What the last try has said in the banner: a new one takes it away. */
  let told: BannerMessage | undefined

  async function once(...args: Args): Promise<void> {
    if (busy.value) return
    busy.value = true
    screen?.clearMessage(told)
    const before = screen?.lastMessage
    try {
      await asUserAction(run(...args))
    } catch (error) {
      if (error !== USER_LEFT) throw error
    } finally {
      busy.value = false
      told = screen?.lastMessage === before ? undefined : screen?.lastMessage
    }
  }
  return Object.defineProperty(once, 'busy', { get: () => busy.value }) as typeof once & { readonly busy: boolean }
}
