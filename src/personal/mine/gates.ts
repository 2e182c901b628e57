import { useLatest } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { ask, tell, toast } from '../../shell/over'
import type { Plain } from '../../shell/routes'
import { handleResponseData, server } from '../../shell/server'
import { store, type UserAnswer } from '../../shell/store'

/** What the gates look at: as the tab's last load found it. */
export interface Standing {
  /** Undefined until it is known: what needs a company then opens nothing, and asks for no certification. */
  is_company?: boolean
  has_store: boolean
  roles: number[]
}

const path = {
  my_coupon: '/moduleIC/pages/little_group/my_coupon',
  enquiry_list: '/moduleIC/pages/list/enquiry_list',
  buyer_order_list: '/moduleIC/pages/list/buyer_order_list',
  offer_list: '/moduleIC/pages/list/offer_list',
  seller_order_list: '/moduleIC/pages/list/seller_order_list',
  refresh: '/moduleIC/pages/list/refresh_list',
  account_balance: '/moduleIC/pages/list/account_balance',
} as const
const FOR_STORES: (keyof typeof path)[] = ['offer_list', 'seller_order_list', 'refresh']
const FOR_COMPANIES: (keyof typeof path)[] = [...FOR_STORES, 'account_balance']

const DATUM = '/subPages/views/personal/personage_datum'
const CERT = '/moduleAuction/pages/cert/cert_apply_new'
const PACKAGES = '/moduleIC/pages/list/store_mode'
const OPENING = '/moduleIC/pages/list/store_index'

/** What stands between an entry of the mine tab and its screen. The first gate that stays shut says how to open it. */
export function useGates(standing: Standing) {
  const screen = useScreen()
  const latest = useLatest()

  /** An answer counts for the last tap alone, and not once the user has gone elsewhere. */
  async function look<Data, More>(url: string) {
    const answer = await latest(server.get<Data, More>(url))
    return screen.state.shown ? answer : undefined
  }

  async function offer(question: string, way: Plain): Promise<void> {
    if (await ask(question)) screen.open(way)
  }

  function isCompany(question = '请先完成实名认证或实名认证升级'): boolean {
    if (standing.is_company === false) void offer(question, CERT)
    return !!standing.is_company
  }

  function checkAuthority(key: keyof typeof path): void {
    if (!store.hasLogin) return toast('请先登录')
    if (FOR_COMPANIES.includes(key) && !isCompany()) return
    if (FOR_STORES.includes(key) && !standing.has_store)
      return void offer('您还未开通店铺，不能执行此操作，是否前往开通？', PACKAGES)
    screen.open(path[key])
  }

  async function check_user(key: keyof typeof path): Promise<void> {
    const answer = await look<never, UserAnswer>('/get/user')
    if (!answer) return
    if (answer.user && !answer.user.uphone) return offer('请先在“个人资料”栏目中完善手机号信息', DATUM)
    checkAuthority(key)
  }

  /** For what only an open store can do. */
  async function getStoreJurisdiction(way: Plain): Promise<void> {
    if (!store.hasLogin) return offer('您还未登录，不能执行此操作，是否前往登录？', '/pages/personal/login')
    if (!isCompany()) return
    const answer = await look<{ state: number; ltm_expire: number } | null, object>('/icshop/info')
    if (answer?.res !== 's') return
    if (!answer.data) return offer('您还未开通店铺，是否前往开通？', OPENING)
    if (answer.data.state !== 2) return offer('您还未开通店铺，不能执行此操作，是否前往开通？', OPENING)
    if (answer.data.ltm_expire < Date.now()) return offer('您的店铺已过期，是否要前往续费页？', PACKAGES)
    screen.open(way)
  }

  async function checkCert(): Promise<void> {
    if (!store.hasLogin) return toast('请先登录')
    const answer = await look<never, UserAnswer>('/get/user')
    if (!answer || !handleResponseData(answer, tell) || !answer.user) return
    if (!answer.user.uphone) return offer('发起企业认证前请先在“个人资料”栏目中完善手机号信息', DATUM)
    screen.open(CERT)
  }

  function goMember(): void {
    if (!isCompany('请先完成企业实名认证或企业实名认证升级')) return
    if (!standing.roles.includes(1)) return void tell('您还未实名认证，不能执行此操作')
    screen.open('/subPages/views/personal/member_index')
  }

  return { checkAuthority, check_user, getStoreJurisdiction, checkCert, goMember }
}
