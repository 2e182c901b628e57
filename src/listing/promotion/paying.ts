let isPaying = false

/**
 * Runs `pay` and returns its result. If another payment for a promotion is still running, perhaps from a screen that
 * the user has closed, shows a message instead and returns false.
 */
export async function payOneAtATime(
  pay: () => Promise<boolean>,
  showText: (text: string) => unknown,
): Promise<boolean> {
  if (isPaying) {
    showText('上次支付还在进行中，请稍候')
    return false
  }
  isPaying = true
  return pay().finally(() => (isPaying = false))
}
