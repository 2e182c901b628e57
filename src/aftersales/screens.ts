import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleAuction/pages/ic_goods_jieyong/request_invoice_seller': {
    title: '申请服务费发票',
    view: () => import('./request_invoice_seller.vue'),
  },
  '/moduleAuction/pages/ic_goods_jieyong/want_tax_buyer': {
    title: '申请服务费发票',
    view: () => import('./want_tax_buyer.vue'),
  },
  '/moduleAuction/pages/ic_goods_jieyong/want_tax_seller': {
    title: '申请服务费发票',
    view: () => import('./want_tax_seller.vue'),
  },
  '/moduleIC/pages/goods/disputed_buyer': { title: '买家发起争议', view: () => import('./disputed.vue') },
  '/moduleIC/pages/goods/disputed_seller': { title: '卖家发起争议', view: () => import('./disputed.vue') },
  '/moduleIC/pages/goods/dispute_result_seller': { title: '争议处理结果', view: () => import('./dispute_result.vue') },
  '/moduleIC/pages/goods/dispute_result_buyer': { title: '争议处理结果', view: () => import('./dispute_result.vue') },
  '/moduleIC/pages/goods/arbitrate_result_seller': { title: '仲裁结果', view: () => import('./arbitrate_result.vue') },
  '/moduleIC/pages/goods/arbitrate_result_buyer': { title: '仲裁结果', view: () => import('./arbitrate_result.vue') },
  '/moduleIC/pages/goods/wait_agree_buyer': { title: '待卖家同意', view: () => import('./wait_agree_buyer.vue') },
  '/moduleIC/pages/goods/wait_goods_buyer': { title: '待退货', view: () => import('./wait_goods_buyer.vue') },
  '/moduleIC/pages/goods/wait_return_receipt_buyer': {
    title: '待收货',
    view: () => import('./wait_return_receipt_buyer.vue'),
  },
  '/moduleIC/pages/goods/return_price_buyer': { title: '退货款', view: () => import('./return_price.vue') },
  '/moduleIC/pages/goods/return_end_buyer': { title: '退货结束', view: () => import('./return_end.vue') },
  '/moduleIC/pages/goods/wait_agree_seller': { title: '待同意', view: () => import('./wait_agree_seller.vue') },
  '/moduleIC/pages/goods/wait_goods_seller': { title: '待退货', view: () => import('./wait_goods_seller.vue') },
  '/moduleIC/pages/goods/wait_return_receipt_seller': {
    title: '待收货',
    view: () => import('./wait_return_receipt_seller.vue'),
  },
  '/moduleIC/pages/goods/return_price_seller': { title: '退货款', view: () => import('./return_price.vue') },
  '/moduleIC/pages/goods/return_end_seller': { title: '退货结束', view: () => import('./return_end.vue') },
} satisfies ScreenDefinitions
