/*
 * Maps the paths of these screens to their titles and to functions that import the views, so a
 * view's module is requested only when its function is called.
 */
import type { ScreenDefinitions } from '../shell/route_registry'

/**
 * Other code opens these screens by the exact path, as the menu entries do with `follow_list`, so
 * a renamed key must change there too. `satisfies` checks the entries but keeps the literal paths
 * in the type.
 */
export const screens = {
  '/pages/personal/personal': { title: '个人资料', view: () => import('./personal.vue') },
  '/subPages/views/personal/do_complain': { title: '举报信息填写', view: () => import('./do_complain.vue') },
  '/subPages/views/personal/feedback': { title: '举报投诉', view: () => import('./feedback.vue') },
  '/subPages/views/personal/follow_list': { title: '我的关注', view: () => import('./follow_list.vue') },
  '/subPages/views/personal/my_mes': { title: '我的消息', view: () => import('./my_mes.vue') },
  '/subPages/views/personal/not_do_page': { title: '我的待办', view: () => import('./not_do_page.vue') },
  '/subPages/views/personal/release_button': { title: '商品发布', view: () => import('./release_button.vue') },
  '/subPages/views/personal/share': { title: '分享', view: () => import('./share.vue') },
  '/subPages/views/personal/want_complain': { title: '我要投诉', view: () => import('./want_complain.vue') },
  '/subPages/views/contactUs/contactUs': { title: '联系我们', view: () => import('./contactUs.vue') },
  '/subPages/views/publish/publish': { title: '商品发布', view: () => import('./publish.vue') },
} satisfies ScreenDefinitions
