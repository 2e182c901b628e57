import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleAuction/pages/ic_goods_jieyong/settled_statement': {
    title: '商家入驻协议',
    view: () => import('./settled_statement.vue'),
  },
  '/moduleAuction/pages/ic_goods_jieyong/order_xy': { title: '用户交易须知', view: () => import('./order_xy.vue') },
  '/moduleAuction/pages/ic_goods_jieyong/ensure_statement': {
    title: '消费者保障服务协议',
    view: () => import('./ensure_statement.vue'),
  },
  '/subPages/views/personal/statement': { title: '隐私声明', view: () => import('./statement.vue') },
  '/subPages/views/personal/protocol': { title: '用户协议', view: () => import('./protocol.vue') },
  '/subPages/views/personal/gw_statement': { title: '挂网声明', view: () => import('./gw_statement.vue') },
} satisfies ScreenDefinitions
