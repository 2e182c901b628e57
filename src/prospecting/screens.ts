import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleIC/pages/expand/code_search': { title: '价格指数', view: () => import('./code_search.vue') },
  '/moduleIC/pages/expand/code_detail': { title: '价格指数', view: () => import('./code_detail.vue') },
  '/moduleIC/pages/expand/expand_search': { title: '大数据拓客搜索', view: () => import('./expand_search.vue') },
  '/moduleIC/pages/expand/expand_detail': { title: '大数据拓客详情', view: () => import('./expand_detail.vue') },
  '/moduleIC/pages/expand/expand_attention': { title: '收藏中心', view: () => import('./expand_attention.vue') },
  '/moduleIC/pages/expand/expand_category': { title: '分类选择', view: () => import('./expand_category.vue') },
  '/moduleIC/pages/expand/email_sta': { title: '邮件统计', view: () => import('./email_sta.vue') },
  '/subPages/views/ai_personal/mail_center': { title: '邮件中心', view: () => import('./mail_center.vue') },
  '/subPages/views/ai_personal/mail_template_list': {
    title: '邮件模板',
    view: () => import('./mail_template_list.vue'),
  },
  '/subPages/views/ai_personal/mail_template': { title: '编辑模板', view: () => import('./mail_template.vue') },
  '/subPages/views/ai_personal/send_email': { title: '发送邮件', view: () => import('./send_email.vue') },
  '/subPages/views/ai_personal/group_email': { title: '邮件群发', view: () => import('./group_email.vue') },
  '/subPages/views/ai_personal/buy_set_meal': { title: '购买查价套餐', view: () => import('./buy_set_meal.vue') },
  '/subPages/views/ai_personal/buy_success': { title: '支付成功', view: () => import('./buy_success.vue') },
  '/subPages/views/ai_personal/buy_took': { title: '购买拓客套餐', view: () => import('./buy_took.vue') },
  '/subPages/views/ai_personal/took_set_meal': { title: '定制拓客套餐', view: () => import('./took_set_meal.vue') },
  '/subPages/views/modelChart/modelChart': { title: '价格指数详情', view: () => import('./modelChart.vue') },
} satisfies ScreenDefinitions
