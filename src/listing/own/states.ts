import type { Listing } from '../../trade/listing/listing'

/** What an owner can do with a listing in the list, and the state that it has then. */
export const ACTIONS = {
  delete: { name: '删除', question: '是否要删除该列?', path: '/ic/delete/draft', done: '删除成功!', to: undefined },
  revoke: {
    name: '撤销',
    question: '撤销审核后，该商品需要重新提交审核',
    path: '/ic/remoke/audit',
    done: '撤销成功！',
    to: 1,
  },
  putOn: { name: '上架', question: '上架后，该商品将会展示在商品页上', path: '/ic/puton', done: '上架成功！', to: 4 },
  withdraw: {
    name: '下架',
    question: '下架后，该商品将不会展示在商品页上',
    path: '/ic/withdraw',
    done: '下架成功!',
    to: 5,
  },
}
export type Action = keyof typeof ACTIONS

interface State {
  name: string
  tone?: 'good' | 'warn' | 'bad'
  /** The last one leads on. */
  actions: (Action | 'edit')[]
}

const STATES: Record<Listing['state_goods'], State> = {
  [-1]: { name: '审核被拒', tone: 'bad', actions: ['edit'] },
  1: { name: '草稿', actions: ['delete', 'edit'] },
  2: { name: '待审核', tone: 'warn', actions: ['revoke'] },
  3: { name: '审核通过', tone: 'good', actions: ['edit', 'putOn'] },
  4: { name: '在售', tone: 'good', actions: ['withdraw'] },
  5: { name: '已下架', actions: ['delete', 'edit', 'putOn'] },
}

export const stateOf = ({ state_goods }: Listing): State => STATES[state_goods] ?? { name: '', actions: ['edit'] }

/** By which the list is filtered, with the code that the server wants. */
export const TABS = [
  { name: '全部', state: '0' },
  { name: '审核被拒', state: '-1' },
  { name: '草稿', state: '1' },
  { name: '待审核', state: '2' },
  { name: '在售', state: '4' },
  { name: '下架', state: '5' },
]
