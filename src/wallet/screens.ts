import type { ScreenDefinitions } from '../shell/route_registry'

export const screens = {
  '/moduleIC/pages/list/account_balance': { title: '账户余额', view: () => import('./account_balance.vue') },
  '/moduleIC/pages/list/balance_recharge': { title: '余额充值', view: () => import('./balance_recharge.vue') },
  '/moduleIC/pages/list/recharge_success': { title: '充值成功', view: () => import('./recharge_success.vue') },
  '/moduleIC/pages/list/personal_balance': { title: '个人账户余额', view: () => import('./personal_balance.vue') },
  '/moduleIC/pages/bank/bank_account': { title: '电子账户', view: () => import('./bank_account.vue') },
  '/moduleIC/pages/bank/bank_statement': { title: '流水查询', view: () => import('./bank_statement.vue') },
  '/moduleIC/pages/bank/statement_detail': { title: '流水明细', view: () => import('./statement_detail.vue') },
  '/moduleIC/pages/bank/bank_bind_company': { title: '绑卡', view: () => import('./bank_bind_company.vue') },
  '/moduleIC/pages/bank/bank_bind_personal': { title: '绑卡', view: () => import('./bank_bind_personal.vue') },
  '/moduleIC/pages/bank/set_psd': { title: '设置密码', view: () => import('./set_psd.vue') },
  '/moduleIC/pages/bank/bank_tixian': { title: '提现', view: () => import('./bank_tixian.vue') },
  '/moduleIC/pages/bank/bank_chongzhi': { title: '充值', view: () => import('./bank_chongzhi.vue') },
  '/moduleIC/pages/bank/bank_list': { title: '绑定银行卡', view: () => import('./bank_list.vue') },
} satisfies ScreenDefinitions
