import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleIC/pages/list/store_index': { title: '开通店铺', view: () => import('./store_index.vue') },
  '/moduleIC/pages/list/store_info': { title: '开通店铺', view: () => import('./store_info.vue') },
  '/moduleIC/pages/list/store_mode': { title: '开通店铺', view: () => import('./store_mode.vue') },
  '/moduleIC/pages/list/store_pay': { title: '开通店铺', view: () => import('./store_pay.vue') },
  '/moduleIC/pages/list/store_success': { title: '开通店铺', view: () => import('./store_success.vue') },
  '/moduleIC/pages/list/store_pay_success': { title: '支付成功', view: () => import('./store_pay_success.vue') },
  '/moduleIC/pages/list/margin_pay_success': { title: '支付成功', view: () => import('./margin_pay_success.vue') },
  '/moduleIC/pages/list/store_details': { title: '店铺详情', view: () => import('./store_details.vue') },
  '/moduleIC/pages/list/store_modify': { title: '修改店铺资料', view: () => import('./store_modify.vue') },
  '/moduleIC/pages/list/store_deposit_list': { title: '店铺保证金', view: () => import('./store_deposit_list.vue') },
  '/moduleIC/pages/list/store_deposit_refund': {
    title: '退店铺保证金',
    view: () => import('./store_deposit_refund.vue'),
  },
  '/moduleIC/pages/list/store_deposit_pay': { title: '充值店铺保证金', view: () => import('./store_deposit_pay.vue') },
  '/moduleIC/pages/little_group/my_coupon': { title: '我的优惠券', view: () => import('./my_coupon.vue') },
} satisfies ScreenDefinitions
