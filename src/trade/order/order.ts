import { computed, reactive, ref, shallowRef } from 'vue'
import type { Bargain, Quotation } from '../quotation/record'
import { useLatest } from '../../shell/guards'
import type { Screen } from '../../shell/navigation'
import { type Answer, listOf, reasonOf } from '../../shell/server'
import { askCompany, unknown } from '../../shell/who'
import { askBargains, askOrder, askQuotation, askVoucher } from './api'
import { useParty } from './party'
import type { Order, OrderLine } from './record'
import { checkState, orderScreen, showsVoucher, type Side } from './state'

/** A line with the quotation that it was ordered from. One that can't be read leaves its texts open. */
export interface LoadedLine extends OrderLine {
  order_details?: Quotation
}
export interface LoadedOrder extends Order {
  details: LoadedLine[]
}

/**
 * The order that a screen is about, from `id` in its query, for the side that the screen serves:
 * `const trade = useOrder(screen, 'buyer')`, then `<OrderPage :trade="trade">`. `actionOrder` runs after every load.
 *
 * An order that has gone on to a live state of another screen gets that screen in this one's place, unless it `stays`. A
 * closed one is shown here, and says why, unless it `leaves`. The other side moves it too: it is read again whenever the
 * screen comes back to the front.
 */
export function useOrder(
  screen: Screen<{ id: string }>,
  side: Side,
  { actionOrder, stays, leaves }: { actionOrder?: (order: LoadedOrder) => unknown; stays?: true; leaves?: true } = {},
) {
  /** A new order has none until it has been made. */
  const id_order = ref(screen.query.id)
  const latest = useLatest()

  const order = shallowRef<LoadedOrder>()
  /** Why there is none. */
  const failed = ref<string>()
  const party = useParty(side, () => order.value?.[side === 'buyer' ? 'id_saler' : 'id_buyer'])
  const bargain = shallowRef<Bargain>()
  /** The picture that proves a transfer. */
  const voucher = ref('')
  /** Whether the user's company is certified; unknown until it has been read. */
  const certified = ref<boolean>()

  async function load({ quiet = false } = {}): Promise<void> {
    if (!id_order.value) return void (failed.value = '订单不存在')
    failed.value = undefined
    const loaded = await latest(readOrder(side, id_order.value, beside))
    if (typeof loaded === 'string') {
      // What stands on the screen stays there.
      if (!order.value) failed.value = loaded
      else if (!quiet) screen.banner(loaded, 3)
      return
    }
    const path = orderScreen(side, loaded.state_order)
    if (!stays && path && path !== screen.route.path && (leaves || checkState(loaded.state_order))) {
      return screen.replace(path, { id: id_order.value })
    }
    order.value = loaded
    void party.load()
    if (side === 'buyer' && loaded.type_pay === 1 && showsVoucher(loaded)) void readVoucher()
    await actionOrder?.(loaded)
  }

  /** What stands above other things on the screen comes with the order, so that nothing jumps, but doesn't keep it long. */
  const beside = (order: Order) => order.bargain && Promise.race([readBargain(), screen.wait(500)])

  async function readBargain(): Promise<void> {
    const answer = await askBargains(id_order.value)
    if (answer?.res === 'f') screen.banner(reasonOf(answer))
    else bargain.value = answer?.data?.[0] ?? bargain.value
  }

  async function readVoucher(): Promise<void> {
    const answer = await askVoucher(id_order.value, 1)
    voucher.value = answer?.data?.url_pic ?? voucher.value
  }

  async function readViewer(): Promise<void> {
    const company = await askCompany()
    if (company !== unknown) certified.value = !!company?.org_type
  }

  /**
   * Whether the server took a step of the trade. When it did not, the other side has perhaps been quicker, or an answer
   * got lost: the order is read again, and shows where it really stands.
   */
  function took(answer: Answer | undefined): boolean {
    const done = screen.took(answer)
    if (!done) void load({ quiet: true })
    return done
  }

  void load()
  screen.on('show', () => {
    const read = order.value || failed.value !== undefined
    if (read && id_order.value) void load({ quiet: true })
  })
  if (side === 'buyer') void readViewer()

  return reactive({
    side,
    id_order,
    order,
    failed,
    party,
    bargain,
    voucher,
    certified,
    /** The trade goes on, or has ended as it should. */
    live: computed(() => !order.value || checkState(order.value.state_order)),
    load,
    took,
  })
}
export type LoadedTrade = ReturnType<typeof useOrder>

/** A text says why there is no order. Its lines keep their sequence. `beside` reads what else belongs to it. */
async function readOrder(side: Side, id: string, beside: (order: Order) => unknown): Promise<LoadedOrder | string> {
  const answer = await askOrder(side, id)
  if (answer?.res !== 's' || !answer.data) return reasonOf(answer)
  const details = listOf(answer.data.details).map(async (line): Promise<LoadedLine> => {
    const quotation = await askQuotation(line.id_quotation)
    return { ...line, order_details: (quotation?.res === 's' && quotation.data) || undefined }
  })
  const [lines] = await Promise.all([Promise.all(details), beside(answer.data)])
  return { ...answer.data, details: lines }
}
