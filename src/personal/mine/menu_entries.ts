import {
  BadgeCheck,
  Boxes,
  CirclePlus,
  ClipboardList,
  Coins,
  CreditCard,
  FileSearch,
  Flag,
  Heart,
  Inbox,
  type LucideIcon,
  MapPin,
  MessageSquareText,
  PackageCheck,
  ReceiptText,
  RefreshCw,
  Settings,
  ShoppingCart,
  Store,
  TicketPercent,
  UserRoundPlus,
} from '@lucide/vue'
import { useScreen } from '../../shell/navigation'
import type { PathWithoutQuery } from '../../shell/routes'
import { type AccessInfo, useAccessChecks } from './access_checks'

export interface MenuEntry {
  label: string
  icon: LucideIcon
  /** Name of the switch in the remote configuration that can disable this menu entry. */
  key?: string
  go: () => unknown
  /** While the user has unread records of this kind, the menu entry is marked as "new". */
  fresh?: 'messages' | 'quotations' | 'enquiries'
}

/** Returns the menu entries of the "mine" tab, in the order on the screen. */
export function useMenuEntries(info: AccessInfo) {
  const screen = useScreen()
  const { isSignedIn, requireSignIn, checkAuthority, check_user, getStoreJurisdiction, checkCert, goMember } =
    useAccessChecks(info)

  const to = (path: PathWithoutQuery) => () => screen.open(path)
  /** Returns a tap handler that opens a screen if the user is signed in. Otherwise, the tap does nothing. */
  const toOwn = (path: PathWithoutQuery) => async () => {
    if ((await isSignedIn()) === true) screen.open(path)
  }
  const addresses: MenuEntry = {
    label: '收货地址',
    icon: MapPin,
    key: 'shdz',
    go: () => screen.open('/subPages/views/personal/shipping_address', { nsx: 'true' }),
  }

  const top: MenuEntry[] = [
    { label: '银行卡', icon: CreditCard, key: 'yhk', go: to('/moduleIC/pages/bank/bank_list') },
    {
      label: '我的消息',
      icon: MessageSquareText,
      key: 'wdxx',
      go: toOwn('/subPages/views/personal/my_mes'),
      fresh: 'messages',
    },
    { label: '我的优惠券', icon: TicketPercent, key: 'wdyhq', go: () => check_user('my_coupon') },
    { label: '流水明细', icon: ReceiptText, key: 'lsmx', go: to('/moduleIC/pages/bank/bank_statement') },
  ]
  const buyer: MenuEntry[] = [
    {
      label: '购物车',
      icon: ShoppingCart,
      key: 'gwc',
      go: toOwn('/moduleAuction/pages/ic_goods_jieyong/buy_car'),
    },
    {
      label: '我的询价',
      icon: FileSearch,
      key: 'wdxj',
      go: () => checkAuthority('enquiry_list'),
      fresh: 'quotations',
    },
    { label: '我的订单', icon: ClipboardList, key: 'wddd', go: () => checkAuthority('buyer_order_list') },
    addresses,
  ]
  const seller: MenuEntry[] = [
    { label: '收到询价', icon: Inbox, key: 'sdxj', go: () => checkAuthority('offer_list'), fresh: 'enquiries' },
    {
      label: '商品管理',
      icon: Boxes,
      key: 'spgl',
      go: () => getStoreJurisdiction('/moduleIC/pages/goods/publish_list'),
    },
    { label: '已售管理', icon: PackageCheck, key: 'ysgl', go: () => checkAuthority('seller_order_list') },
    { label: '刷新列表', icon: RefreshCw, key: 'sxlb', go: () => checkAuthority('refresh') },
    {
      label: '店铺详情',
      icon: Store,
      key: 'dpxq',
      go: () => getStoreJurisdiction('/moduleIC/pages/list/store_details'),
    },
    {
      label: 'IC元器件发布',
      icon: CirclePlus,
      key: 'yqjfb',
      go: () => getStoreJurisdiction('/moduleIC/pages/goods/publish_ic'),
    },
    addresses,
  ]
  const tools: MenuEntry[] = [
    { label: '实名认证', icon: BadgeCheck, key: 'smrz', go: checkCert },
    { label: '我的关注', icon: Heart, key: 'wdgz', go: to('/subPages/views/personal/follow_list') },
    { label: '添加成员', icon: UserRoundPlus, key: 'tjcy', go: goMember },
    { label: '我的Kalvo币', icon: Coins, key: 'wdxb', go: () => check_user('account_balance') },
    { label: '设置', icon: Settings, key: 'sz', go: to('/subPages/views/personal/install') },
    { label: '举报投诉', icon: Flag, go: to('/subPages/views/personal/feedback') },
  ]

  return {
    me: {
      go: async () => {
        if (await requireSignIn('请先登录账号')) screen.open('/subPages/views/personal/personage_datum')
      },
    },
    account: { key: 'yhk', go: to('/moduleIC/pages/bank/bank_account') },
    top,
    buyer,
    seller,
    tools,
    /** The same menu entries as `tools`, for the seller's view: there, the remote configuration can't disable them. */
    sellerTools: tools.map((entry) => ({ ...entry, key: undefined })),
  }
}
