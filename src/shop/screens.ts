import type { Route } from '../shell/registry'

export const screens: Route[] = [
  { path: '/moduleIC/pages/list/store_index', title: '开通店铺' },
  { path: '/moduleIC/pages/list/store_info', title: '开通店铺' },
  { path: '/moduleIC/pages/list/store_mode', title: '开通店铺' },
  { path: '/moduleIC/pages/list/store_pay', title: '开通店铺' },
  { path: '/moduleIC/pages/list/store_success', title: '开通店铺' },
  { path: '/moduleIC/pages/list/store_pay_success', title: '支付成功' },
  { path: '/moduleIC/pages/list/margin_pay_success', title: '支付成功' },
  { path: '/moduleIC/pages/list/store_details', title: '店铺详情' },
  { path: '/moduleIC/pages/list/store_modify', title: '修改店铺资料' },
  { path: '/moduleIC/pages/list/store_deposit_list', title: '店铺保证金' },
  { path: '/moduleIC/pages/list/store_deposit_refund', title: '退店铺保证金' },
  { path: '/moduleIC/pages/list/store_deposit_pay', title: '充值店铺保证金' },
  { path: '/moduleIC/pages/little_group/my_coupon', title: '我的优惠券' },
]
