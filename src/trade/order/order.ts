import { computed, reactive, ref } from 'vue'
import { cancelDialogs } from '../../shell/dialogs'
import { useLoad } from '../../shell/load'
import type { Screen } from '../../shell/navigation'
import type { FailureOptions } from '../../shell/screen_messages'
import type { ApiResponse } from '../../shell/server'
import { askOwnCompany, asResponse } from '../../shell/signed_in_user'
import { askBargains, askOrder, askVoucher } from './api'
import { type LoadedOrder, useLineQuotations } from './order_lines'
import { useOtherSide } from './other_side'
import type { Order } from './record'
import { checkState, defaultReminder, orderScreen, showsVoucher, type Side } from './state'

interface Options {
  /** Runs each time the order has been loaded. */
  actionOrder?: (order: LoadedOrder) => unknown
  /**
   * Called if the loaded order's state belongs to another screen. Returns true to keep this screen, false to open the
   * other one, undefined to load the order again because the decision isn't possible yet. `goneOn`: the order's state
   * has changed since the last load, or the server refused the user's last action.
   */
  staysOpen?: (order: Order, goneOn: boolean) => boolean | undefined | Promise<boolean | undefined>
}

/**
 * Default for `staysOpen`: keeps the current screen for orders that were closed early, because it shows the reason. If the
 * order was closed while the screen was open (`goneOn`), it must have such a reason. Arbitration has none, so the
 * arbitration screen opens.
 */
export const staysIfClosedEarly = ({ state_order }: Order, goneOn: boolean): boolean =>
  goneOn ? !!defaultReminder(state_order) : !checkState(state_order)

/** Closes an open dialog about an order whose state has changed, and tells the user that his action wasn't sent. */
export function closeStaleDialog(screen: Screen): void {
  if (screen.state.shown && cancelDialogs()) screen.checkSuccess({ res: 'f', msg: '订单状态已改变，刚才的操作未提交' })
}

/**
 * Loads the order whose `id` is in the screen's query, as the buyer or the seller sees it:
 *
 *     const trade = useOrder(screen, 'buyer') // and in the template: <OrderPage :trade="trade">
 *
 * If the order's state belongs to another screen, that screen replaces this one, unless `staysOpen` prevents it. The
 * order is reloaded whenever the screen comes back to the front or a push message arrives, because the other side
 * changes it too.
 */
export function useOrder(
  screen: Screen<{ id: string }>,
  side: Side,
  { actionOrder, staysOpen = staysIfClosedEarly }: Options = {},
) {
  /** The order's id. Empty for a new order until the server has created the order. */
  const id_order = ref(screen.query.id)
  const withLines = useLineQuotations(1_500)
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
  /** Whether the server refused the user's last action, probably because the order's state has changed meanwhile. */
  let refused = false
  async function ask(): Promise<ApiResponse<LoadedOrder> | undefined> {
    const id = id_order.value
    if (!id) return order.value ? { res: 's' } : { res: 'f', msg: '订单不存在' }
    const turn = ++asked
    const response = await askOrder(side, id)
    if (!response?.data || response.res !== 's') return response && { res: 'f', msg: response.msg }
    if (turn < newest) return undefined // the response to a later request came first, so this one is outdated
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

  /** Returns the order if the screen shows its voucher: the picture with which the buyer proved his bank transfer. */
  const orderWithVoucher = () =>
    side === 'buyer' && order.value?.type_pay === 1 && showsVoucher(order.value) && order.value
  const voucher = useLoad(() => askVoucher(id_order.value, 1), { dependsOn: orderWithVoucher, reportErrorTo: 'nobody' })

  /**
   * Returns whether the server accepted a change of the order. If not, reloads the order to show its true state: the
   * other side may have changed it first, or only the response was lost.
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
    /** True if the user is the buyer and has no certified company. False while his company is loading. */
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
