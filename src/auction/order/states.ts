import { idText } from '../../shell/signed_in_user'
import type { AuctionOrder } from './record'

export type Side = 'buyer' | 'seller'

interface State {
  /** On the order's own screen, for both sides; and in lists. */
  text?: string
  listed: string
  /** How many of the three steps are done. The next one is under way, unless it `rests`. */
  done?: number
  rests?: true
  /** Who has to take the present step until its deadline, and what it is called on his list. */
  turn?: Side
  next?: string
  /** What a side can do, the next step last. */
  buyer?: OrderAction[]
  seller?: OrderAction[]
  /** Under which tab the order stands in the list of each side. */
  tabs: Record<Side, number>
  /** The buyer has lost his deposit. */
  forfeited?: true
}

export type OrderAction = '确认竞买商品' | '已支付并收货' | '取消订单' | '有争议' | '撤销争议' | '确认收款'

const GIVEN_UP = { listed: '放弃竞买', tabs: { buyer: 6, seller: 4 } }

/** Every state of an auction's order. The screens show nothing of those that are missing here. */
export const STATES: Record<number, State | undefined> = {
  1: {
    text: '待买家确认竞品',
    listed: '待买家确认竞买',
    done: 0,
    turn: 'buyer',
    next: '确认竞买',
    buyer: ['取消订单', '确认竞买商品'],
    tabs: { buyer: 1, seller: 1 },
  },
  2: {
    text: '待付款/收货',
    listed: '待买家确认支付并收货',
    done: 1,
    turn: 'buyer',
    next: '已支付并收货',
    buyer: ['有争议', '取消订单', '已支付并收货'],
    tabs: { buyer: 2, seller: 1 },
  },
  3: {
    text: '待卖家确认收款',
    listed: '待卖家收款',
    done: 2,
    turn: 'seller',
    next: '确认收款',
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

// Where an order stands, by name. Its number is `state_flow` in the order itself, `state_order` in lists.
const is =
  (...codes: number[]) =>
  (code: number | undefined): boolean =>
    code !== undefined && codes.includes(code)
/** The buyer has still to confirm what he has won. */
export const isUnconfirmed = is(1)
/** He has, and goes to pay and to fetch it. */
export const isConfirmed = is(2)
export const isDone = is(4)
/** Who has something against it. */
export const isDisputedBy = { buyer: is(5), seller: is(6) }
export const isGivenUp = is(10, 11, 13, 14)

/** On which side of an order a company stands: as seller, if on both. */
export function sideOf(
  { id_company_sales, id_company_buyer }: Pick<AuctionOrder, 'id_company_sales' | 'id_company_buyer'>,
  id_company: string,
): Side | undefined {
  if (!id_company) return undefined
  if (idText(id_company_sales) === id_company) return 'seller'
  return idText(id_company_buyer) === id_company ? 'buyer' : undefined
}
