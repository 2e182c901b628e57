import { computed, reactive, ref } from 'vue'
import { cancelDialogs } from '../../shell/dialogs'
import { useLoad } from '../../shell/load'
import type { Screen } from '../../shell/navigation'
import type { FailureOptions } from '../../shell/screen_messages'
import type { ApiResponse } from '../../shell/server'
import { askOwnCompany, asResponse } from '../../shell/signed_in_user'
import { askBargains, askOrder, askVoucher } from './api'
import { type LoadedOrder, useOrderLines } from './order_lines'
import { useOtherSide } from './other_side'
import type { Order } from './record'
import { checkState, defaultReminder, orderScreen, showsVoucher, type Side } from './state'

interface Options {
  /** Runs each time the order has been loaded. */
  actionOrder?: (order: LoadedOrder) => unknown
  /**
   * Called if the order's state belongs to another screen. Returns whether this screen stays open all the same, or
   * undefined if that isn't known yet: then the order is loaded again. `goneOn`: the state has changed since the last
   * load, or the server refused the last step.
   */
  staysOpen?: (order: Order, goneOn: boolean) => boolean | undefined | Promise<boolean | undefined>
}

/**
 * Default for `staysOpen`: if a trade was closed early, the current screen stays open and shows the reason. But if the
 * order goes to arbitration while the screen is open, the arbitration screen replaces the current one.
 */
export const showsClosingReason = ({ state_order }: Order, goneOn: boolean): boolean =>
  goneOn ? !!defaultReminder(state_order) : !checkState(state_order)

/** Closes an open dialog about an order whose state has changed, and tells the user that his action wasn't sent. */
export function closeStaleDialog(screen: Screen): void {
  if (screen.state.shown && cancelDialogs()) screen.checkSuccess({ res: 'f', msg: '订单状态已改变，刚才的操作未提交' })
}

/**
 * Loads the order that a screen shows, by `id` in the screen's query, as the buyer or the seller sees it:
 * `const trade = useOrder(screen, 'buyer')`, then `<OrderPage :trade="trade">`.
 *
 * If the order's state belongs to another screen, that screen replaces this one, unless `staysOpen` prevents it. The other side
 * changes the order too, so it is reloaded whenever the screen comes back to the front or a push message arrives.
 */
export function useOrder(
  screen: Screen<{ id: string }>,
  side: Side,
  { actionOrder, staysOpen = showsClosingReason }: Options = {},
) {
  /** Empty for a new order until the server has created it. */
  const id_order = ref(screen.query.id)
  const withLines = useOrderLines(1_500)
  const loaded = useLoad(ask, { onLoaded: actionOrder })
  screen.on('news', loaded.load)
  const order = computed({
    get: () => loaded.data ?? undefined,
    set: (changed: LoadedOrder | undefined) => (loaded.data = changed),
  })
  const otherSide = useOtherSide(side, () => order.value?.[side === 'buyer' ? 'id_saler' : 'id_buyer'])
  const bargains = useLoad(() => askBargains(id_order.value), {
    dependsOn: () => order.value?.bargain && order.value,
    reportErrorTo: 'banner',
  })
  const viewer = useLoad(() => asResponse(askOwnCompany()), {
    dependsOn: () => side === 'buyer',
    reportErrorTo: 'nobody',
  })

  let [asked, newest] = [0, 0]
  /** Whether the server refused the last step, probably because the order is no longer in the state shown here. */
  let refused = false
  async function ask(): Promise<ApiResponse<LoadedOrder> | undefined> {
    const id = id_order.value
    if (!id) return order.value ? { res: 's' } : { res: 'f', msg: '订单不存在' }
    const turn = ++asked
    const response = await askOrder(side, id)
    if (!response?.data || response.res !== 's') return response && { res: 'f', msg: response.msg }
    if (turn < newest) return undefined // a newer response came first: this one is outdated
    newest = turn
    const { state_order } = response.data
    const goneOn = !!order.value && order.value.state_order !== state_order
    if (goneOn) closeStaleDialog(screen)
    const path = orderScreen(side, state_order)
    const remains = !path || path === screen.route.path || (await staysOpen(response.data, goneOn || refused))
    if (remains === undefined) return undefined
    if (!remains) {
      screen.replace(path, { id })
      return { res: 's' }
    }
    const [data] = await withLines([response.data])
    return { ...response, data }
  }

  /** Returns the order if its buyer paid by bank transfer and still sees the voucher, the picture that proves it. */
  const orderWithVoucher = () =>
    side === 'buyer' && order.value?.type_pay === 1 && showsVoucher(order.value) && order.value
  const voucher = useLoad(() => askVoucher(id_order.value, 1), { dependsOn: orderWithVoucher, reportErrorTo: 'nobody' })

  /**
   * Returns whether the server accepted a step of the trade. If not, reloads the order to show its true state: the other
   * side may have been quicker, or only the response was lost.
   */
  function checkSuccess(response: ApiResponse | undefined, options?: FailureOptions): boolean {
    const done = screen.checkSuccess(response, options)
    refused = response?.res === 'f'
    if (!done) void loaded.load()
    return done
  }

  return reactive({
    side,
    id_order,
    order,
    otherSide,
    /** The order's price negotiation, and the placeholder that is shown until it is loaded. */
    bargain: computed(() => bargains.data?.[0]),
    bargainPlaceholder: computed(() => bargains.placeholder),
    /** Address of the picture that proves a bank transfer: empty while it loads, undefined if there is none. */
    voucher: computed(
      () => voucher.data?.url_pic ?? (orderWithVoucher() && voucher.placeholder.state === 'loading' ? '' : undefined),
    ),
    /** Whether the buyer has no certified company. False until that is loaded. */
    uncertified: computed(() => viewer.data !== undefined && !viewer.data?.org_type),
    /** Whether the trade is still running or ended normally. False if it was closed early. */
    live: computed(() => !order.value || checkState(order.value.state_order)),
    /** Props for `placeholder.vue`, which the screen shows until the order is loaded. */
    placeholder: computed(() => loaded.placeholder),
    load: loaded.load,
    checkSuccess,
  })
}
export type LoadedTrade = ReturnType<typeof useOrder>
