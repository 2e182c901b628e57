import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { LOST } from '../../shell/speaking'
import { askWhere, isAbroad } from '../../trade/order/address'
import { askDeposit } from '../../trade/order/api'
import { acceptRisk } from '../../trade/order/before'
import type { LoadedOrder } from '../../trade/order/lines'
import type { LoadedTrade } from '../../trade/order/order'
import type { Order } from '../../trade/order/record'
import { createOrder } from '../api'
import { markAbove } from '../info/above'
import { type Draft, ordered } from './draft'

/** What the cart has handed over is shown like an order, and becomes one when the buyer goes on. */
export function useNewOrder(trade: LoadedTrade) {
  const screen = useScreen('/moduleIC/pages/goods/confirm_order_buyer')
  let draft = trade.id_order ? undefined : ordered.read()

  if (draft) {
    trade.order = { state_order: 0, bargain: 0, ...draft, id_order: '' } as LoadedOrder
    void markAbove(trade, trade.order)
    const { id_address } = screen.query
    if (id_address && !screen.reopened) ordered.leave((draft = { ...draft, id_address }))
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
    if (trade.id_order || !draft.id_order) return
    trade.id_order = draft.id_order
    await trade.load()
    if (!trade.order?.id_order) trade.order = undefined // it has perhaps gone elsewhere than stands here
  })
  /** An order that is there knows by itself where it goes. */
  const address_info = useLoad(
    async () => (!draft || trade.id_order ? { res: 's' } : askWhere(screen, draft.id_address)),
    { tell: 'banner' },
  )

  /**
   * Makes the order, `earlier` ones on the same quotation apart. False when it can't be, or the buyer would rather not: he
   * has been told.
   */
  async function create(earlier: Order[]): Promise<boolean> {
    const { id_saler, money_order, details } = trade.order!
    const refuse = (words: string) => (screen.banner(words), false)
    const to = address_info.data
    if (!to) {
      // Nothing goes where the buyer has not seen it go.
      await screen.here(address_info.load())
      return refuse(address_info.data ? '请核对收货地址' : address_info.why || '请选择收货地址')
    }
    if (details.some(({ has_tax }) => has_tax === 1) && isAbroad(to))
      return refuse('您的订单中有商品含有增值税，您只能选择中国大陆的收货地址')

    const covered = await screen.here(askDeposit(id_saler, money_order))
    if (!screen.took(covered)) return false
    const flag_force = covered.data === 0 ? 1 : 0
    if (flag_force && !(await acceptRisk(screen))) {
      screen.replace('/moduleIC/pages/list/buyer_order_list')
      return false
    }
    const lines = details.map(({ id_goods, id_quotation, quantity }) => ({ id_goods, id_quotation, quantity }))
    const order = { id_saler, id_addr_goods: to.id, flag_force, details: lines } as const
    const answer = await createOrder(order, earlier, earlier)
    if (!screen.took(answer)) return false
    if (!answer.data?.id_order) return refuse(LOST)
    trade.id_order = String(answer.data.id_order)
    if (readLeft()) ordered.leave({ ...draft!, id_order: trade.id_order })
    void trade.load()
    return true
  }

  return { address_info, create }
}
