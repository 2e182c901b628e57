let running = false

/** Pays unless another payment is still under way, perhaps that of a screen that has been left. */
export async function payOneAtATime(pay: () => Promise<boolean>, say: (text: string) => unknown): Promise<boolean> {
  if (running) {
    say('上次支付还在进行中，请稍候')
    return false
  }
  running = true
  return pay().finally(() => (running = false))
}
