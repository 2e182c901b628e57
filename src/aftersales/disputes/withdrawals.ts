import type { DialogOptions } from '../../shell/dialogs'
import type { ApiResponse } from '../../shell/server'
import { receiveGoods } from '../../trade/order/api'
import type { Side } from '../../trade/order/state'
import { withdrawDispute, withdrawSellerDispute } from '../api'

interface Withdrawal {
  name: string
  question: DialogOptions
  send: (id: string) => Promise<ApiResponse | undefined>
  next: `/moduleIC/pages/goods/${'end_order_buyer' | 'wait_goods_seller' | 'return_end_seller'}`
  /** Opens the next screen on top of the dispute's screen, instead of replacing it. */
  over?: true
}

const receiptQuestion = {
  title: '提示',
  text: '您确认撤销争议并已收到货物吗？确认收货后将无法再次发起争议！',
  confirm: '确定',
  cancel: '取消',
}

/**
 * How the buyer and the seller can end a dispute themselves, before the platform decides. Keyed by the `type` of the
 * dispute; a side that can't end such a dispute has no entry. `name` is the text of the button.
 */
export const disputeWithdrawals: Record<Side, Record<number, Withdrawal | undefined>> = {
  buyer: {
    1: {
      name: '撤销争议，确认收货',
      question: receiptQuestion,
      send: withdrawDispute,
      next: '/moduleIC/pages/goods/end_order_buyer',
    },
    2: {
      name: '取消退货，确认收货',
      question: {
        title: '温馨提示',
        text: '请再次确认货物是否与订单一致；确认收货后无法发起争议',
        confirm: '确认收货',
        cancel: '返回',
      },
      send: receiveGoods,
      next: '/moduleIC/pages/goods/end_order_buyer',
      over: true,
    },
  },
  seller: {
    2: {
      name: '撤销争议，并同意退货',
      question: { title: '提示', text: '您确认撤销争议并同意买家退货吗？', confirm: '确定', cancel: '取消' },
      send: withdrawSellerDispute,
      next: '/moduleIC/pages/goods/wait_goods_seller',
    },
    3: {
      name: '撤销争议，并确认收货',
      question: receiptQuestion,
      send: withdrawSellerDispute,
      next: '/moduleIC/pages/goods/return_end_seller',
    },
  },
}
