import { ref, watch } from 'vue'
import { normalizeAmount } from '../../common/money'
import { useScreen } from '../../shell/navigation'
import type { BannerMessage } from '../../shell/screen_messages'
import { putInCart } from '../api'
import { type CartItem, numberChange } from './item'

/** The quantity of a line in the cart: typed, or counted up and down by whole packages, and saved at once. */
export function useQuantity(line: () => CartItem) {
  const screen = useScreen()
  const typed = ref(String(line().quantity))
  /** The last one that was right. Several quick taps are saved as one. */
  const wanted = ref(line().quantity)
  let saving: Promise<boolean> | undefined
  let told: BannerMessage | undefined
  /** When another quantity came back into the entry than the one that was typed. */
  let corrected = -Infinity

  const show = (quantity: number) => (typed.value = String((wanted.value = quantity)))
  // The cart has been loaded again.
  watch(
    () => line().quantity,
    (quantity) => saving ?? show(quantity),
  )

  function correct(quantity: number): void {
    corrected = Date.now()
    show(quantity)
    told = screen.lastMessage
  }

  function updateQuantity(): void {
    screen.clearMessage(told)
    const plain = normalizeAmount(typed.value)
    const quantity = Number.isNaN(Number(plain)) ? NaN : parseInt(plain) // "1.2万" is not 1
    const fault = numberChange(line(), quantity)
    if (fault) {
      screen.showBanner(fault)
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
    /** Whether what stands there is saved now. The tap that leaves an entry with a wrong quantity orders nothing. */
    settled: async () => Date.now() - corrected > 500 && ((await saving) ?? true),
  }
}
