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

// What a company asks about its own store. `ask…` only reads; everything else changes something.

type Id = number | string

/**
 * The store of who is signed in; none in `data`: his company has none. As long as one is paid for that isn't open yet,
 * nobody is offered what he has just paid for: that is a refusal.
 */
export async function askOwnStore(how?: RequestOptions): Promise<ApiResponse<Store | null> | undefined> {
  const paid = await deliverPendingPurchases('storePackage')
  const response = await retryOnce(() => server.get<Store | null>('/icshop/info', {}, how))
  const waits = paid === false && response?.res === 's' && !isOpen(response.data)
  return waits ? { res: 'f', msg: ALREADY_PAID } : response
}

/** The same for taps; `null`: there is none. To tell why it can't be had: `askStore((response) => screen.checkSuccess(response))`. */
export async function askStore(
  took = (response: ApiResponse | undefined) => response?.res === 's',
): Promise<OrNotKnown<Store | null>> {
  const response = await askOwnStore()
  return readOrNotKnown(took(response) ? response : undefined, ({ data }) => data ?? null)
}

/** Gives a company what its store may do, once that has been paid for. */
export const flushRole = () => server.get('/icshop/flushrole')

// ---- What stands in it ----

type Written = Partial<Store>

/** For `verifyIfLost`: whether the store has these texts by now. */
const storeSays = (written: Written) => async () =>
  mapIfSuccess(await server.get<Store | null>('/icshop/info'), (store) => {
    const names = ['name', 'tel', 'wechat', 'qq', 'email', 'web_site', 'products', 'addr_shop', 'desc_shop'] as const
    return !!store && names.every((name) => written[name] === undefined || written[name] === store[name])
  })
export const createStore = (written: Written) =>
  verifyIfLost(server.post('/icshop/create', written), storeSays(written))
/** The whole record goes back. */
export const updateStore = (written: Written) =>
  verifyIfLost(server.post('/icshop/update', written), storeSays(written))

/** Whether a place of the store's pictures holds one; nothing when nobody tells. */
async function holds(id_company: Id, slot: number): Promise<boolean | undefined> {
  const response: ApiResponse<StorePicture[]> | undefined = await askStorePictures(id_company)
  return response?.res === 's' ? response.data?.some(({ index_pic }) => Number(index_pic) === slot) : undefined
}
/** Into a place that is free: whatever stands in it then has arrived. */
export const sendPicture = (id_company: Id, slot: number, picture: File, time = ''): Promise<ApiResponse | undefined> =>
  verifyIfLost(
    server.upload(time ? uri`/icshop/pic/${slot}?time=${time}` : uri`/icshop/pic/${slot}`, 'shop_img', picture),
    () => holds(id_company, slot),
    undefined,
    { changeKey: `store picture ${slot} ${picture.size}` },
  )
export const deletePicture = (id_company: Id, slot: number) =>
  verifyIfLost(server.post(uri`/icshop/delpic/${slot}`), async () => (await holds(id_company, slot)) === false)

// ---- What the platform sells to it ----

export const askPackages = () => server.list<StoreFee>('/icshop/fees/shop')
export const askDepositFees = () => server.list<StoreFee>('/icshop/fees/deposit')

/** The bill for a package. When a coupon has paid it, the store is open for longer than before, until `ltm_expire`. */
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
/** All that the company has been given. */
export const askCoupons = () => server.list<Coupon>('/icticket/list')
/** Into coins. */
export const exchangeCouponForCoins = (id: Coupon['id']) =>
  verifyIfLost(server.post(uri`/icticket/change/money/${id}`), async () =>
    (await askCoupons())?.data?.some((coupon) => coupon.id === id && isUsed(coupon)),
  )

// ---- The deposit that it keeps with the platform ----

/** What has just been paid in stands in it, and in the ledger. */
export async function askDeposit() {
  await deliverPendingPurchases('storeDeposit')
  return server.get<StoreDeposit | null>('/icshop/deposit')
}
/** Both halves or none: half a ledger would look whole. */
export async function askLedger(): Promise<ApiResponse<LedgerEntry[]> | undefined> {
  await deliverPendingPurchases('storeDeposit')
  const taken = await server.list<Deduction>('/icshop/deposit/cut')
  if (taken?.res !== 's') return taken && { ...taken, data: undefined }
  const paid = await server.list<TopUp>('/icshop/deposit/logs')
  return paid && { ...paid, data: paid.data && ledgerOf(taken.data ?? [], paid.data) }
}
export const askRefundable = () => server.list<Refundable>('/icshop/can/refund')
/** What has been asked back is no longer in the list. */
export const refundDeposit = (ids: Refundable['id'][]) =>
  verifyIfLost(server.post('/icshop/apply/refund', ids), async () => {
    const left = (await askRefundable())?.data
    return left && !left.some(({ id }) => ids.includes(id))
  })

/** The single numbers or products of a field that joins them by ",". */
export const splitByComma = (joined: string | null | undefined): string[] => (joined ? String(joined).split(',') : [])

/** The mail address that a store gives to its customers. */
export const EMAIL_PATTERN = /^[\w.-]+@[A-Za-z\d-]+(\.[A-Za-z\d-]+)*\.[A-Za-z\d]{2,6}$/
