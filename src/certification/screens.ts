import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleAuction/pages/cert/cert_apply_process': { title: '企业认证', view: () => import('./cert_apply_process.vue') },
  '/moduleAuction/pages/cert/cert_apply_new': { title: '实名认证', view: () => import('./cert_apply_new.vue') },
  '/moduleAuction/pages/cert/cert_apply_process_company': {
    title: '公司认证',
    view: () => import('./cert_apply_process_company.vue'),
  },
  '/moduleAuction/pages/cert/feedback': { title: '用户反馈', refresh: true, view: () => import('./feedback.vue') },
} satisfies ScreenDefinitions
