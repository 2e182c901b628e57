/*
 * Maps the path of each auction screen to its title and to a function that imports its component.
 * Other code navigates by these keys: `openService` opens
 * `/moduleAuction/pages/order/service_buy`, and `useService` names the same path to read `serv_id`
 * from the query. Renaming a key therefore means changing such callers too. The folders within a
 * path, such as `list` or `order`, don't tell where a component lies, since all imports point to
 * this folder.
 */
import type { ScreenDefinitions } from '../shell/route_registry'

/**
 * `satisfies` checks the entries against `ScreenDefinitions` but keeps the exact paths as keys in
 * the type of `screens`, which a type annotation would replace with the general type.
 */
export const screens = {
  '/moduleAuction/pages/ceshi/a': { title: '', view: () => import('./a.vue') },
  '/moduleAuction/pages/ceshi/b': { title: '', view: () => import('./b.vue') },
  '/moduleAuction/pages/list/paylist': { title: '呆料竞买交易流水', view: () => import('./paylist.vue') },
  '/moduleAuction/pages/list/pay_search': { title: '搜索账单', view: () => import('./pay_search.vue') },
  '/moduleAuction/pages/list/orderdetail': {
    title: '资金流水详情',
    refresh: true,
    // `import()` runs only when `view` is called, so building this table loads no component. A
    // static import would load the component together with the table.
    view: () => import('./orderdetail.vue'),
  },
  '/moduleAuction/pages/list/search': { title: '搜索商品', view: () => import('./search.vue') },
  '/moduleAuction/pages/list/my_auction': { title: '我的竞买', view: () => import('./my_auction.vue') },
  '/moduleAuction/pages/list/margin': { title: '已缴保证金', view: () => import('./margin.vue') },
  '/moduleAuction/pages/list/my_service': { title: '平台服务', refresh: true, view: () => import('./my_service.vue') },
  '/moduleAuction/pages/list/service_generation_details': {
    title: '代看货详情',
    view: () => import('./service_generation_details.vue'),
  },
  '/moduleAuction/pages/list/service_accompany_details': {
    title: '陪看货详情',
    view: () => import('./service_accompany_details.vue'),
  },
  '/moduleAuction/pages/list/service_mention_details': {
    title: '陪提货详情',
    view: () => import('./service_mention_details.vue'),
  },
  '/moduleAuction/pages/list/publish': { title: '我的发布', view: () => import('./publish.vue') },
  '/moduleAuction/pages/list/sold_manage': { title: '已售竞品', view: () => import('./sold_manage.vue') },
  '/moduleAuction/pages/list/attention_goods': { title: '关注竞品', view: () => import('./attention_goods.vue') },
  '/moduleAuction/pages/goods/goods': { title: '竞买商品详情', view: () => import('./goods.vue') },
  '/moduleAuction/pages/goods/agreement': { title: '<平台服务附加协议>', view: () => import('./agreement.vue') },
  '/moduleAuction/pages/order/order': { title: '订单详情', view: () => import('./order.vue') },
  '/moduleAuction/pages/order/sole_order': { title: '订单详情', view: () => import('./sole_order.vue') },
  '/moduleAuction/pages/order/argue': { title: '订单有争议', view: () => import('./argue.vue') },
  '/moduleAuction/pages/order/select_service': { title: '选择服务', view: () => import('./select_service.vue') },
  '/moduleAuction/pages/order/service_buy': { title: '购买服务', view: () => import('./service_buy.vue') },
  '/moduleAuction/pages/order/service_success': { title: '服务详情', view: () => import('./service_success.vue') },
  '/moduleAuction/pages/cart/cart': { title: '购物车', view: () => import('./cart.vue') },
  '/moduleAuction/pages/publish/publish_goods': { title: '竞买发布', view: () => import('./publish_goods.vue') },
  '/moduleAuction/pages/publish/publish_time': { title: '上架时间', view: () => import('./publish_time.vue') },
} satisfies ScreenDefinitions
