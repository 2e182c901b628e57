import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleIC/pages/list/enquiry_list': { title: '我的询价', view: () => import('./enquiry_list.vue') },
  '/moduleIC/pages/list/offer_list': { title: '收到询价', view: () => import('./offer_list.vue') },
  '/moduleIC/pages/list/enquiry_list_detail': { title: '报价详情', view: () => import('./enquiry_list_detail.vue') },
  '/moduleIC/pages/list/offer_list_detail': { title: '询价详情', view: () => import('./offer_list_detail.vue') },
  '/moduleIC/pages/goods/q_price': { title: '发起询价', view: () => import('./q_price.vue') },
  '/moduleIC/pages/goods/bargaining': { title: '发起议价订单', view: () => import('./bargaining.vue') },
  '/moduleIC/pages/goods/a_price': { title: '商品报价', view: () => import('./a_price.vue') },
  '/moduleIC/pages/goods/a_xy': { title: '交易协议', view: () => import('./a_xy.vue') },
  '/moduleIC/pages/goods/have_stock': { title: '绑定库存', view: () => import('./have_stock.vue') },
} satisfies ScreenDefinitions
