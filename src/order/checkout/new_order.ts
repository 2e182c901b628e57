import { askDeposit } from '../../trade/order/api'
import { shallowRef } from 'vue'
import { LOST, useScreen } from '../../shell/navigation'
import { server } from '../../shell/server'
import { type Address, addressFor, isAbroad } from '../../trade/order/address'
import { acceptRisk } from '../../trade/order/before'
import { markAbove } from '../info/above'
import type { LoadedOrder, LoadedTrade } from '../../trade/order/order'
import { type Draft, ordered } from './draft'

/** What the cart has handed over is shown like an order, and becomes one when the buyer goes on. */
export function useNewOrder(trade: LoadedTrade) {
  const screen = useScreen('/moduleIC/pages/goods/confirm_order_buyer')
  let draft = trade.id_order ? undefined : ordered.read()
  /** `null`: none is chosen. */
  const address_info = shallowRef<Address | null>()

  if (draft) {
    trade.order = { state_order: 0, bargain: 0, ...draft, id_order: '' } as LoadedOrder
    void trade.party.load()
    void markAbove(trade, trade.order)
    const { id_address } = screen.query
    if (id_address) ordered.leave((draft = { ...draft, id_address }))
  }
  /** What is left of it, unless the cart has handed over something else meanwhile. */
  function readLeft(): Draft | undefined {
    const left = ordered.read()
    return left?.details[0]!.id === draft?.details[0]!.id ? left : undefined
  }
  screen.on('show', async () => {
    if (!draft) return
    // The address book comes back with a copy of this screen, which has perhaps made the order, or goes elsewhere with it.
    draft = readLeft() ?? draft
    if (trade.id_order) return
    if (draft.id_order) {
      trade.id_order = draft.id_order
      return trade.load()
    }
    address_info.value = await addressFor(screen, draft.id_address, address_info.value)
  })

  /** Makes the order. False when it can't be, or the buyer would rather not: he has been told. */
  async function create(): Promise<boolean> {
    const { id_saler, money_order, details } = trade.order!
    const to = (address_info.value ??= await addressFor(screen, draft?.id_address))
    const refuse = (words: string) => (screen.banner(words), false)
    if (!to) return refuse('请选择收货地址')
    if (details.some(({ has_tax }) => Number(has_tax) === 1) && isAbroad(to))
      return refuse('您的订单中有商品含有增值税，您只能选择中国大陆的收货地址')

    const covered = await askDeposit(id_saler, money_order)
    if (!screen.took(covered)) return false
    const flag_force = covered.data === 0 ? 1 : 0
    if (flag_force && !(await acceptRisk(screen))) {
      screen.replace('/moduleIC/pages/list/buyer_order_list')
      return false
    }
    const answer = await server.post<{ id_order: number | string } | null>('/icorder/create', {
      id_saler,
      id_addr_goods: to.id,
      flag_force,
      details: details.map(({ id_goods, id_quotation, quantity }) => ({ id_goods, id_quotation, quantity })),
    })
    // One that was made though its answer got lost is found at the next tap, as an unpaid order on this quotation.
    if (!screen.took(answer)) return false
    if (!answer.data?.id_order) return refuse(LOST)
    trade.id_order = String(answer.data.id_order)
    if (readLeft()) ordered.leave({ ...draft!, id_order: trade.id_order })
    void trade.load()
    return true
  }

  return { address_info, create }
}
