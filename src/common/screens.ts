import type { Route } from '../shell/registry'

export const screens: Route[] = [
  { path: '/components/cropper/cropper', title: '图片裁切', view: () => import('./cropper.vue') },
  { path: '/moduleIC/pages/ceshi/a', title: '', view: () => import('./a.vue') },
  { path: '/moduleIC/pages/ceshi/b', title: '', view: () => import('./b.vue') },
]
