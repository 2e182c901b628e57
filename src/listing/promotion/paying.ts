import { useScreen } from '../../shell/navigation'
import type { Answer } from '../../shell/server'
import { sessionTurn } from '../../shell/store'
import type { useCoins } from './coins'

/** A payment that got no answer. It may have gone through, so whoever pays next looks at the balance first. */
let lost: { before?: number; turn: number; paid?: boolean } | undefined

let running = false

/** Pays unless another payment is still under way, perhaps that of a screen that has been left. */
export async function payAlone(pay: () => Promise<boolean>, say: (text: string) => unknown): Promise<boolean> {
  if (running) {
    say('上次支付还在进行中，请稍候')
    return false
  }
  running = true
  return pay().finally(() => (running = false))
}

/** Pays with coins, and never for the same thing twice. Whether the server took it; what it says instead is told. */
export function usePaying({ money, read }: ReturnType<typeof useCoins>) {
  const screen = useScreen()

  async function settled(): Promise<boolean> {
    if (!lost || lost.turn !== sessionTurn()) return true
    const answer = await read()
    if (answer?.res !== 's') {
      screen.banner('上次支付结果未知，暂时无法核对Kalvo币余额，请稍后再支付', 3)
      return false
    }
    const { before, paid } = lost
    const took = paid || money.value! < Number(before)
    const question =
      before === undefined
        ? { text: '上次支付结果未知，请核对Kalvo币余额。是否继续支付？' }
        : took && { text: '上次支付已成功，Kalvo币已扣除，本次没有重复支付', cancel: false as const }
    // Who has left the screen was not told: then the next payment tells him.
    if (question && !(await screen.ask({ title: '提示', ...question }))) return false
    lost = undefined
    return !took
  }

  async function pay(send: () => Promise<Answer | undefined>): Promise<boolean> {
    if (!(await settled())) return false
    const before = money.value
    const answer = await send()
    const reading = read()
    if (answer) return screen.took(answer)
    const payment: typeof lost = { before, turn: sessionTurn() }
    lost = payment
    // Seen at once: who tops up next would hide what was taken.
    void reading.then(() => (payment.paid = Number(money.value) < Number(before)))
    screen.banner('没有收到支付结果，可能已经支付成功，请核对Kalvo币余额', 3)
    return false
  }

  return (send: () => Promise<Answer | undefined>) =>
    payAlone(
      () => pay(send),
      (text) => screen.banner(text),
    )
}
