import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { askAddressForNewOrder, isOutsideMainland } from '../../trade/order/address'
import { askIsDepositEnough } from '../../trade/order/api'
import type { LoadedTrade } from '../../trade/order/order'
import type { LoadedOrder } from '../../trade/order/order_lines'
import { confirmLowDeposit } from '../../trade/order/pre_order_checks'
import type { Order } from '../../trade/order/record'
import { createOrder } from '../api'
import { markExcessOrder } from '../info/excess_order'
import { type OrderDraft, orderDraft } from './draft'

/**
 * Lets the checkout show an order that doesn't exist yet, from the draft that the cart has stored. `create` sends the
 * order to the server when the buyer goes on to pay.
 */
export function useNewOrder(trade: LoadedTrade) {
  const screen = useScreen('/moduleIC/pages/goods/confirm_order_buyer')
  let draft = trade.id_order ? undefined : orderDraft.read()

  if (draft) {
    trade.order = { state_order: 0, bargain: 0, ...draft, id_order: '' } as LoadedOrder
    void markExcessOrder(trade, trade.order)
    const { id_address } = screen.query
    if (id_address && !screen.isRestored) orderDraft.save((draft = { ...draft, id_address }))
  }
  /**
   * Returns the stored version of `draft`, which may be newer. Returns undefined if the cart has stored a draft for
   * other goods since.
   */
  function readStoredDraft(): OrderDraft | undefined {
    const stored = orderDraft.read()
    return stored?.details[0]!.id === draft?.details[0]!.id ? stored : undefined
  }
  screen.on('show', async () => {
    if (!draft) return
    // After the buyer has chosen an address, the address book opens a second checkout above this one. When he returns
    // to this checkout, the second one may already have created the order or changed its address.
    draft = readStoredDraft() ?? draft
    if (trade.id_order || !draft.id_order) return
    trade.id_order = draft.id_order
    await trade.load()
    // If loading failed, hides the draft, which may show an outdated address.
    if (!trade.order?.id_order) trade.order = undefined
  })
  /** The delivery address for a new order. Nothing is loaded for an existing order, which contains its address. */
  const address_info = useLoad(
    async () => (!draft || trade.id_order ? { res: 's' } : askAddressForNewOrder(screen, draft.id_address)),
    { reportErrorTo: 'banner' },
  )

  /**
   * Creates the order. `earlier`: the buyer's previous orders for the quotation. Returns false if no order was created,
   * because of an error, which the screen shows, or because the buyer declined when warned of the seller's low deposit.
   */
  async function create(earlier: Order[]): Promise<boolean> {
    const { id_saler, money_order, details } = trade.order!
    const refuse = (words: string) => (screen.showBanner(words), false)
    const to = address_info.data
    if (!to) {
      // Only loads the address and creates no order yet: the buyer must see the address first.
      await screen.ifStillHere(address_info.load())
      return refuse(address_info.data ? '请核对收货地址' : address_info.error || '请选择收货地址')
    }
    if (details.some(({ has_tax }) => has_tax === 1) && isOutsideMainland(to))
      return refuse('您的订单中有商品含有增值税，您只能选择中国大陆的收货地址')

    const covered = await screen.ifStillHere(askIsDepositEnough(id_saler, money_order))
    if (!screen.checkSuccess(covered)) return false
    const flag_force = covered.data === 0 ? 1 : 0
    if (flag_force && !(await confirmLowDeposit(screen))) {
      screen.replace('/moduleIC/pages/list/buyer_order_list')
      return false
    }
    const lines = details.map(({ id_goods, id_quotation, quantity }) => ({ id_goods, id_quotation, quantity }))
    const order = { id_saler, id_addr_goods: to.id, flag_force, details: lines } as const
    const response = await createOrder(order, earlier, earlier)
    if (!screen.checkSuccess(response)) return false
    if (!response.data?.id_order) return refuse(NETWORK_ERROR)
    trade.id_order = String(response.data.id_order)
    if (readStoredDraft()) orderDraft.save({ ...draft!, id_order: trade.id_order })
    void trade.load()
    return true
  }

  return { address_info, create }
}
