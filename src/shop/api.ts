import { mapIfSuccess, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, type RequestOptions, retryOnce, server, uri } from '../shell/server'
import { type OrNotKnown, readOrNotKnown } from '../shell/signed_in_user'
import { createStoreFeeOrder, type StoreFeePayment } from '../trade/payment/api'
import { ALREADY_PAID, deliverPendingPurchases } from '../trade/payment/payment_delivery'
import { askStorePictures } from '../trade/store/api'
import { isOpen } from '../trade/store/state'
import type { Store, StorePicture } from '../trade/store/store'
import { type Coupon, type CouponKind, isUsed } from './coupons/coupon'
import {
  type Deduction,
  type LedgerEntry,
  ledgerOf,
  type Refundable,
  type StoreDeposit,
  type TopUp,
} from './deposit/ledger'
import type { StoreFee } from './opening/packages'

// Requests about the company's own store. Functions named `ask…` only read; all others change something.

type Id = number | string

/**
 * Loads the store of the user's company; `data` is empty if there is none. If the company has paid for a store that isn't
 * open yet, returns a refusal, so that no screen offers to sell the store again.
 */
export async function askOwnStore(how?: RequestOptions): Promise<ApiResponse<Store | null> | undefined> {
  const paid = await deliverPendingPurchases('storePackage')
  const response = await retryOnce(() => server.get<Store | null>('/icshop/info', {}, how))
  const waits = paid === false && response?.res === 's' && !isOpen(response.data)
  return waits ? { res: 'f', msg: ALREADY_PAID } : response
}

/**
 * Loads the store of the user's company, or returns `null` if there is none. To show errors to the user, call
 * `askStore((response) => screen.checkSuccess(response))`.
 */
export async function askStore(
  checkSuccess = (response: ApiResponse | undefined) => response?.res === 's',
): Promise<OrNotKnown<Store | null>> {
  const response = await askOwnStore()
  return readOrNotKnown(checkSuccess(response) ? response : undefined, ({ data }) => data ?? null)
}

/** Makes the server update the company's roles after a store payment, which unlocks the store's features. */
export const flushRole = () => server.get('/icshop/flushrole')

// ---- The store's profile and pictures ----

type Written = Partial<Store>

/** Returns a check for `verifyIfLost`. It compares the store's texts on the server with `written`. */
const makeTextCheck = (written: Written) => async () =>
  mapIfSuccess(await server.get<Store | null>('/icshop/info'), (store) => {
    const names = ['name', 'tel', 'wechat', 'qq', 'email', 'web_site', 'products', 'addr_shop', 'desc_shop'] as const
    return !!store && names.every((name) => written[name] === undefined || written[name] === store[name])
  })
export const createStore = (written: Written) =>
  verifyIfLost(server.post('/icshop/create', written), makeTextCheck(written))
/** Saves the store's profile. `written` must be the whole record, with the fields that the user hasn't edited. */
export const updateStore = (written: Written) =>
  verifyIfLost(server.post('/icshop/update', written), makeTextCheck(written))

/** Returns whether the store has a picture with the number `slot`. Undefined if the pictures can't be loaded. */
async function isSlotTaken(id_company: Id, slot: number): Promise<boolean | undefined> {
  const response: ApiResponse<StorePicture[]> | undefined = await askStorePictures(id_company)
  return response?.res === 's' ? response.data?.some(({ index_pic }) => Number(index_pic) === slot) : undefined
}
/**
 * Uploads a picture under the number `slot`, which must be free. So if the response is lost, any picture with this number
 * proves that the upload worked.
 */
export const sendPicture = (id_company: Id, slot: number, picture: File, time = ''): Promise<ApiResponse | undefined> =>
  verifyIfLost(
    server.upload(time ? uri`/icshop/pic/${slot}?time=${time}` : uri`/icshop/pic/${slot}`, 'shop_img', picture),
    () => isSlotTaken(id_company, slot),
    undefined,
    { changeKey: `store picture ${slot} ${picture.size}` },
  )
export const deletePicture = (id_company: Id, slot: number) =>
  verifyIfLost(server.post(uri`/icshop/delpic/${slot}`), async () => (await isSlotTaken(id_company, slot)) === false)

// ---- Fees: memberships (also called packages) and deposits ----

export const askPackages = () => server.list<StoreFee>('/icshop/fees/shop')
export const askDepositFees = () => server.list<StoreFee>('/icshop/fees/deposit')

/**
 * Orders a membership for the store. If the company has a coupon, the coupon pays at once and extends the store's term.
 * `ltm_expire`: the end of the term before the order. If the response is lost, a later end proves that a coupon has paid.
 */
export const orderStorePackage = (id: StoreFee['id'], ltm_expire: number) =>
  verifyIfLost(
    createStoreFeeOrder(id),
    async (before) =>
      mapIfSuccess(await server.get<Store | null>('/icshop/info'), (store): StoreFeePayment | false => {
        const longer = !!store && store.ltm_expire > before
        return longer && { id_payment: '', pay_no: 1, ltm_pay: Date.now() }
      }),
    ltm_expire,
  )

// ---- Membership coupons ----

export const askCouponKinds = () => server.list<CouponKind>('/anon/icticket/meta/list')
/** Loads the company's coupons, including those that are used, expired or not handed out yet. */
export const askCoupons = () => server.list<Coupon>('/icticket/list')
export const exchangeCouponForCoins = (id: Coupon['id']) =>
  verifyIfLost(server.post(uri`/icticket/change/money/${id}`), async () =>
    (await askCoupons())?.data?.some((coupon) => coupon.id === id && isUsed(coupon)),
  )

// ---- The store's deposit at the platform ----

/** Loads the deposit. First checks pending top-ups, so that the deposit includes them. */
export async function askDeposit() {
  await deliverPendingPurchases('storeDeposit')
  return server.get<StoreDeposit | null>('/icshop/deposit')
}
/**
 * Loads all deductions from the deposit and all top-ups. If one of the two requests fails, returns neither list, because
 * half of the entries would look like a complete list.
 */
export async function askLedger(): Promise<ApiResponse<LedgerEntry[]> | undefined> {
  await deliverPendingPurchases('storeDeposit')
  const taken = await server.list<Deduction>('/icshop/deposit/cut')
  if (taken?.res !== 's') return taken && { ...taken, data: undefined }
  const paid = await server.list<TopUp>('/icshop/deposit/logs')
  return paid && { ...paid, data: paid.data && ledgerOf(taken.data ?? [], paid.data) }
}
export const askRefundable = () => server.list<Refundable>('/icshop/can/refund')
/**
 * Requests a refund of these top-ups. If the response is lost, the app checks whether they can still be refunded. If not,
 * the request has worked.
 */
export const refundDeposit = (ids: Refundable['id'][]) =>
  verifyIfLost(server.post('/icshop/apply/refund', ids), async () => {
    const left = (await askRefundable())?.data
    return left && !left.some(({ id }) => ids.includes(id))
  })

/** Splits a text that joins several phone numbers or products with commas. */
export const splitByComma = (joined: string | null | undefined): string[] => (joined ? String(joined).split(',') : [])

export const EMAIL_PATTERN = /^[\w.-]+@[A-Za-z\d-]+(\.[A-Za-z\d-]+)*\.[A-Za-z\d]{2,6}$/
