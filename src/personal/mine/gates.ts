import { useLatest } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { ask, tell, toast } from '../../shell/over'
import type { Plain } from '../../shell/routes'
import { LOST } from '../../shell/speaking'
import { certifiedAs, store } from '../../shell/store'
import { askRoles, askUser, type Known, type Role, unknown } from '../../shell/who'
import { askStore } from '../../shop/api'
import { arrived, WAITS } from '../../trade/payment/paid'
import { standingOf } from '../../trade/store/state'

/** What the gates look at, as the tab's last load found it. What it could not find is asked for at the tap. */
export interface Standing {
  is_company?: boolean
  roles?: Role[]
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
  async function look<T>(asked: Promise<Known<T>>): Promise<Known<T>> {
    const found = await latest(asked)
    if (!screen.state.shown) return unknown
    if (found === unknown) screen.banner(LOST, 3)
    return found
  }

  /** The gate has answered: nothing waits for what the user says to it. */
  function offer(question: string, way: Plain): void {
    void ask(question).then((yes) => yes && screen.open(way))
  }

  /** Whether somebody is signed in. Until a first answer has told, nobody is sent to sign in: he is asked about. */
  async function signedIn(): Promise<Known<boolean>> {
    if (store.hasLogin) return true
    const user = await look(askUser())
    return user === unknown ? unknown : !!user
  }

  /** The same, and tells a stranger. */
  async function mustSignIn(words = '请先登录'): Promise<boolean> {
    const here = await signedIn()
    if (here === false) toast(words)
    return here === true
  }

  async function isCompany(question = '请先完成实名认证或实名认证升级'): Promise<boolean> {
    let certified: Known<boolean> | undefined = standing.is_company
    // A no is asked for anew here too.
    if (!certified) {
      const user = await look(askUser())
      certified = user === unknown ? unknown : certifiedAs(user) === 'company'
      if (certified !== unknown) standing.is_company = certified
    }
    if (certified === false) offer(question, CERT)
    return certified === true
  }

  /** A no is asked for anew: what he has paid for may have come while he was looking at the tab. */
  async function has(role: Role): Promise<Known<boolean>> {
    if (standing.roles?.includes(role)) return true
    const roles = await look(askRoles())
    if (roles === unknown) return unknown
    standing.roles = roles
    return roles.includes(role)
  }

  async function checkAuthority(key: keyof typeof path): Promise<void> {
    if (!(await mustSignIn())) return
    if (FOR_COMPANIES.includes(key) && !(await isCompany())) return
    if (FOR_STORES.includes(key)) {
      const owner = await has('storeOwner')
      if (owner === unknown) return
      // He may have paid for one, and left before the platform knew.
      const paid = owner || (await latest(arrived('storePackage')))
      if (!screen.state.shown) return
      if (paid === false) return screen.banner(WAITS)
      if (!paid) return offer('您还未开通店铺，不能执行此操作，是否前往开通？', PACKAGES)
    }
    screen.open(path[key])
  }

  async function check_user(key: keyof typeof path): Promise<void> {
    const user = await look(askUser())
    if (user === unknown) return
    if (user && !user.uphone) return offer('请先在“个人资料”栏目中完善手机号信息', DATUM)
    await checkAuthority(key)
  }

  /** For what only an open store can do. */
  async function getStoreJurisdiction(way: Plain): Promise<void> {
    const here = await signedIn()
    if (here === unknown) return
    if (!here) return offer('您还未登录，不能执行此操作，是否前往登录？', '/pages/personal/login')
    if (!(await isCompany())) return
    const own = await latest(askStore((answer) => screen.took(answer)))
    if (own === unknown || !screen.state.shown) return
    if (!own) return offer('您还未开通店铺，是否前往开通？', OPENING)
    const standing = standingOf(own)
    if (standing === 'expired') return offer('您的店铺已过期，是否要前往续费页？', PACKAGES)
    if (standing !== 'open' && standing !== 'ending')
      return offer('您还未开通店铺，不能执行此操作，是否前往开通？', OPENING)
    screen.open(way)
  }

  async function checkCert(): Promise<void> {
    const user = await look(askUser())
    if (user === unknown) return
    if (!user) return toast('请先登录')
    if (!user.uphone) return offer('发起企业认证前请先在“个人资料”栏目中完善手机号信息', DATUM)
    screen.open(CERT)
  }

  async function goMember(): Promise<void> {
    if (!(await isCompany('请先完成企业实名认证或企业实名认证升级'))) return
    const allowed = await has('certified')
    if (allowed === unknown) return
    if (!allowed) return void tell('您还未实名认证，不能执行此操作')
    screen.open('/subPages/views/personal/member_index')
  }

  return { signedIn, mustSignIn, checkAuthority, check_user, getStoreJurisdiction, checkCert, goMember }
}
