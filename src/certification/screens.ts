import type { Route } from '../shell/registry'

export const screens: Route[] = [
  {
    path: '/moduleAuction/pages/cert/cert_apply_process',
    title: '企业认证',
    view: () => import('./cert_apply_process.vue'),
  },
  {
    path: '/moduleAuction/pages/cert/cert_apply_new',
    title: '实名认证',
    view: () => import('./cert_apply_new.vue'),
  },
  {
    path: '/moduleAuction/pages/cert/cert_apply_process_company',
    title: '公司认证',
    view: () => import('./cert_apply_process_company.vue'),
  },
  {
    path: '/moduleAuction/pages/cert/feedback',
    title: '用户反馈',
    refresh: true,
    view: () => import('./feedback.vue'),
  },
]
