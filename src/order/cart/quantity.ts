import { ref, watch } from 'vue'
import { useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { type CartItem, numberChange } from './item'

/** The quantity of a line in the cart: typed, or counted up and down by whole packages, and saved at once. */
export function useQuantity(line: () => CartItem) {
  const screen = useScreen()
  const typed = ref(String(line().quantity))
  /** The last one that was right. Several quick taps are saved as one. */
  const wanted = ref(line().quantity)
  let saving = Promise.resolve(true)
  let running = false
  let refused = 0

  const show = (quantity: number) => (typed.value = String((wanted.value = quantity)))
  // The cart has been loaded again.
  watch(
    () => line().quantity,
    (quantity) => running || show(quantity),
  )

  function updateQuantity(): void {
    const quantity = parseInt(typed.value)
    const fault = numberChange(line(), quantity)
    if (fault) {
      refused = Date.now()
      show(wanted.value)
      return screen.banner(fault)
    }
    show(quantity)
    if (!running) saving = save()
  }

  async function save(): Promise<boolean> {
    running = true
    let saved = true
    while (saved && wanted.value !== line().quantity) {
      const quantity = wanted.value
      const { id, id_goods, id_company_saller } = line()
      saved = screen.took(await server.post('/icbuyer/addic', [{ id, id_goods, id_company_saller, quantity }]))
      if (saved) line().quantity = quantity
      else show(line().quantity)
    }
    running = false
    return saved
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
    settled: async () => Date.now() - refused > 500 && (await saving),
  }
}
