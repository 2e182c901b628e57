import type { Route } from '../shell/registry'

export const screens: Route[] = [
  { path: '/moduleIC/pages/list/account_balance', title: '账户余额', view: () => import('./account_balance.vue') },
  { path: '/moduleIC/pages/list/balance_recharge', title: '余额充值', view: () => import('./balance_recharge.vue') },
  { path: '/moduleIC/pages/list/recharge_success', title: '充值成功', view: () => import('./recharge_success.vue') },
  {
    path: '/moduleIC/pages/list/personal_balance',
    title: '个人账户余额',
    view: () => import('./personal_balance.vue'),
  },
  { path: '/moduleIC/pages/bank/bank_account', title: '电子账户', view: () => import('./bank_account.vue') },
  { path: '/moduleIC/pages/bank/bank_statement', title: '流水查询', view: () => import('./bank_statement.vue') },
  { path: '/moduleIC/pages/bank/statement_detail', title: '流水明细', view: () => import('./statement_detail.vue') },
  { path: '/moduleIC/pages/bank/bank_bind_company', title: '绑卡', view: () => import('./bank_bind_company.vue') },
  { path: '/moduleIC/pages/bank/bank_bind_personal', title: '绑卡', view: () => import('./bank_bind_personal.vue') },
  { path: '/moduleIC/pages/bank/set_psd', title: '设置密码', view: () => import('./set_psd.vue') },
  { path: '/moduleIC/pages/bank/bank_tixian', title: '提现', view: () => import('./bank_tixian.vue') },
  { path: '/moduleIC/pages/bank/bank_chongzhi', title: '充值', view: () => import('./bank_chongzhi.vue') },
  { path: '/moduleIC/pages/bank/bank_list', title: '绑定银行卡', view: () => import('./bank_list.vue') },
]
