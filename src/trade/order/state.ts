import type { Path, Routes } from '../../shell/routes'

export type Side = 'buyer' | 'seller'

const FOLDER = '/moduleIC/pages/goods/'
/** Routes of the screens in `FOLDER` that show one order and need nothing but its `id` in the query. */
type OrderPath = {
  [P in Path]: P extends `${typeof FOLDER}${string}` ? ({ id: string } extends Routes[P] ? P : never) : never
}[Path]
type Name<P> = P extends `${typeof FOLDER}${infer Rest}` ? Rest : never

/** How one side of a trade (buyer or seller) sees an order in a certain state. */
interface StateView {
  /** Name of the state on the screens; empty if it has none. */
  name: string
  /** Screen that shows an order in this state; undefined if there is nothing to open. */
  screen?: OrderPath
}
interface State {
  /** The servers' number of the state (`state_order`). */
  code: number
  buyer: StateView
  seller: StateView
  /** The side that has to act now. */
  turn?: Side
  /** Set if the trade was closed early; both sides see the reason. */
  closed?: { reason: string }
  /** Sides that may delete the order from their list. */
  deletable?: Side[]
}

const viewOf = (name: string, screen?: Name<OrderPath>): StateView => ({ name, screen: screen && `${FOLDER}${screen}` })

const state = (
  code: number,
  buyer: Parameters<typeof viewOf>,
  seller: Parameters<typeof viewOf>,
  more: Pick<State, 'turn' | 'closed' | 'deletable'> = {},
): State => ({ code, buyer: viewOf(...buyer), seller: viewOf(...seller), ...more })

/** Defines a state in which the trade is over. In all these states, each side sees the same screen: `end_order_…`. */
const ended = (code: number, buyer: string, seller: string, reason?: string, deletable?: Side[]): State =>
  state(code, [buyer, 'end_order_buyer'], [seller, 'end_order_seller'], {
    closed: reason === undefined ? undefined : { reason },
    deletable,
  })

/**
 * All order states of the servers, in the sequence of a trade; `makeReachedCheck` depends on this sequence. Screens don't
 * compare state numbers, but call the functions below. An order whose state number isn't listed here has no state name
 * and no screen, and counts as a running trade.
 */
const STATES = {
  unpaid: state(1, ['待付款', 'confirm_order_buyer'], [''], { turn: 'buyer', deletable: ['buyer'] }),
  proposed: state(21, ['等待卖家确认议价单', 'bargainingPage'], ['等待卖家确认议价单', 'seller_bargaining']),
  agreed: state(22, ['待付款', 'confirm_order_buyer'], ['卖家已确认议价单', 'seller_bargaining'], { turn: 'buyer' }),
  matching: state(2, ['待发货', 'wait_ship_buyer'], ['货款匹配中', 'ship_seller']),
  paid: state(3, ['待发货', 'wait_ship_buyer'], ['待发货', 'ship_seller'], { turn: 'seller' }),
  cancelling: state(11, ['申请取消订单', 'wait_ship_buyer'], ['买家申请取消订单', 'ship_seller']),
  shipped: state(4, ['待收货', 'wait_receipt_buyer'], ['已发货', 'wait_receipt_seller'], { turn: 'buyer' }),
  received: ended(5, '交易结束', '银行正在处理货款'),
  finished: ended(6, '交易结束', '交易结束'),
  /** The trade is over, and no screen shows the order any more. Both sides can only delete the order. */
  done: state(7, [''], [''], { deletable: ['buyer', 'seller'] }),

  expired: ended(8, '订单过期', '订单过期', '逾期未支付，订单自动取消'),
  lapsed: ended(-8, '订单过期', '订单过期', '逾期未支付，订单自动取消', ['buyer']),
  late: ended(9, '卖家违约', '发货超时', '卖家逾期未发货'),
  cancelledByBuyer: ended(-1, '取消订单', '取消订单', '买家取消订单'),
  cancelledBySeller: ended(-2, '取消订单', '取消订单', '卖家取消订单，交易已关闭'),
  cancelledByPlatform: ended(-3, '平台处理取消订单', '平台处理取消订单', '平台处理，订单已取消'),
  terminated: ended(-4, '交易终止', '交易终止', '订单已终止'),
  unpayable: ended(-6, '', '', '支付失败'),

  returnAsked: state(32, ['申请退货', 'wait_agree_buyer'], ['买家申请退货', 'wait_agree_seller']),
  returnAgreed: state(33, ['卖家同意退货', 'wait_goods_buyer'], ['同意退货', 'wait_goods_seller']),
  returnSent: state(34, ['退货中', 'wait_return_receipt_buyer'], ['退货中', 'wait_return_receipt_seller']),
  returned: state(35, ['退货结束', 'return_end_buyer'], ['退货结束', 'return_end_seller']),
  disputedByBuyer: state(31, ['有争议', 'dispute_result_buyer'], ['买家有争议', 'dispute_result_seller']),
  disputedBySeller: state(36, ['卖家有争议', 'dispute_result_buyer'], ['有争议', 'dispute_result_seller']),
  arbitrating: state(-5, ['等待仲裁', 'arbitrate_result_buyer'], ['等待仲裁', 'arbitrate_result_seller'], {
    closed: { reason: '' },
  }),
  arbitrated: state(-51, ['仲裁结束', 'arbitrate_result_buyer'], ['仲裁结束', 'arbitrate_result_seller'], {
    closed: { reason: '' },
  }),
} satisfies Record<string, State>
export type StateName = keyof typeof STATES

const BY_CODE = new Map(Object.values(STATES).map((one: State) => [one.code, one]))
const stateOf = (code: number): State | undefined => BY_CODE.get(code)

