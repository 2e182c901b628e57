import type { Path, Routes } from '../../shell/routes'

/** On which side of a trade somebody stands. */
export type Side = 'buyer' | 'seller'

const FOLDER = '/moduleIC/pages/goods/'
/** The screens there that show one order. */
type OrderPath = {
  [P in Path]: P extends `${typeof FOLDER}${string}` ? ({ id: string } extends Routes[P] ? P : never) : never
}[Path]
type Name<P> = P extends `${typeof FOLDER}${infer Rest}` ? Rest : never

interface Seen {
  /** What the order is called; none is the empty text. */
  name: string
  /** The screen that fits it; none where there is nothing to open. */
  screen?: OrderPath
}
interface State {
  /** The servers' number for it, `state_order`. */
  code: number
  buyer: Seen
  seller: Seen
  /** Who has to do something now. */
  turn?: Side
  /** The trade has come to an end before its time; the reason is told on both sides. */
  closed?: { reason: string }
  /** Who may delete the order from his list. */
  deletable?: Side[]
}

const seen = (name: string, screen?: Name<OrderPath>): Seen => ({ name, screen: screen && `${FOLDER}${screen}` })

const state = (
  code: number,
  buyer: Parameters<typeof seen>,
  seller: Parameters<typeof seen>,
  more: Pick<State, 'turn' | 'closed' | 'deletable'> = {},
): State => ({ code, buyer: seen(...buyer), seller: seen(...seller), ...more })

/** An order that has ended has the same screens whatever ended it. */
const ended = (code: number, buyer: string, seller: string, reason?: string, deletable?: Side[]): State =>
  state(code, [buyer, 'end_order_buyer'], [seller, 'end_order_seller'], {
    closed: reason === undefined ? undefined : { reason },
    deletable,
  })

/**
 * Every state that the servers set, in the order of a trade. No screen knows a code: it asks the functions below. A code
 * that isn't here has no name and no screen, and its order is live.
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
  /** Only to be deleted. */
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
const known = (code: number): State | undefined => BY_CODE.get(code)

/** What an order in this state is called on one side. */
export const orderState = (side: Side, code: number): string => known(code)?.[side].name ?? ''

/** The screen that fits the order now. It is opened with `id`, the order's `id_order`. */
export const orderScreen = (side: Side, code: number): OrderPath | undefined => known(code)?.[side].screen

/** Whether the trade goes on, or has ended as it should; a closed one has a reason. */
export const checkState = (code: number): boolean => !known(code)?.closed

/** Why a closed order came to its end. */
export const defaultReminder = (code: number): string => known(code)?.closed?.reason ?? ''

export const mayDelete = (side: Side, code: number): boolean => !!known(code)?.deletable?.includes(side)

/** Whether this side has to do something now. */
export const mustAct = (side: Side, code: number): boolean => known(code)?.turn === side

/** For requests that name a state. */
export const stateCode = (name: StateName): number => STATES[name].code

/** None, where the servers name one that isn't here. */
export const stateNameOf = (order: Stands | undefined): StateName | undefined =>
  (Object.keys(STATES) as StateName[]).find((name) => stateCode(name) === order?.state_order)

// ---- In which state an order is; as long as there is none, in none ----

type Stands = { state_order: number }
/** Whether it is in one of these: `isInState('paid', 'shipped')(order)`. */
export const isInState = (...names: StateName[]) => {
  const codes = names.map(stateCode)
  return (order: Stands | undefined): boolean => !!order && codes.includes(order.state_order)
}
/**
 * Whether it is in this state, or has gone on from there: the other side may have acted before anybody looks for a lost
 * answer. What was closed before its time never says so.
 */
export const hasReached = (name: StateName) => {
  const names = Object.keys(STATES) as StateName[]
  return isInState(...names.slice(names.indexOf(name)).filter((one) => !defaultReminder(stateCode(one))))
}
export const isUnpaid = isInState('unpaid')
/** A price that the buyer has proposed waits for the seller's answer; he has agreed, and the buyer can pay. */
export const isPriceProposed = isInState('proposed')
export const isPriceAgreed = isInState('agreed')
export const mayPay = isInState('unpaid', 'agreed')
/** The buyer has transferred the money, and the platform looks for it. */
export const isTransferPending = isInState('matching')
export const mayShip = isInState('paid')
/** The buyer wants to cancel what he has paid. */
export const isCancelling = isInState('cancelling')
/** Nobody paid in time: as the seller's news count it, and as the buyer can delete it. */
export const isExpired = isInState('expired')
export const isExpiredAndDeletable = isInState('lapsed')
export const isCancelledByBuyer = isInState('cancelledByBuyer')
export const isCancelledBySeller = isInState('cancelledBySeller')
export const isTerminated = isInState('terminated')
export const isShipped = isInState('shipped')
/** The buyer has his goods; the seller's money may still be on its way. */
export const isReceived = isInState('received', 'finished')
export const isReturnAsked = isInState('returnAsked')
export const isReturnAgreed = isInState('returnAgreed')
export const isReturnSent = isInState('returnSent')
/** The goods are back, and so is the money. */
export const isReturned = isInState('returned')
export const isDisputed = isInState('disputedByBuyer', 'disputedBySeller')
/** The platform has ruled on a dispute. */
export const isRuled = isInState('arbitrated')
/** The picture that proves a transfer is shown until the goods go out, and where the trade was closed. */
export const showsVoucher = ({ state_order }: Stands): boolean => state_order <= stateCode('paid')

/**
 * An earlier numbering, which the servers still use for some orders: those that are paid by transfer or disputed on their
 * way (`order/receive_payment_seller.vue`, `order/wait_receipt_*.vue`), and those that cost a store its deposit
 * (`shop/deposit/`). Some of its numbers mean another state above, so one is never turned into the other: whoever gets
 * such an order asks for both.
 */
const EARLIER = {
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
  /** The buyer complains before he has the goods; the platform hears both, and has decided. */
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
export type LegacyState = keyof typeof EARLIER

export const legacyState = (order: Stands | undefined): LegacyState | undefined =>
  (Object.keys(EARLIER) as LegacyState[]).find((name) => EARLIER[name] === order?.state_order)

/** For the log of an order's states, which is asked for by their earlier numbers too. */
export const legacyStateCode = (name: LegacyState): number => EARLIER[name]
