import type { ScreenDefinitions } from '../shell/route_registry'

/** The screens of the mall. The app loads their code in advance, in this order, so the most used screens come first. */
export const screens = {
  '/pages/ic_index/ic_components': { title: 'IC元器件商城', view: () => import('./ic_components.vue') },
  '/subPages/views/category/search_item': { title: '搜索内容', preload: true, view: () => import('./search_item.vue') },
  '/moduleIC/pages/list/ic_search': { title: 'IC搜索结果页', preload: true, view: () => import('./ic_search.vue') },
  '/moduleIC/pages/list/ic_search_cate': { title: 'IC分类搜索结果页', view: () => import('./ic_search_cate.vue') },
  '/moduleIC/pages/goods/goods_details': { title: '商品详情', view: () => import('./goods_details.vue') },
  '/moduleIC/pages/goods/preview': { title: '商城分类标签标价明细表', view: () => import('./preview.vue') },
  '/moduleIC/pages/seek/seek_detail': { title: '求购商品详情', view: () => import('./seek_detail.vue') },
  '/moduleIC/pages/seek/seek_list': { title: '求购大厅', view: () => import('./seek_list.vue') },
  '/moduleIC/pages/seek/seek_list_self': { title: '我发布的求购', view: () => import('./seek_list_self.vue') },
  '/moduleIC/pages/seek/seek_publish': { title: '发布求购', view: () => import('./seek_publish.vue') },
  '/subPages/views/category/category': { title: '商品分类', refresh: true, view: () => import('./category.vue') },
} satisfies ScreenDefinitions