/** Returns the name of a state as one side sees it, or an empty text. */
export const orderState = (side: Side, code: number): string => stateOf(code)?.[side].name ?? ''

/** Returns the screen for an order in this state. Open it with the order's `id_order` as `id`. */
export const orderScreen = (side: Side, code: number): OrderPath | undefined => stateOf(code)?.[side].screen

/** Returns true if the trade is still running or ended normally, false if it was closed early. */
export const checkState = (code: number): boolean => !stateOf(code)?.closed

/** Returns the reason why an order was closed early, or an empty text. */
export const defaultReminder = (code: number): string => stateOf(code)?.closed?.reason ?? ''

export const mayDelete = (side: Side, code: number): boolean => !!stateOf(code)?.deletable?.includes(side)

export const mustAct = (side: Side, code: number): boolean => stateOf(code)?.turn === side

/** Returns the servers' number of a state, for requests. */
export const stateCode = (name: StateName): number => STATES[name].code

/** Returns the name of an order's state; undefined if the servers' number isn't listed in `STATES`. */
export const stateNameOf = (order: WithState | undefined): StateName | undefined =>
  (Object.keys(STATES) as StateName[]).find((name) => stateCode(name) === order?.state_order)

// ---- Checks of an order's state: all false while the order is undefined ----

type WithState = { state_order: number }
/** Returns a function that checks whether an order is in one of these states: `makeStateCheck('paid', 'shipped')(order)`. */
export const makeStateCheck = (...names: StateName[]) => {
  const codes = names.map(stateCode)
  return (order: WithState | undefined): boolean => !!order && codes.includes(order.state_order)
}
/**
 * Returns a function that checks whether an order has reached this state or a later one. Use it after a lost response:
 * it finds out whether a change was made, even if the other side has changed the order since. Returns false for orders
 * that were closed with a reason, such as a cancellation.
 */
export const makeReachedCheck = (name: StateName) => {
  const names = Object.keys(STATES) as StateName[]
  return makeStateCheck(...names.slice(names.indexOf(name)).filter((one) => !defaultReminder(stateCode(one))))
}
export const isUnpaid = makeStateCheck('unpaid')
/** The buyer has made a counter-offer, and the seller hasn't answered yet. */
export const isPriceProposed = makeStateCheck('proposed')
/** The seller has accepted the buyer's counter-offer, perhaps with changes. The buyer must pay now. */
export const isPriceAgreed = makeStateCheck('agreed')
export const mayPay = makeStateCheck('unpaid', 'agreed')
/** The buyer has paid, and the platform is still matching the money to the order. */
export const isPaymentMatching = makeStateCheck('matching')
export const mayShip = makeStateCheck('paid')
/** The buyer has asked to cancel a paid order; the seller hasn't agreed yet. */
export const isCancelling = makeStateCheck('cancelling')
/** The buyer didn't pay in time. The servers have two states for this; only in the second can he delete the order. */
export const isExpiredNotDeletable = makeStateCheck('expired')
export const isExpiredAndDeletable = makeStateCheck('lapsed')
export const isCancelledByBuyer = makeStateCheck('cancelledByBuyer')
export const isCancelledBySeller = makeStateCheck('cancelledBySeller')
export const isTerminated = makeStateCheck('terminated')
export const isShipped = makeStateCheck('shipped')
/** The buyer has received the goods. The seller may still be waiting for his money. */
export const isReceived = makeStateCheck('received', 'finished')
export const isReturnAsked = makeStateCheck('returnAsked')
export const isReturnAgreed = makeStateCheck('returnAgreed')
export const isReturnSent = makeStateCheck('returnSent')
/** The seller has his goods back, and the buyer his money. */
export const isReturned = makeStateCheck('returned')
export const isDisputed = makeStateCheck('disputedByBuyer', 'disputedBySeller')
/** The platform has decided the arbitration. */
export const isRuled = makeStateCheck('arbitrated')
/**
 * Returns whether to show the picture that proves a bank transfer: until shipment, and if the trade was cancelled,
 * terminated or taken to arbitration (these states have negative numbers).
 */
export const showsVoucher = ({ state_order }: WithState): boolean => state_order <= stateCode('paid')

/**
 * Older numbers of order states. The servers still use them for orders that were paid by bank transfer or disputed
 * before receipt (`order/receive_payment_seller.vue`, `order/wait_receipt_*.vue`), and for orders that cost a store
 * part of its deposit (`shop/deposit/`). Never convert these numbers to `STATES`, where some of them mean something
 * else: the screens for such orders check both lists.
 */
const LEGACY_STATES = {
  paid: 3,
  shipped: 4,
  received: 5,
  claimed: 6,
  finished: 7,
  late: 9,
  notShipped: -19,
  cancelledBySeller: -2,
  refusedBySeller: -11,
  terminated: -4,
  /** The buyer opened a dispute before receipt. The platform hears both sides (`heard`), then decides (`handled`). */
  disputed: 41,
  heard: 12,
  handled: 13,
  returnAsked: 42,
  returnAgreed: 43,
  returnSent: 44,
  returned: 45,
  disputedBySeller: 46,
  arbitrating: -5,
  arbitrated: -51,
} as const
export type LegacyState = keyof typeof LEGACY_STATES

export const legacyState = (order: WithState | undefined): LegacyState | undefined =>
  (Object.keys(LEGACY_STATES) as LegacyState[]).find((name) => LEGACY_STATES[name] === order?.state_order)

/** Returns the number of a state in `LEGACY_STATES`, for `askStateTime`, which accepts these older numbers too. */
export const legacyStateCode = (name: LegacyState): number => LEGACY_STATES[name]
