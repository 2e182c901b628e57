import type { Route } from '../shell/registry'

export const screens: Route[] = [
  { path: '/moduleAuction/pages/ic_goods_jieyong/settled_statement', title: '商家入驻协议' },
  { path: '/moduleAuction/pages/ic_goods_jieyong/order_xy', title: '用户交易须知' },
  { path: '/moduleAuction/pages/ic_goods_jieyong/ensure_statement', title: '消费者保障服务协议' },
  { path: '/subPages/views/personal/statement', title: '隐私声明' },
  { path: '/subPages/views/personal/protocol', title: '用户协议' },
  { path: '/subPages/views/personal/gw_statement', title: '挂网声明' },
]
