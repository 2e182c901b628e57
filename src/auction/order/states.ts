import { idText } from '../../shell/signed_in_user'
import type { AuctionOrder } from './record'

export type Side = 'buyer' | 'seller'

interface State {
  /** Name of the state on the order's own screen. */
  text?: string
  /** Name of the state in the order lists. */
  listed: string
  /** How many of the order's three steps are finished. */
  done?: number
  /** True if the progress bar highlights no step as the current one. */
  rests?: true
  /** The side that has to take the next step before the deadline. */
  turn?: Side
  /**
   * Labels of the buttons that the buyer sees. `seller`: the seller's buttons. The last button of the side that has to
   * act (`turn`) takes the next step.
   */
  buyer?: OrderAction[]
  seller?: OrderAction[]
  /** Index of the tab that shows the order, in the buyer's list and in the seller's list. */
  tabs: Record<Side, number>
  /** True if the buyer loses his deposit. */
  forfeited?: true
}

export type OrderAction = '确认竞买商品' | '已支付并收货' | '取消订单' | '有争议' | '撤销争议' | '确认收款'

const GIVEN_UP = { listed: '放弃竞买', tabs: { buyer: 6, seller: 4 } }

/** All known states of an auction order, by state code. For other codes, the screens show no state. */
export const STATES: Record<number, State | undefined> = {
  1: {
    text: '待买家确认竞品',
    listed: '待买家确认竞买',
    done: 0,
    turn: 'buyer',
    buyer: ['取消订单', '确认竞买商品'],
    tabs: { buyer: 1, seller: 1 },
  },
  2: {
    text: '待付款/收货',
    listed: '待买家确认支付并收货',
    done: 1,
    turn: 'buyer',
    buyer: ['有争议', '取消订单', '已支付并收货'],
    tabs: { buyer: 2, seller: 1 },
  },
  3: {
    text: '待卖家确认收款',
    listed: '待卖家收款',
    done: 2,
    turn: 'seller',
    seller: ['有争议', '确认收款'],
    tabs: { buyer: 3, seller: 2 },
  },
  4: { text: '交易完成', listed: '交易完成', done: 3, tabs: { buyer: 4, seller: 3 } },
  5: { text: '有争议', listed: '买家有争议', done: 1, buyer: ['撤销争议'], tabs: { buyer: 5, seller: 5 } },
  6: { text: '有争议', listed: '卖家有争议', done: 1, seller: ['撤销争议'], tabs: { buyer: 5, seller: 5 } },
  7: {
    text: '争议处理完成：买家责任，将扣除买家保证金',
    listed: '争议判定买家责任，交易终止',
    done: 1,
    tabs: { buyer: 5, seller: 3 },
    forfeited: true,
  },
  8: {
    text: '争议处理完成：卖家责任，保证金将被退还',
    listed: '争议判定卖家责任，交易终止',
    done: 1,
    tabs: { buyer: 5, seller: 3 },
  },
  10: { text: '买家取消订单', done: 1, forfeited: true, ...GIVEN_UP },
  11: GIVEN_UP,
  12: {
    text: '协商一致，取消竞买',
    listed: '和平解决，取消竞买',
    done: 1,
    tabs: { buyer: 5, seller: 3 },
  },
  13: { text: '买家超时未确认竞买商品', done: 0, forfeited: true, ...GIVEN_UP },
  14: { text: '买家超时未确认收货', done: 1, rests: true, forfeited: true, ...GIVEN_UP },
}

// Each of these functions checks whether an order's state code is a certain one. The code is in `state_flow` in the
// order itself, and in `state_order` in lists.
const is =
  (...codes: number[]) =>
  (code: number | undefined): boolean =>
    code !== undefined && codes.includes(code)
/** The buyer hasn't confirmed the order yet. */
export const isUnconfirmed = is(1)
/** The buyer has confirmed the order, and still has to pay for the goods and collect them. */
export const isConfirmed = is(2)
export const isDone = is(4)
/** `isDisputedBy.buyer(state)` returns whether the buyer has opened a dispute. */
export const isDisputedBy = { buyer: is(5), seller: is(6) }
export const isGivenUp = is(10, 11, 13, 14)

/** Returns whether a company is the buyer or the seller in an order. If it is both, returns 'seller'. */
export function sideOf(
  { id_company_sales, id_company_buyer }: Pick<AuctionOrder, 'id_company_sales' | 'id_company_buyer'>,
  id_company: string,
): Side | undefined {
  if (!id_company) return undefined
  if (idText(id_company_sales) === id_company) return 'seller'
  return idText(id_company_buyer) === id_company ? 'buyer' : undefined
}
