import { showAlert, showConfirm, toast } from '../../shell/dialogs'
import { useLatestOnly } from '../../shell/latest_only'
import { useScreen } from '../../shell/navigation'
import type { PathWithoutQuery } from '../../shell/routes'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { askRoles, askSignedInUser, NOT_KNOWN, type OrNotKnown, type Role } from '../../shell/signed_in_user'
import { certificationKind, store } from '../../shell/store'
import { askStore } from '../../shop/api'
import { ALREADY_PAID, deliverPendingPurchases } from '../../trade/payment/payment_delivery'
import { storeState } from '../../trade/store/state'

/** What the gates look at, as the tab's last load found it. What it could not find is asked for at the tap. */
export interface AccessInfo {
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
export function useAccessChecks(standing: AccessInfo) {
  const screen = useScreen()
  const latest = useLatestOnly()

  /** An answer counts for the last tap alone, and not once the user has gone elsewhere. */
  async function look<T>(asked: Promise<OrNotKnown<T>>): Promise<OrNotKnown<T>> {
    const found = await latest(asked)
    if (!screen.state.shown) return NOT_KNOWN
    if (found === NOT_KNOWN) screen.showBanner(NETWORK_ERROR, 3)
    return found
  }

  /** The gate has answered: nothing waits for what the user says to it. */
  function offer(question: string, way: PathWithoutQuery): void {
    void showConfirm(question).then((yes) => yes && screen.open(way))
  }

  /** Whether somebody is signed in. Until a first answer has told, nobody is sent to sign in: he is asked about. */
  async function isSignedIn(): Promise<OrNotKnown<boolean>> {
    if (store.hasLogin) return true
    const user = await look(askSignedInUser())
    return user === NOT_KNOWN ? NOT_KNOWN : !!user
  }

  /** The same, and tells a stranger. */
  async function requireSignIn(words = '请先登录'): Promise<boolean> {
    const here = await isSignedIn()
    if (here === false) toast(words)
    return here === true
  }

  async function isCompany(question = '请先完成实名认证或实名认证升级'): Promise<boolean> {
    let certified: OrNotKnown<boolean> | undefined = standing.is_company
    // A no is asked for anew here too.
    if (!certified) {
      const user = await look(askSignedInUser())
      certified = user === NOT_KNOWN ? NOT_KNOWN : certificationKind(user) === 'company'
      if (certified !== NOT_KNOWN) standing.is_company = certified
    }
    if (certified === false) offer(question, CERT)
    return certified === true
  }

  /** A no is asked for anew: what he has paid for may have come while he was looking at the tab. */
  async function has(role: Role): Promise<OrNotKnown<boolean>> {
    if (standing.roles?.includes(role)) return true
    const roles = await look(askRoles())
    if (roles === NOT_KNOWN) return NOT_KNOWN
    standing.roles = roles
    return roles.includes(role)
  }

  async function checkAuthority(key: keyof typeof path): Promise<void> {
    if (!(await requireSignIn())) return
    if (FOR_COMPANIES.includes(key) && !(await isCompany())) return
    if (FOR_STORES.includes(key)) {
      const owner = await has('storeOwner')
      if (owner === NOT_KNOWN) return
      // He may have paid for one, and left before the platform knew.
      const paid = owner || (await latest(deliverPendingPurchases('storePackage')))
      if (!screen.state.shown) return
      if (paid === false) return screen.showBanner(ALREADY_PAID)
      if (!paid) return offer('您还未开通店铺，不能执行此操作，是否前往开通？', PACKAGES)
    }
    screen.open(path[key])
  }

  async function check_user(key: keyof typeof path): Promise<void> {
    const user = await look(askSignedInUser())
    if (user === NOT_KNOWN) return
    if (user && !user.uphone) return offer('请先在“个人资料”栏目中完善手机号信息', DATUM)
    await checkAuthority(key)
  }

  /** For what only an open store can do. */
  async function getStoreJurisdiction(way: PathWithoutQuery): Promise<void> {
    const here = await isSignedIn()
    if (here === NOT_KNOWN) return
    if (!here) return offer('您还未登录，不能执行此操作，是否前往登录？', '/pages/personal/login')
    if (!(await isCompany())) return
    const own = await latest(askStore((response) => screen.checkSuccess(response)))
    if (own === NOT_KNOWN || !screen.state.shown) return
    if (!own) return offer('您还未开通店铺，是否前往开通？', OPENING)
    const standing = storeState(own)
    if (standing === 'expired') return offer('您的店铺已过期，是否要前往续费页？', PACKAGES)
    if (standing !== 'open' && standing !== 'ending')
      return offer('您还未开通店铺，不能执行此操作，是否前往开通？', OPENING)
    screen.open(way)
  }

  async function checkCert(): Promise<void> {
    const user = await look(askSignedInUser())
    if (user === NOT_KNOWN) return
    if (!user) return toast('请先登录')
    if (!user.uphone) return offer('发起企业认证前请先在“个人资料”栏目中完善手机号信息', DATUM)
    screen.open(CERT)
  }

  async function goMember(): Promise<void> {
    if (!(await isCompany('请先完成企业实名认证或企业实名认证升级'))) return
    const allowed = await has('certified')
    if (allowed === NOT_KNOWN) return
    if (!allowed) return void showAlert('您还未实名认证，不能执行此操作')
    screen.open('/subPages/views/personal/member_index')
  }

  return { isSignedIn, requireSignIn, checkAuthority, check_user, getStoreJurisdiction, checkCert, goMember }
}
