import { ref, watch } from 'vue'
import { normalizeAmount } from '../../common/money'
import { useScreen } from '../../shell/navigation'
import type { BannerMessage } from '../../shell/screen_messages'
import { putInCart } from '../api'
import { type CartItem, numberChange } from './item'

/**
 * Handles the quantity field of a cart line, and its plus and minus buttons, which change the quantity by one package.
 * Valid quantities are saved at once.
 */
export function useQuantity(line: () => CartItem) {
  const screen = useScreen()
  const typed = ref(String(line().quantity))
  /**
   * The last valid quantity that the user entered. While a save is running, further taps change only this value, which
   * is saved afterwards.
   */
  const wanted = ref(line().quantity)
  let saving: Promise<boolean> | undefined
  let shownError: BannerMessage | undefined
  /** When the field last replaced an invalid or refused quantity by a valid one, in ms since 1970. */
  let corrected = -Infinity

  const show = (quantity: number) => (typed.value = String((wanted.value = quantity)))
  // Shows the quantity from the server when the cart has been reloaded, unless a change is being saved.
  watch(
    () => line().quantity,
    (quantity) => saving ?? show(quantity),
  )

  function correct(quantity: number): void {
    corrected = Date.now()
    show(quantity)
    shownError = screen.lastMessage
  }

  function updateQuantity(): void {
    screen.clearMessage(shownError)
    const plain = normalizeAmount(typed.value)
    // Without the check for NaN, `parseInt` would turn "1.2万" into 1.
    const quantity = Number.isNaN(Number(plain)) ? NaN : parseInt(plain)
    const error = numberChange(line(), quantity)
    if (error) {
      screen.showBanner(error)
      return correct(wanted.value)
    }
    show(quantity)
    saving ??= save().finally(() => (saving = undefined))
  }

  async function save(): Promise<boolean> {
    while (wanted.value !== line().quantity) {
      const quantity = wanted.value
      const { id, id_goods, id_company_saller } = line()
      if (!screen.checkSuccess(await putInCart({ id, id_goods, id_company_saller, quantity }))) {
        correct(line().quantity)
        return false
      }
      line().quantity = quantity
    }
    return true
  }

  function step(by: 1 | -1): void {
    typed.value = String(wanted.value + by * Number(line().min_unit))
    updateQuantity()
  }

  return {
    typed,
    wanted,
    updateQuantity,
    lessQuantity: () => step(-1),
    plusQuantity: () => step(1),
    /**
     * Waits for a running save, and returns whether the line can be ordered. Returns false for 0.5 s after an invalid
     * quantity was replaced: the tap on the order button may have ended the input and caused the replacement, and the
     * user hasn't seen the new quantity yet.
     */
    settled: async () => Date.now() - corrected > 500 && ((await saving) ?? true),
  }
}
