import { useScreen } from '../../shell/navigation'
import type { Answer } from '../../shell/server'
import { sessionTurn } from '../../shell/store'
import type { Coins } from './coins'

/** A payment that got no answer. It may have gone through, so whoever pays next looks at the balance first. */
let lost: { before?: number; turn: number } | undefined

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
export function usePaying(coins: Coins) {
  const screen = useScreen()

  async function settled(): Promise<boolean> {
    if (!lost || lost.turn !== sessionTurn()) return true
    if (!(await coins.read())) {
      screen.banner('上次支付结果未知，暂时无法核对Kalvo币余额，请稍后再支付', 3)
      return false
    }
    const { before } = lost
    const took = coins.money! < Number(before)
    const question =
      before === undefined
        ? { text: '上次支付结果未知，请核对Kalvo币余额。是否继续支付？' }
        : took && { text: '上次支付已成功，Kalvo币已扣除，本次没有重复支付', cancel: false as const }
    // Who has left the screen was not told: then the next payment tells him.
    if (question && !(await screen.ask({ title: '提示', ...question }))) return false
    lost = undefined
    return !took
  }

  async function pay(sum: number, send: () => Promise<Answer | undefined>): Promise<boolean> {
    if (!(await settled())) return false
    const before = coins.money
    const answer = await send()
    const reading = coins.read()
    if (answer) return screen.took(answer)
    // Just as much is missing now: it has been paid.
    if ((await reading) && coins.money === Number(before) - sum) return true
    lost = { before, turn: sessionTurn() }
    screen.banner('没有收到支付结果，可能已经支付成功，请核对Kalvo币余额', 3)
    return false
  }

  return (sum: number, send: () => Promise<Answer | undefined>) =>
    payAlone(
      () => pay(sum, send),
      (text) => screen.banner(text),
    )
}
