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
  /** Runs after every load. */
  actionOrder?: (order: LoadedOrder) => unknown
  /**
   * Whether an order is shown here although its state has another screen; `goneOn` when it has come into that state since it
   * was last read. As long as nobody knows, its answer counts as lost.
   */
  staysOpen?: (order: Order, goneOn: boolean) => boolean | undefined | Promise<boolean | undefined>
}

/** A closed order says on any screen why it ended; one that has just gone to arbitration gets the screen that tells of it. */
export const showsClosingReason = ({ state_order }: Order, goneOn: boolean): boolean =>
  goneOn ? !!defaultReminder(state_order) : !checkState(state_order)

/** The order has gone on. Who is just being asked something about it would answer for a state that it is no longer in. */
export function closeStaleDialog(screen: Screen): void {
  if (screen.state.shown && cancelDialogs()) screen.checkSuccess({ res: 'f', msg: '订单状态已改变，刚才的操作未提交' })
}

/**
 * The order that a screen is about, from `id` in its query, for the side that the screen serves:
 * `const trade = useOrder(screen, 'buyer')`, then `<OrderPage :trade="trade">`.
 *
 * An order in a state of another screen gets that screen in this one's place, unless it `staysOpen` here. The other side moves it
 * too: it is read again whenever the screen comes back to the front, or a push message tells of something.
 */
export function useOrder(
  screen: Screen<{ id: string }>,
  side: Side,
  { actionOrder, staysOpen = showsClosingReason }: Options = {},
) {
  /** A new order has none until it has been made. */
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
  /** A step was refused: the order doesn't stand where this screen says. */
  let refused = false
  async function ask(): Promise<ApiResponse<LoadedOrder> | undefined> {
    const id = id_order.value
    if (!id) return order.value ? { res: 's' } : { res: 'f', msg: '订单不存在' }
    const turn = ++asked
    const response = await askOrder(side, id)
    if (!response?.data || response.res !== 's') return response && { res: 'f', msg: response.msg }
    if (turn < newest) return undefined // it has hung, and tells where the order stood before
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

  /** The picture that proves a transfer. */
  const transferred = () => side === 'buyer' && order.value?.type_pay === 1 && showsVoucher(order.value) && order.value
  const voucher = useLoad(() => askVoucher(id_order.value, 1), { dependsOn: transferred, reportErrorTo: 'nobody' })

  /**
   * Whether the server took a step of the trade. When it did not, the other side has perhaps been quicker, or an answer
   * got lost: the order is read again, and shows where it really stands.
   */
  function checkSuccess(response: ApiResponse | undefined, judging?: FailureOptions): boolean {
    const done = screen.checkSuccess(response, judging)
    refused = response?.res === 'f'
    if (!done) void loaded.load()
    return done
  }

  return reactive({
    side,
    id_order,
    order,
    otherSide,
    /** How its price was bargained, and what stands there until that is known. */
    bargain: computed(() => bargains.data?.[0]),
    bargainPlaceholder: computed(() => bargains.placeholder),
    /** Empty as long as it is on its way. */
    voucher: computed(
      () => voucher.data?.url_pic ?? (transferred() && voucher.placeholder.state === 'loading' ? '' : undefined),
    ),
    /** The buyer has no certified company; not true before that is known. */
    uncertified: computed(() => viewer.data !== undefined && !viewer.data?.org_type),
    /** The trade goes on, or has ended as it should. */
    live: computed(() => !order.value || checkState(order.value.state_order)),
    /** `placeholder.vue` with this stands in the place of the order. */
    placeholder: computed(() => loaded.placeholder),
    load: loaded.load,
    checkSuccess,
  })
}
export type LoadedTrade = ReturnType<typeof useOrder>
