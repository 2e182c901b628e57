import {
  ClipboardList,
  FileText,
  Inbox,
  type LucideIcon,
  MessageSquareQuote,
  ShoppingBag,
  Sparkles,
  Zap,
} from '@lucide/vue'
import type { PathWithoutQuery } from '../../shell/routes'
import type { ApiResponse } from '../../shell/server'
import type { Role } from '../../shell/signed_in_user'
import {
  askBoughtLotCount,
  askDraftLotCount,
  askLotsOnSaleCount,
  askMatchedOrderCount,
  askNewEnquiryCount,
  askNewQuotationCount,
  askUnpaidServiceCount,
  type GuardedList,
} from '../api'

/** A kind of to-do whose number the server counts, such as orders to check. */
export interface TodoCounter {
  title: string
  icon: LucideIcon
  /** The two parts of the to-do's text: before and after the number. */
  words: [before: string, after: string]
  link: string
  count: () => Promise<ApiResponse<number> | undefined>
  /** Before the app opens the screen `way`, it checks whether the server lets the user load this list. */
  guardedList: GuardedList
  way: PathWithoutQuery
  /** True: the to-do is shown only to members of certified companies. */
  certified?: true
  /** If set, the to-do is shown only to users with one of these roles. */
  roles?: Role[]
}

/** All kinds of to-dos, in the order on screen. */
export const TODO_COUNTERS: TodoCounter[] = [
  {
    title: '发布竞品',
    icon: FileText,
    words: ['您有', '条商品尚未完成上架，'],
    link: '去看看',
    count: askDraftLotCount,
    guardedList: 'lots',
    way: '/moduleAuction/pages/list/publish',
    certified: true,
    roles: ['administrator', 'auctionSeller'],
  },
  {
    title: '卖出竞品',
    icon: Zap,
    words: ['您有', '条竞品正在竞买，'],
    link: '查看详情',
    count: askLotsOnSaleCount,
    guardedList: 'soldLots',
    way: '/moduleAuction/pages/list/sold_manage',
    certified: true,
    roles: ['administrator', 'auctionSeller'],
  },
  {
    title: '买入竞品',
    icon: ShoppingBag,
    words: ['您买入的竞品，有', '条尚未完成交易，'],
    link: '去看看',
    count: askBoughtLotCount,
    guardedList: 'boughtLots',
    way: '/moduleAuction/pages/list/my_auction',
    certified: true,
    roles: ['administrator', 'auctionBuyer'],
  },
  {
    title: '平台服务',
    icon: Sparkles,
    words: ['您有', '条平台服务未完成，'],
    link: '去看看',
    count: askUnpaidServiceCount,
    guardedList: 'services',
    way: '/moduleAuction/pages/list/my_service',
    certified: true,
  },
  {
    title: '收到询价',
    icon: Inbox,
    words: ['您收到', '条询价信息，'],
    link: '去看看',
    count: askNewEnquiryCount,
    guardedList: 'listings',
    way: '/moduleIC/pages/list/offer_list',
  },
  {
    title: '收到报价',
    icon: MessageSquareQuote,
    words: ['您收到', '条报价信息，'],
    link: '去看看',
    count: askNewQuotationCount,
    guardedList: 'orders',
    way: '/moduleIC/pages/list/enquiry_list',
  },
  {
    title: '待核对订单',
    icon: ClipboardList,
    words: ['您有', '个订单等待核对，'],
    link: '去看看',
    count: askMatchedOrderCount,
    guardedList: 'listings',
    way: '/moduleIC/pages/list/seller_order_list',
  },
]
