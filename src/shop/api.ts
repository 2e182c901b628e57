import { orArrived, tells } from '../shell/changes'
import { type Answer, at, insist, type Options, server } from '../shell/server'
import { type Known, known } from '../shell/who'
import { type FeePayment, orderStoreFee } from '../trade/payment/api'
import { arrived, WAITS } from '../trade/payment/paid'
import { askStorePictures } from '../trade/store/api'
import { isOpen } from '../trade/store/state'
import type { Store, StorePicture } from '../trade/store/store'
import { type Coupon, type CouponKind, isUsed } from './coupons/coupon'
import { type Deduction, type Entry, type Held, ledgerOf, type Refundable, type TopUp } from './deposit/ledger'
import type { Fee } from './opening/packages'

// What a company asks about its own store. `ask…` only reads; everything else changes something.

type Id = number | string

/**
 * The store of who is signed in; none in `data`: his company has none. As long as one is paid for that isn't open yet,
 * nobody is offered what he has just paid for: that is a refusal.
 */
export async function askStoreOrWhy(how?: Options): Promise<Answer<Store | null> | undefined> {
  const paid = await arrived('storePackage')
  const answer = await insist(() => server.get<Store | null>('/icshop/info', {}, how))
  const waits = paid === false && answer?.res === 's' && !isOpen(answer.data)
  return waits ? { res: 'f', msg: WAITS } : answer
}

/** The same for taps; `null`: there is none. To tell why it can't be had: `askStore((answer) => screen.took(answer))`. */
export async function askStore(
  took = (answer: Answer | undefined) => answer?.res === 's',
): Promise<Known<Store | null>> {
  const answer = await askStoreOrWhy()
  return known(took(answer) ? answer : undefined, ({ data }) => data ?? null)
}

/** Gives a company what its store may do, once that has been paid for. */
export const flushRole = () => server.get('/icshop/flushrole')

// ---- What stands in it ----

type Written = Partial<Store>

/** For `orArrived`: whether the store has these texts by now. */
const storeSays = (written: Written) => async () =>
  tells(await server.get<Store | null>('/icshop/info'), (store) => {
    const names = ['name', 'tel', 'wechat', 'qq', 'email', 'web_site', 'products', 'addr_shop', 'desc_shop'] as const
    return !!store && names.every((name) => written[name] === undefined || written[name] === store[name])
  })
export const createStore = (written: Written) => orArrived(server.post('/icshop/create', written), storeSays(written))
/** The whole record goes back. */
export const updateStore = (written: Written) => orArrived(server.post('/icshop/update', written), storeSays(written))

/** Whether a place of the store's pictures holds one; nothing when nobody tells. */
async function holds(id_company: Id, slot: number): Promise<boolean | undefined> {
  const answer: Answer<StorePicture[]> | undefined = await askStorePictures(id_company)
  return answer?.res === 's' ? answer.data?.some(({ index_pic }) => Number(index_pic) === slot) : undefined
}
/** Into a place that is free: whatever stands in it then has arrived. */
export const sendPicture = (id_company: Id, slot: number, picture: File, time = ''): Promise<Answer | undefined> =>
  orArrived(
    server.upload(time ? at`/icshop/pic/${slot}?time=${time}` : at`/icshop/pic/${slot}`, 'shop_img', picture),
    () => holds(id_company, slot),
    undefined,
    { same: `store picture ${slot} ${picture.size}` },
  )
export const deletePicture = (id_company: Id, slot: number) =>
  orArrived(server.post(at`/icshop/delpic/${slot}`), async () => (await holds(id_company, slot)) === false)

// ---- What the platform sells to it ----

export const askPackages = () => server.list<Fee>('/icshop/fees/shop')
export const askDepositFees = () => server.list<Fee>('/icshop/fees/deposit')

/** The bill for a package. When a coupon has paid it, the store is open for longer than before, until `ltm_expire`. */
export const orderPackage = (id: Fee['id'], ltm_expire: number) =>
  orArrived(
    orderStoreFee(id),
    async (before) =>
      tells(await server.get<Store | null>('/icshop/info'), (store): FeePayment | false => {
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
export const changeCoupon = (id: Coupon['id']) =>
  orArrived(server.post(at`/icticket/change/money/${id}`), async () =>
    (await askCoupons())?.data?.some((coupon) => coupon.id === id && isUsed(coupon)),
  )

// ---- The deposit that it keeps with the platform ----

/** What has just been paid in stands in it, and in the ledger. */
export async function askDeposit() {
  await arrived('storeDeposit')
  return server.get<Held | null>('/icshop/deposit')
}
/** Both halves or none: half a ledger would look whole. */
export async function askLedger(): Promise<Answer<Entry[]> | undefined> {
  await arrived('storeDeposit')
  const taken = await server.list<Deduction>('/icshop/deposit/cut')
  if (taken?.res !== 's') return taken && { ...taken, data: undefined }
  const paid = await server.list<TopUp>('/icshop/deposit/logs')
  return paid && { ...paid, data: paid.data && ledgerOf(taken.data ?? [], paid.data) }
}
export const askRefundable = () => server.list<Refundable>('/icshop/can/refund')
/** What has been asked back is no longer in the list. */
export const refundDeposit = (ids: Refundable['id'][]) =>
  orArrived(server.post('/icshop/apply/refund', ids), async () => {
    const left = (await askRefundable())?.data
    return left && !left.some(({ id }) => ids.includes(id))
  })

/** The single numbers or products of a field that joins them by ",". */
export const severalOf = (joined: string | null | undefined): string[] => (joined ? String(joined).split(',') : [])

/** The mail address that a store gives to its customers. */
export const MAIL = /^[\w.-]+@[A-Za-z\d-]+(\.[A-Za-z\d-]+)*\.[A-Za-z\d]{2,6}$/
