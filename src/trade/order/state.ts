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
  buyer: Seen
  seller: Seen
  /** The trade has come to an end before its time; the reason is told on both sides. */
  closed?: { reason: string }
  /** Who may delete the order from his list. */
  deletable?: Side[]
}

const seen = (name: string, screen?: Name<OrderPath>): Seen => ({ name, screen: screen && `${FOLDER}${screen}` })

const state = (
  buyer: Parameters<typeof seen>,
  seller: Parameters<typeof seen>,
  more: Pick<State, 'closed' | 'deletable'> = {},
): State => ({ buyer: seen(...buyer), seller: seen(...seller), ...more })

/** An order that has ended has the same screens whatever ended it. */
const ended = (buyer: string, seller: string, reason?: string, deletable?: Side[]): State =>
  state([buyer, 'end_order_buyer'], [seller, 'end_order_seller'], {
    closed: reason === undefined ? undefined : { reason },
    deletable,
  })

/**
 * Every `state_order` that the servers set, in the order of a trade. No screen knows a state by itself: it asks the
 * functions below. A code that isn't here has no name and no screen, and its order is live.
 */
const STATES: Record<number, State> = {
  1: state(['待付款', 'confirm_order_buyer'], [''], { deletable: ['buyer'] }),
  21: state(['等待卖家确认议价单', 'bargainingPage'], ['等待卖家确认议价单', 'seller_bargaining']),
  22: state(['待付款', 'confirm_order_buyer'], ['卖家已确认议价单', 'seller_bargaining']),
  2: state(['待发货', 'wait_ship_buyer'], ['货款匹配中', 'ship_seller']),
  3: state(['待发货', 'wait_ship_buyer'], ['待发货', 'ship_seller']),
  11: state(['申请取消订单', 'wait_ship_buyer'], ['买家申请取消订单', 'ship_seller']),
  4: state(['待收货', 'wait_receipt_buyer'], ['已发货', 'wait_receipt_seller']),
  5: ended('交易结束', '银行正在处理货款'),
  6: ended('交易结束', '交易结束'),
  7: state([''], [''], { deletable: ['buyer', 'seller'] }),

  8: ended('订单过期', '订单过期', '逾期未支付，订单自动取消'),
  [-8]: ended('订单过期', '订单过期', '逾期未支付，订单自动取消', ['buyer']),
  9: ended('卖家违约', '发货超时', '卖家逾期未发货'),
  [-1]: ended('取消订单', '取消订单', '买家取消订单'),
  [-2]: ended('取消订单', '取消订单', '卖家取消订单，交易已关闭'),
  [-3]: ended('平台处理取消订单', '平台处理取消订单', '平台处理，订单已取消'),
  [-4]: ended('交易终止', '交易终止', '订单已终止'),
  [-6]: ended('', '', '支付失败'),

  32: state(['申请退货', 'wait_agree_buyer'], ['买家申请退货', 'wait_agree_seller']),
  33: state(['卖家同意退货', 'wait_goods_buyer'], ['同意退货', 'wait_goods_seller']),
  34: state(['退货中', 'wait_return_receipt_buyer'], ['退货中', 'wait_return_receipt_seller']),
  35: state(['退货结束', 'return_end_buyer'], ['退货结束', 'return_end_seller']),
  31: state(['有争议', 'dispute_result_buyer'], ['买家有争议', 'dispute_result_seller']),
  36: state(['卖家有争议', 'dispute_result_buyer'], ['有争议', 'dispute_result_seller']),
  [-5]: state(['等待仲裁', 'arbitrate_result_buyer'], ['等待仲裁', 'arbitrate_result_seller'], {
    closed: { reason: '' },
  }),
  [-51]: state(['仲裁结束', 'arbitrate_result_buyer'], ['仲裁结束', 'arbitrate_result_seller'], {
    closed: { reason: '' },
  }),
}

/** What an order in this state is called on one side. */
export const orderState = (side: Side, code: number): string => STATES[code]?.[side].name ?? ''

/** The screen that fits the order now. It is opened with `id`, the order's `id_order`. */
export const orderScreen = (side: Side, code: number): OrderPath | undefined => STATES[code]?.[side].screen

/** Whether the trade goes on, or has ended as it should; a closed one has a reason. */
export const checkState = (code: number): boolean => !STATES[code]?.closed

/** Why a closed order came to its end. */
export const defaultReminder = (code: number): string => STATES[code]?.closed?.reason ?? ''

export const mayDelete = (side: Side, code: number): boolean => !!STATES[code]?.deletable?.includes(side)

type Stands = { state_order: number }
const stands =
  (...codes: number[]) =>
  ({ state_order }: Stands): boolean =>
    codes.includes(Number(state_order))

/** The buyer has his goods; the seller's money may still be on its way. */
export const isReceived = stands(5, 6)
export const isReturnAgreed = stands(33)
export const isReturnSent = stands(34)
/** Goods and money are back where they came from. */
export const isReturned = stands(35)
export const isDisputed = stands(31, 36)
/** The platform has ruled on a dispute. */
export const isRuled = stands(-51)
