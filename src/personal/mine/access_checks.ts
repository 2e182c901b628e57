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

/**
 * What the app knows about the user's rights. The "mine" tab loads these data. If some are still missing when the user
 * taps a menu entry, the checks below load them.
 */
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

/**
 * Checks that run after a tap on a menu entry of the "mine" tab, before the screen opens: for example, whether the user
 * is signed in. The first check that fails tells the user what to do.
 */
export function useAccessChecks(info: AccessInfo) {
  const screen = useScreen()
  const latest = useLatestOnly()

  /**
   * Waits for a request of a check. Returns `NOT_KNOWN` if the request failed or the user has left the tab. If the user
   * has tapped another menu entry meanwhile, the promise never resolves, so only the last tap opens a screen.
   */
  async function resultFor<T>(asked: Promise<OrNotKnown<T>>): Promise<OrNotKnown<T>> {
    const found = await latest(asked)
    if (!screen.state.shown) return NOT_KNOWN
    if (found === NOT_KNOWN) screen.showBanner(NETWORK_ERROR, 3)
    return found
  }

  /** Asks the user whether to open `target`. Doesn't wait for the answer: the menu entry would look busy until then. */
  function offerScreen(question: string, target: PathWithoutQuery): void {
    void showConfirm(question).then((yes) => yes && screen.open(target))
  }

  /** Returns whether the user is signed in. Asks the server only if the app itself doesn't know of a session. */
  async function isSignedIn(): Promise<OrNotKnown<boolean>> {
    if (store.hasLogin) return true
    const user = await resultFor(askSignedInUser())
    return user === NOT_KNOWN ? NOT_KNOWN : !!user
  }

  /** Returns whether the user is signed in. Shows `words` in a toast if he isn't, but not if the response was lost. */
  async function requireSignIn(words = '请先登录'): Promise<boolean> {
    const signedIn = await isSignedIn()
    if (signedIn === false) toast(words)
    return signedIn === true
  }

  async function isCompany(question = '请先完成实名认证或实名认证升级'): Promise<boolean> {
    let certified: OrNotKnown<boolean> | undefined = info.is_company
    // The company can be certified at any time, so "not certified" may be out of date. The server is asked again.
    if (!certified) {
      const user = await resultFor(askSignedInUser())
      certified = user === NOT_KNOWN ? NOT_KNOWN : certificationKind(user) === 'company'
      if (certified !== NOT_KNOWN) info.is_company = certified
    }
    if (certified === false) offerScreen(question, CERT)
    return certified === true
  }

  /**
   * Returns whether the user has a role. A missing role is checked again on the server, because a recent purchase may
   * have added it.
   */
  async function has(role: Role): Promise<OrNotKnown<boolean>> {
    if (info.roles?.includes(role)) return true
    const roles = await resultFor(askRoles())
    if (roles === NOT_KNOWN) return NOT_KNOWN
    info.roles = roles
    return roles.includes(role)
  }

  async function checkAuthority(key: keyof typeof path): Promise<void> {
    if (!(await requireSignIn())) return
    if (FOR_COMPANIES.includes(key) && !(await isCompany())) return
    if (FOR_STORES.includes(key)) {
      const owner = await has('storeOwner')
      if (owner === NOT_KNOWN) return
      // If the user paid for a store, but left the app before the server knew of the payment, the store is opened now.
      const paid = owner || (await latest(deliverPendingPurchases('storePackage')))
      if (!screen.state.shown) return
      if (paid === false) return screen.showBanner(ALREADY_PAID)
      if (!paid) return offerScreen('您还未开通店铺，不能执行此操作，是否前往开通？', PACKAGES)
    }
    screen.open(path[key])
  }

  async function check_user(key: keyof typeof path): Promise<void> {
    const user = await resultFor(askSignedInUser())
    if (user === NOT_KNOWN) return
    if (user && !user.uphone) return offerScreen('请先在“个人资料”栏目中完善手机号信息', DATUM)
    await checkAuthority(key)
  }

  /**
   * Opens `target`, a screen for sellers whose store is open. Other users are offered the step that they still need,
   * such as signing in, certifying the company or renewing the store.
   */
  async function getStoreJurisdiction(target: PathWithoutQuery): Promise<void> {
    const signedIn = await isSignedIn()
    if (signedIn === NOT_KNOWN) return
    if (!signedIn) return offerScreen('您还未登录，不能执行此操作，是否前往登录？', '/pages/personal/login')
    if (!(await isCompany())) return
    const own = await latest(askStore((response) => screen.checkSuccess(response)))
    if (own === NOT_KNOWN || !screen.state.shown) return
    if (!own) return offerScreen('您还未开通店铺，是否前往开通？', OPENING)
    const state = storeState(own)
    if (state === 'expired') return offerScreen('您的店铺已过期，是否要前往续费页？', PACKAGES)
    if (state !== 'open' && state !== 'ending')
      return offerScreen('您还未开通店铺，不能执行此操作，是否前往开通？', OPENING)
    screen.open(target)
  }

  async function checkCert(): Promise<void> {
    const user = await resultFor(askSignedInUser())
    if (user === NOT_KNOWN) return
    if (!user) return toast('请先登录')
    if (!user.uphone) return offerScreen('发起企业认证前请先在“个人资料”栏目中完善手机号信息', DATUM)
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
