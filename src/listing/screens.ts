import type { Route } from '../shell/registry'

export const screens: Route[] = [
  { path: '/moduleIC/pages/list/store_seller', title: '店铺详情' },
  { path: '/moduleIC/pages/list/store_buyer', title: '店铺详情' },
  { path: '/moduleIC/pages/list/store_fans', title: '我的粉丝' },
  { path: '/moduleIC/pages/list/store_attention', title: '关注店铺' },
  { path: '/moduleIC/pages/list/shop_tj', title: '店铺推荐' },
  { path: '/moduleIC/pages/list/refresh_guize', title: '刷新规则' },
  { path: '/moduleIC/pages/list/refresh_list', title: '刷新列表' },
  { path: '/moduleIC/pages/list/do_refresh_list', title: '刷新确认' },
  { path: '/moduleIC/pages/list/refresh_or_list', title: '添加刷新型号' },
  { path: '/moduleIC/pages/list/istop_guize', title: '置顶规则' },
  { path: '/moduleIC/pages/list/istop_list', title: '置顶列表' },
  { path: '/moduleIC/pages/list/do_istop_list', title: '置顶确认' },
  { path: '/moduleIC/pages/list/istop_or_list', title: '添加置顶型号' },
  { path: '/moduleIC/pages/list/istop_yester', title: '昨日置顶成功型号' },
  { path: '/moduleIC/pages/goods/publish_ic', title: 'IC元器件供应发布' },
  { path: '/moduleIC/pages/goods/publish_list', title: '供应发布' },
  { path: '/moduleIC/pages/goods/category_choose', title: 'IC元器件分类' },
  { path: '/moduleIC/pages/goods/buy_label', title: '购买店铺标签' },
]
