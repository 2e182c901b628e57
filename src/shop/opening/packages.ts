import { Award, Gem, Store } from '@lucide/vue'
import type { Component } from 'vue'

/** A fee that a store can pay to the platform: for a year of membership, or for its deposit. */
export interface StoreFee {
  id: number | string
  /** What the fee is for: a key of `MEMBERSHIPS`, or `DEPOSIT_FEE_ID`. */
  id_use: number
  /** In 1/1,000 yuan. */
  price: number
  price_desc?: string
}

interface Membership {
  /** The membership has three names. `name`: in the list of packages. `bill`: when paying. `fee`: on the receipt. */
  name: string
  bill: string
  fee: string
  look: string
  icon: Component
  /** How many features the membership includes, counted from the start of `FEATURES`. */
  gives: number
}

const plain: Membership = {
  name: '普通店铺会员',
  bill: '普通店会员套餐',
  fee: '普通店铺会员费',
  look: 'plain',
  icon: Store,
  gives: 3,
}
const flagship: Membership = {
  name: '旗舰店铺会员',
  bill: '旗舰店会员套餐',
  fee: '旗舰店铺会员费',
  look: 'flagship',
  icon: Gem,
  gives: 6,
}
const gold: Membership = {
  name: '金牌旗舰店会员',
  bill: '金牌旗舰店会员套餐',
  fee: '金牌旗舰店会员费',
  look: 'gold',
  icon: Award,
  gives: 7,
}
const MEMBERSHIPS: Record<number, Membership> = { 1: plain, 2: flagship, 30: flagship, 40: gold }

export const membershipOf = (id_use: number | string | undefined): Membership | undefined => MEMBERSHIPS[Number(id_use)]

/** The `id_use` of a deposit fee. */
export const DEPOSIT_FEE_ID = 3

const FEATURES = [
  '1、享有上传20000条库存功能；',
  '2、享有上传商品一般展示功能；',
  '3、享有置顶、刷新商品功能；',
  '4、享有搜索排名优先权；',
  '5、享有询价、报价、线上交易会员服务功能；',
  '6、线上交易押金保障功能；',
  '7、享有交易免佣金特权；',
]
/** Returns the features of a membership. `more` is true for features that the basic membership doesn't include. */
export const featuresOf = (id_use: number) =>
  FEATURES.slice(0, membershipOf(id_use)?.gives ?? plain.gives).map((text, n) => ({ text, more: n >= plain.gives }))

/** Names of the steps at the top of the screens on which the user opens a store. */
export const OPENING_STEPS = ['选择开通套餐', '支付', '开通成功']
