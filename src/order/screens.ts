import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleAuction/pages/ic_goods_jieyong/add_address': {
    title: '新增收货地址',
    view: () => import('./add_address.vue'),
  },
  '/moduleAuction/pages/ic_goods_jieyong/buy_car': { title: '购物车', view: () => import('./buy_car.vue') },
  '/moduleIC/pages/list/buyer_order_list': { title: '我的订单', view: () => import('./buyer_order_list.vue') },
  '/moduleIC/pages/list/seller_order_list': { title: '已售管理', view: () => import('./seller_order_list.vue') },
  '/moduleIC/pages/goods/confirm_order_buyer': { title: '确认下单', view: () => import('./confirm_order_buyer.vue') },
  '/moduleIC/pages/goods/bargainingPage': { title: '查看议价订单', view: () => import('./bargainingPage.vue') },
  '/moduleIC/pages/goods/seller_bargaining': { title: '待同意议价单', view: () => import('./seller_bargaining.vue') },
  '/moduleIC/pages/goods/wait_ship_buyer': { title: '等待发货', view: () => import('./wait_ship_buyer.vue') },
  '/moduleIC/pages/goods/wait_receipt_buyer': { title: '等待收货', view: () => import('./wait_receipt_buyer.vue') },
  '/moduleIC/pages/goods/end_order_buyer': { title: '交易结束', view: () => import('./end_order_buyer.vue') },
  '/moduleIC/pages/goods/ship_seller': { title: '发货', view: () => import('./ship_seller.vue') },
  '/moduleIC/pages/goods/wait_receipt_seller': { title: '等待收货', view: () => import('./wait_receipt_seller.vue') },
  '/moduleIC/pages/goods/receive_payment_seller': { title: '收款', view: () => import('./receive_payment_seller.vue') },
  '/moduleIC/pages/goods/end_order_seller': { title: '交易结束', view: () => import('./end_order_seller.vue') },
  '/subPages/views/personal/shipping_address': { title: '收货地址', view: () => import('./shipping_address.vue') },
} satisfies ScreenDefinitions
