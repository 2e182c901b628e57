import type { ApiResponse } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'
import { deleteListing, putOnSale, withdrawFromReview, withdrawListing } from '../api'
import type { Action } from './states'

interface Step {
  name: string
  question: string
  done: string
  send: (id: Listing['id']) => Promise<ApiResponse<Listing> | undefined>
}

/**
 * Actions on a listing that send one request. `question`: text of the dialog before the request. `done`: text of the
 * banner after a success. "edit" is missing, because it opens the editor instead.
 */
export const ACTIONS: Record<Exclude<Action, 'edit'>, Step> = {
  delete: { name: '删除', question: '是否要删除该列?', done: '删除成功!', send: deleteListing },
  revoke: {
    name: '撤销',
    question: '撤销审核后，该商品需要重新提交审核',
    done: '撤销成功！',
    send: withdrawFromReview,
  },
  putOn: { name: '上架', question: '上架后，该商品将会展示在商品页上', done: '上架成功！', send: putOnSale },
  withdraw: {
    name: '下架',
    question: '下架后，该商品将不会展示在商品页上',
    done: '下架成功!',
    send: withdrawListing,
  },
}
