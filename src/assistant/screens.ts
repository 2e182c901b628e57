import type { ScreenDefinitions } from '../shell/route_registry'
import Agent from './agent.vue'

export const screens = {
  '/pages/aiQA/agent': { title: 'KalvoAI', view: async () => ({ default: Agent }) },
  '/subPages/views/aiQA/tradeDetail': { title: '我的Kalvo豆', refresh: true, view: () => import('./tradeDetail.vue') },
  '/subPages/views/aiQA/topUp': { title: '充值Kalvo豆', view: () => import('./topUp.vue') },
  '/subPages/views/aiQA/applyInvoice': { title: '申请开票', view: () => import('./applyInvoice.vue') },
  '/subPages/views/aiQA/invoiceList': { title: '我的发票', refresh: true, view: () => import('./invoiceList.vue') },
  '/subPages/views/aiQA/referenceDetail': { title: '参考资料', view: () => import('./referenceDetail.vue') },
} satisfies ScreenDefinitions
