import type { Route } from '../shell/registry'

export const screens: Route[] = [
  { path: '/components/cropper/cropper', title: '图片裁切', view: () => import('./cropper.vue') },
  { path: '/moduleIC/pages/ceshi/a', title: '' },
  { path: '/moduleIC/pages/ceshi/b', title: '' },
]
