import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/components/cropper/cropper': { title: '图片裁切', view: () => import('./cropper.vue') },
  '/moduleIC/pages/ceshi/a': { title: '', view: () => import('./a.vue') },
  '/moduleIC/pages/ceshi/b': { title: '', view: () => import('./b.vue') },
} satisfies ScreenDefinitions
