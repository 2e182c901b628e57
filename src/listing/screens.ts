import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleIC/pages/list/store_seller': { title: '店铺详情', view: () => import('./store_seller.vue') },
  '/moduleIC/pages/list/store_buyer': { title: '店铺详情', view: () => import('./store_buyer.vue') },
  '/moduleIC/pages/list/store_fans': { title: '我的粉丝', view: () => import('./store_fans.vue') },
  '/moduleIC/pages/list/store_attention': { title: '关注店铺', view: () => import('./store_attention.vue') },
  '/moduleIC/pages/list/shop_tj': { title: '店铺推荐', view: () => import('./shop_tj.vue') },
  '/moduleIC/pages/list/refresh_guize': { title: '刷新规则', view: () => import('./refresh_guize.vue') },
  '/moduleIC/pages/list/refresh_list': { title: '刷新列表', view: () => import('./refresh_list.vue') },
  '/moduleIC/pages/list/do_refresh_list': { title: '刷新确认', view: () => import('./do_refresh_list.vue') },
  '/moduleIC/pages/list/refresh_or_list': { title: '添加刷新型号', view: () => import('./refresh_or_list.vue') },
  '/moduleIC/pages/list/istop_guize': { title: '置顶规则', view: () => import('./istop_guize.vue') },
  '/moduleIC/pages/list/istop_list': { title: '置顶列表', view: () => import('./istop_list.vue') },
  '/moduleIC/pages/list/do_istop_list': { title: '置顶确认', view: () => import('./do_istop_list.vue') },
  '/moduleIC/pages/list/istop_or_list': { title: '添加置顶型号', view: () => import('./istop_or_list.vue') },
  '/moduleIC/pages/list/istop_yester': { title: '昨日置顶成功型号', view: () => import('./istop_yester.vue') },
  '/moduleIC/pages/goods/publish_ic': { title: 'IC元器件供应发布', view: () => import('./publish_ic.vue') },
  '/moduleIC/pages/goods/publish_list': { title: '商品管理', view: () => import('./publish_list.vue') },
  '/moduleIC/pages/goods/category_choose': { title: 'IC元器件选择分类', view: () => import('./category_choose.vue') },
  '/moduleIC/pages/goods/buy_label': { title: '购买店铺标签', view: () => import('./buy_label.vue') },
} satisfies ScreenDefinitions
