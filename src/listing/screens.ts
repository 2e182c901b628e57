import type { Route } from '../shell/registry'

export const screens: Route[] = [
  { path: '/moduleIC/pages/list/store_seller', title: '店铺详情', view: () => import('./store_seller.vue') },
  { path: '/moduleIC/pages/list/store_buyer', title: '店铺详情', view: () => import('./store_buyer.vue') },
  { path: '/moduleIC/pages/list/store_fans', title: '我的粉丝', view: () => import('./store_fans.vue') },
  { path: '/moduleIC/pages/list/store_attention', title: '关注店铺', view: () => import('./store_attention.vue') },
  { path: '/moduleIC/pages/list/shop_tj', title: '店铺推荐', view: () => import('./shop_tj.vue') },
  { path: '/moduleIC/pages/list/refresh_guize', title: '刷新规则', view: () => import('./refresh_guize.vue') },
  { path: '/moduleIC/pages/list/refresh_list', title: '刷新列表', view: () => import('./refresh_list.vue') },
  { path: '/moduleIC/pages/list/do_refresh_list', title: '刷新确认', view: () => import('./do_refresh_list.vue') },
  { path: '/moduleIC/pages/list/refresh_or_list', title: '添加刷新型号', view: () => import('./refresh_or_list.vue') },
  { path: '/moduleIC/pages/list/istop_guize', title: '置顶规则', view: () => import('./istop_guize.vue') },
  { path: '/moduleIC/pages/list/istop_list', title: '置顶列表', view: () => import('./istop_list.vue') },
  { path: '/moduleIC/pages/list/do_istop_list', title: '置顶确认', view: () => import('./do_istop_list.vue') },
  { path: '/moduleIC/pages/list/istop_or_list', title: '添加置顶型号', view: () => import('./istop_or_list.vue') },
  { path: '/moduleIC/pages/list/istop_yester', title: '昨日置顶成功型号', view: () => import('./istop_yester.vue') },
  { path: '/moduleIC/pages/goods/publish_ic', title: 'IC元器件供应发布', view: () => import('./publish_ic.vue') },
  { path: '/moduleIC/pages/goods/publish_list', title: '商品管理', view: () => import('./publish_list.vue') },
  {
    path: '/moduleIC/pages/goods/category_choose',
    title: 'IC元器件选择分类',
    view: () => import('./category_choose.vue'),
  },
  { path: '/moduleIC/pages/goods/buy_label', title: '购买店铺标签', view: () => import('./buy_label.vue') },
]
