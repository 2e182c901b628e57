import { settings } from '../settings'
import { extractRows, mapIfSuccess, NOT_APPLIED, verifyAddedIfLost, verifyIfLost } from '../shell/lost_responses'
import { type ApiResponse, errorTextOf, listOf, type RequestOptions, retryOnce, server, uri } from '../shell/server'
import { askOwnCompany, NOT_KNOWN } from '../shell/signed_in_user'
import type { Category } from '../trade/listing/category'
import type { DeliveryResult } from '../trade/payment/payment_delivery'
import type { Deposit, DepositAccount } from './deposit/record'
import type { AuctionTerms, Bid, FollowedLot, FoundLot, Lot } from './lot/record'
import { isApproved, isDraft, isInReview, isScheduled, isSentBack, type LotState } from './lot/states'
import type { Bill, DepositMovement, LogEntry } from './movements/record'
import type { AuctionOrder, GiveUpReason, ListedOrder } from './order/record'
import { isGivenUp, isUnconfirmed, type Side } from './order/states'
import type { OwnLot, RejectionReason, Valuation } from './own_lots/own_lot'
import type { LotRecordFields } from './publishing/lot_form'
import type { GoodsPicture, LotAttachment, MainPicture } from './publishing/lot_media'
import { currentOrder } from './service/choice'
import type { Contact } from './service/contact'
import { PICK_UP, VIEWING } from './service/kinds'
import type { ServiceOrder } from './service/order'

// Requests about lots, auctions, orders and services. Functions named `ask…` only load data; all others change data on
// the servers.

type Id = number | string

/** Options for the requests of a lot's screen: only the headers `Cookie` and `X-Requested-With`, without `userkey`. */
export const LOT_REQUEST_OPTIONS: RequestOptions = { header: 'ajax' }
/** Options for the requests about bids and auction orders: only the header `Cookie`, and the body encoded as a form. */
export const ORDER_REQUEST_OPTIONS: RequestOptions = { header: 'cookie', type: 'form' }

// ---- Lots ----

export const askLot = (id: Id, how?: RequestOptions) => server.get<Lot>(uri`/anon/goods/getgoods/${id}`, {}, how)
/** Loads a lot for its seller, with all fields that he can edit. */
export const askDraft = (id: Id, how?: RequestOptions) =>
  server.get<Lot & LotRecordFields>(uri`/goods/getdraft/${id}`, {}, how)
export const askTerms = (id: Id, how?: RequestOptions) =>
  server.get<AuctionTerms>(uri`/anon/goods/auction/get/pros/${id}`, {}, how)
export const askPictures = (id: Id, how?: RequestOptions) =>
  server.list<MainPicture>(uri`/anon/goods/pics/${id}`, {}, how)
export const askGoodsPictures = (id: Id) => server.list<GoodsPicture>(uri`/anon/goods/auction/pics/${id}`)
export const askAttachments = (id: Id) => server.list<LotAttachment>(uri`/anon/goods/auction/get/attachments/${id}`)
export const askMainPicture = (id: Id) => server.get<{ url_pic: string }>(uri`/anon/goods/first/pic/${id}`)
/** Loads the statistics of a lot. The entry with `id_element` 1 is the number of interested users. */
export const askLotStatistics = (id: Id) =>
  server.list<{ id_element: number; value_element: number }>(uri`/anon/goods/auction/elements/${id}`)
export const askGoodsCategories = (how?: RequestOptions) => server.list<Category>('/anon/goods/categorys', {}, how)
export const askDivisionName = (id_division: Id, how?: RequestOptions) =>
  server.get<string>(uri`/anon/user/get/division/${id_division}`, {}, how)
export const askSeller = (id_company: Id, how?: RequestOptions) =>
  server.get<{ company_name: string }>(uri`/anon/company/get/info/${id_company}`, {}, how)

/** Loads a setting of the marketplace, usually a number of minutes. `src/settings.ts` lists the ids (`…Parameter`). */
export const askAuctionParameter = (id: string, how?: RequestOptions) =>
  server.get<{ param_value: number | string }>(uri`/anon/goods/auction/bizparam/${id}`, {}, how)

/** Loads a page of seven lots, filtered by category, by name, or not at all. */
export const askLots = (catelogs: string, name: string, page_no: number) =>
  server.get<{ goods?: FoundLot[]; page_amount?: number }>(
    '/anon/goods/list/query',
    { catelogs: catelogs || undefined, name: name || undefined, page_no, page_size: 7 },
    { header: catelogs ? 'none' : 'session' },
  )

export const askFollowedLots = (currentPage: number) =>
  server.get<never, { page?: { list?: FollowedLot[]; totalPage?: number } }>('/buysaler/store/goods/page', {
    currentPage,
    pageSize: 7,
  })
export const askIsFollowed = (id: Id) => server.get<boolean>(uri`/buysaler/has/stored/goods/${id}`)
export const followLot = (id: Id, on: boolean) =>
  verifyIfLost(server.post(uri`/buysaler/${on ? 'store' : 'unstore'}/goods/${id}`), async () =>
    mapIfSuccess(await askIsFollowed(id), (followed) => !!followed === on),
  )

// ---- Bidding ----

/** Loads the bids for a lot, newest first. The response also has the user's own bidder number, as `id_auction`. */
export const askBids = (id: Id, how?: RequestOptions) =>
  server.list<Bid, { id_auction?: Id }>(uri`/anon/goods/auction/competitive/detail/${id}`, {}, how)
export const askHighest = (id: Id) => server.get<Bid | null>(uri`/anon/goods/auction/competitive/max/${id}`)
/**
 * Sends a bid. A successful response only means that the servers have received the bid; the socket reports whether it
 * was accepted. If the response is lost, this function calls `hasArrived` to check whether the servers have the bid.
 * If the user then sends the bid again, no harm is done, because the servers accept each price only once.
 */
export async function bid(
  id: Id,
  price: number | undefined,
  count: number,
  hasArrived: () => Promise<boolean>,
): Promise<ApiResponse | undefined> {
  const response = await server.post(uri`/buyers/competitive/${id}`, { price, count }, ORDER_REQUEST_OPTIONS)
  if (response?.res) return response
  return (await retryOnce(hasArrived)) ? { res: 's' } : undefined
}

export const askDeposits = () => server.list<Deposit>('/buyers/list/deposits')
/** Returns whether the platform has registered the company's deposit for a lot. */
export async function askDepositPaid(id: Id, how?: RequestOptions): Promise<ApiResponse<boolean> | undefined> {
  const response = await server.get(uri`/buyers/deposit/info/${id}`, {}, how)
  return response && { ...response, data: !!response.data }
}
export const askDepositAccount = (id: Id, how?: RequestOptions) =>
  server.get<DepositAccount>(uri`/buyers/deposit/account/${id}`, {}, how)

/**
 * Applies for the company's right to buy at auctions. Returns the company's new `id_bank_member`: -2 if the application
 * is in review, 0 or more if the company may buy.
 */
export async function applyAsBuyer(): Promise<ApiResponse<number> | undefined> {
  const response = await verifyIfLost(
    server.get<number, { id_bank_member?: Id }>('/company/apply/bankmember'),
    async () => {
      const company = await askOwnCompany()
      if (company === NOT_KNOWN) return undefined
      const id_bank_member = company ? Number(company.id_bank_member) : -1
      // -1 means that the application hasn't arrived. 0 is replaced by 1, which also means that the company may buy,
      // because `verifyIfLost` would take 0 for a missing result.
      return id_bank_member !== -1 && (id_bank_member || 1)
    },
  )
  return response && { ...response, data: response.data ?? Number(response.id_bank_member) }
}

/** Loads the company's payments and refunds of auction deposits. `askBills` loads the company's other payments. */
export const askDepositMovements = () => server.list<DepositMovement>('/trade/get/payments')
export const askBills = () => server.list<Bill>('/payment/list')
export const askDepositMovement = (id: Id) => server.get<DepositMovement>(uri`/trade/get/payment/${id}`)
export const askDepositMovementLog = (id: Id) => server.list<LogEntry>(uri`/trade/get/payment/logs/${id}`)

// ---- A seller's lots ----

/** Loads all lots of the user's company, newest first. */
export const askOwnLots = () => server.list<OwnLot, { server_time?: number }>('/goods/list/query')
const isLot = (lot: OwnLot, id: Id) => String(lot.id_goods_revision) === String(id)

/** Creates a draft that has only a name. Returns its id. */
export const createLot = (name_goods: string) =>
  verifyAddedIfLost(
    server.post<{ id: Id }>('/goods/create', { name_goods, type_goods: 3, id_company: 1 }),
    newDraftCheck(name_goods),
  )
/** Copies an unsold lot into a new draft. Returns the id of the draft. */
export const republishLot = ({ id_goods_revision: id, name_goods }: OwnLot) =>
  verifyAddedIfLost(server.post<{ id: Id }>(uri`/goods/reedit/${id}`), newDraftCheck(name_goods))
/** Options with which `verifyAddedIfLost` finds the new draft by its name if the response was lost. */
const newDraftCheck = (name: string | undefined) => ({
  duplicateKey: `lot ${name}`,
  ask: () => extractRows(askOwnLots(), (lots) => lots?.map((lot) => ({ ...lot, id: lot.id_goods_revision }))),
  matches: ({ state_goods, name_goods }: OwnLot) => isDraft(state_goods) && name_goods === name,
})

/**
 * Saves all data of a lot except its prices, which `saveTerms` saves. After a lost response, both requests can be sent
 * again without a check, because they only overwrite the stored data.
 */
export const saveDraft = (draft: LotRecordFields) => server.post('/goods/update', draft)
export const saveTerms = (id: Id, terms: LotRecordFields) => server.post(uri`/goods/auction/update/pros/${id}`, terms)

/**
 * Checks after a lost response whether a lot was submitted for review. The platform may have reviewed it already, so a
 * new approval or rejection also counts as submitted. `before`: the lot's state before the submission.
 */
export async function askIsSubmitted(id: Id, before: LotState): Promise<true | undefined | typeof NOT_APPLIED> {
  const lot = (await askDraft(id))?.data
  const state = lot?.state_goods
  const judged = (isApproved(state) || isSentBack(state)) && Number(state) !== Number(before.state_goods)
  return isInReview(state) || judged || (lot && NOT_APPLIED)
}
export const submitLot = (id: Id, before: LotState) =>
  verifyIfLost(server.post(uri`/goods/submission/${id}`), () => askIsSubmitted(id, before))

/**
 * Checks after a lost response whether the request for a valuation has arrived. A finished valuation proves it, too.
 * `before`: the lot's state before the request.
 */
export async function askValuationRequested(id: Id, before: LotState): Promise<true | undefined | typeof NOT_APPLIED> {
  const lot = (await askDraft(id))?.data
  const flag = Number(lot?.flag_evaluate)
  return flag === 1 || (flag === 2 && flag !== Number(before.flag_evaluate)) || (lot && NOT_APPLIED)
}
export const requestValuation = (id: Id, before: LotState) =>
  verifyIfLost(server.post(uri`/goods/evaluate/${id}`), () => askValuationRequested(id, before))
export const askValuation = (id: Id) => server.get<Valuation>(uri`/goods/evaluate/${id}`)
export const askRejectionReasons = (id: Id) => server.get<RejectionReason[]>(uri`/goods/rejectdetail/${id}`)

/** Withdraws a lot from its review (`submission`) or valuation (`evaluate`). The lot becomes a draft again. */
export const withdrawLot = (id: Id, from: 'submission' | 'evaluate') =>
  verifyIfLost(server.post(uri`/goods/revoke/${from}/${id}`), async () => {
    const isWithdrawn = (lot: OwnLot) => isLot(lot, id) && isDraft(lot.state_goods) && !Number(lot.flag_evaluate)
    return mapIfSuccess(await askOwnLots(), (lots) => listOf(lots).some(isWithdrawn))
  })
export const deleteLot = (id: Id) =>
  verifyIfLost(server.post(uri`/goods/del/draft/${id}`), async () =>
    isGone(await askOwnLots(), (lot) => isLot(lot, id)),
  )
/** Loads the auction durations that a seller can choose, in minutes. */
export const askDurations = () =>
  server.list<{ param_name: string; param_value: number | string }>('/goods/auction/bizparams', {
    id_parent: settings.shelfDurationsParameter,
  })
export const scheduleAuction = (id: Id, ltm_auction_start: number, ltm_auction_end: number) =>
  verifyIfLost(
    server.post(uri`/goods/puton/${id}?timer=0`, { ltm_put_on: null, ltm_auction_start, ltm_auction_end }),
    async () => {
      const response = await askLot(id) // refused if the lot isn't scheduled
      const lot = response?.data
      return response && isScheduled(lot?.state_goods) && Number(lot?.ltm_auction_start) === ltm_auction_start
    },
  )

// ---- Pictures and documents of a lot ----

/** URL path for uploading main picture number `index`. Exported for the cropper, which does the upload itself. */
export const mainPicturePath = (id: Id, index: number) => uri`/goods/pic/${id}/${index}`
/**
 * Uploads main picture number `index` of a lot. `before`: the URL of the former picture with this number, or an empty
 * string. If the response is lost, a different URL under this number proves that the upload worked.
 */
export const sendMainPicture = (id: Id, index: number, picture: File, before: string) =>
  verifyIfLost(
    server.upload<unknown, { error_type?: string }>(mainPicturePath(id, index), 'goods_img', picture),
    async () =>
      mapIfSuccess(await askPictures(id), (all) =>
        listOf(all).some((one) => Number(one.index) === index && one.url_pic !== before),
      ),
  )
export const sendGoodsPicture = (id: Id, index: number, picture: File, before: string) =>
  verifyIfLost(server.upload(uri`/goods/auction/attachment/pic/${id}/${index}`, 'attachment_img', picture), async () =>
    mapIfSuccess(await askGoodsPictures(id), (all) =>
      listOf(all).some((one) => Number(one.index_pic) === index && one.url_pic !== before),
    ),
  )
export const deleteMainPicture = (id: Id, index: number) =>
  verifyIfLost(server.post(uri`/goods/delpic/${id}/${index}`, {}), async () =>
    isGone(await askPictures(id), (one) => Number(one.index) === index),
  )
export const deleteGoodsPicture = (id: Id, index: number) =>
  verifyIfLost(server.post(uri`/goods/auction/del/attachment/pic/${id}/${index}`, {}), async () =>
    isGone(await askGoodsPictures(id), (one) => Number(one.index_pic) === index),
  )
/**
 * Uploads a document for a lot. `before`: how many documents the lot had before. If the response is lost, a higher
 * number proves that the upload worked.
 */
export const sendAttachment = (id: Id, paper: File, before: number) =>
  verifyIfLost(server.upload(uri`/goods/auction/attachment/${id}?is_app=Y`, 'attachment_xls', paper), async () =>
    mapIfSuccess(await askAttachments(id), (all) => listOf(all).length > before),
  )
export const deleteAttachment = (id: Id, { md5_file, name_file }: LotAttachment) =>
  verifyIfLost(server.post(uri`/goods/auction/attachment/del/${id}`, { md5_file, name_file }), async () =>
    isGone(await askAttachments(id), (one) => one.md5_file === md5_file && one.name_file === name_file),
  )

/** Checks after a deletion that no record in the loaded list matches. Returns undefined if loading has failed. */
const isGone = <T>(response: ApiResponse<T[]> | undefined, matches: (one: T) => boolean) =>
  mapIfSuccess(response, (all) => !listOf(all).some(matches))

// ---- Orders ----

export const askAuctionOrder = (id_order: Id) =>
  server.get<AuctionOrder | null>(uri`/trade/get/order/${id_order}`, {}, ORDER_REQUEST_OPTIONS)
/**
 * Changes the state of an order. If the response is lost, loads the order: the change has worked if the order's state
 * code (`state_flow`) is one of `states`.
 */
const changeOrderState = (path: string, id_order: Id, states: number[], more = {}) =>
  verifyIfLost(server.post(path, { id_order, ...more }, ORDER_REQUEST_OPTIONS), async () =>
    mapIfSuccess(await askAuctionOrder(id_order), (order) => states.includes(Number(order?.state_flow))),
  )

/** Loads the order that the sale of a lot has created. */
export const askOrderOfLot = (id: Id) => server.get<{ id_order: Id }>(uri`/buysaler/get/order/goods/${id}`)
export const askAuctionOrders = (side: Side) =>
  server.list<ListedOrder>(side === 'buyer' ? '/buyers/list/order' : '/saler/order/list/query')
/** Loads the company with which the user trades. `hidden`: loads only a masked name, for unconfirmed orders. */
export const askCounterpart = (id_company: Id, hidden: boolean) =>
  server.get<{ company_name?: string }>(uri`/buysaler/${hidden ? 'fuzzyinfo' : 'info'}/${id_company}`)
export const askGiveUpReasons = () => server.list<GiveUpReason>('/trade/giveup/reason/meta')

/**
 * Confirms the purchase of a lot after the buyer has paid the consulting fee. Returns true if the purchase is confirmed
 * (perhaps by another device), false if a request failed and this function must be called again, or an object if the
 * servers refused. `forGood`: the order can no longer be confirmed, for example after its deadline.
 */
export async function confirmWon(
  id_order: Id,
  checkSuccess: (response: ApiResponse | undefined) => boolean,
): Promise<DeliveryResult> {
  const order = await askAuctionOrder(id_order)
  if (!checkSuccess(order)) return false
  const state = order?.data?.state_flow
  if (!isUnconfirmed(state) && !isGivenUp(state)) return true
  const response = await changeOrderState('/buyers/order/confirm', id_order, [2])
  if (response?.res !== 'f') return checkSuccess(response)
  const now = (await askAuctionOrder(id_order))?.data
  return { refused: errorTextOf(response), forGood: !!now && !isUnconfirmed(now.state_flow) }
}
export const giveUp = (id_order: Id, id_giveup_reason: Id) =>
  changeOrderState('/buyers/order/giveup', id_order, [10], { id_giveup_reason })
/**
 * The buyer confirms that he has paid and received the goods. The order's state becomes 3 (the seller must confirm the
 * payment), and 4 (completed) once the seller has confirmed.
 */
export const confirmGoodsReceived = (id_order: Id) => changeOrderState('/buyers/order/deal/done', id_order, [3, 4])
export const confirmPaymentReceived = (id_order: Id) => changeOrderState('/saler/order/deal/done', id_order, [4])
export const disputeOrder = (side: Side, id_order: Id, reason: string) =>
  side === 'buyer'
    ? changeOrderState('/buyers/feedback/order', id_order, [5], { reason })
    : changeOrderState('/saler/feedback/order', id_order, [6], { reason })
export const withdrawDispute = (side: Side, id_order: Id) =>
  side === 'buyer'
    ? changeOrderState(uri`/buyers/order/${id_order}/confirm`, id_order, [2])
    : changeOrderState('/saler/cancelfeedback/order', id_order, [3])

// ---- Services ----

export const askServiceNames = () =>
  server.list<{ id_serv: number; name_serv: string }>('/serv/list', { group: 0, id: 0 })
/** Loads the prices of a service, in fen. The one with `type_calc` 1 is the current price. */
export const askServicePrices = (id_serv: number) =>
  server.list<{ type_calc: number; price: number }>(uri`/serv/prices/${id_serv}`)
export const askService = (id: Id) => server.get<ServiceOrder>(uri`/serv/${id}/order`)
/** Loads the services that the user has ordered for a lot. `group` 1: only viewings. `group` 2: only pick-ups. */
export const askServices = (lot: Id, group: 1 | 2) => server.list<ServiceOrder>(uri`/serv/order/${lot}`, { group })
/** Loads all services that the user has ordered, as a single page. */
export const askOwnServices = () =>
  server.get<{ list?: ServiceOrder[]; totalPage: number }>('/serv/order/list', { currentPage: 1, pageSize: 10_000 })
/** Asks WeChat Pay, through the servers, whether a service has been paid. */
export const askServicePaid = (out_trade_no: Id) =>
  server.get<Pick<ServiceOrder, 'pay_flag' | 'id_serv'>>('/wechatpay/query', { out_trade_no, type: 'APP' })

/** Returns the user's current service order for a lot, or false if there is none or its kind isn't `id_serv`. */
const findCurrentService = async (lot: Id, id_serv: number) =>
  mapIfSuccess(await askServices(lot, id_serv === PICK_UP ? 2 : 1), (all) => {
    const now = currentOrder(listOf(all))
    return !!now && Number(now.id_serv) === id_serv && now
  })
export const addService = (id_serv: number, order_ref: Id, id_contact: Id) =>
  verifyIfLost(server.post<ServiceOrder>('/serv/order/add', { id_serv, order_ref, id_contact, type_pay: 2 }), () =>
    findCurrentService(order_ref, id_serv),
  )
/** Changes the kind of a service that the user has ordered but not paid yet. */
export const changeServiceKind = (service: ServiceOrder, id_serv: number, how?: RequestOptions) =>
  verifyIfLost(server.post<ServiceOrder>('/serv/order/update', { ...service, id_serv }, how), () =>
    findCurrentService(service.order_ref!, id_serv),
  )
/**
 * Changes a service order to a viewing of the lot. If the order is already paid, the servers create a new order for the
 * viewing and return it.
 */
export const changeServiceToViewing = ({ id_serv_order, order_ref }: ServiceOrder, how?: RequestOptions) =>
  verifyIfLost(server.post<ServiceOrder>(uri`/serv/order/${id_serv_order}/${VIEWING}/change`, undefined, how), () =>
    findCurrentService(order_ref!, VIEWING),
  )
export const deleteService = (id_serv_order: Id) =>
  verifyIfLost(server.post(uri`/serv/order/${id_serv_order}/delete`, { id_serv_order }), async () => {
    const isThisOrder = (one: ServiceOrder) => String(one.id_serv_order) === String(id_serv_order)
    return mapIfSuccess(await askOwnServices(), (page) => !listOf(page?.list).some(isThisOrder))
  })

// ---- Contacts: people whom the platform calls about a service ----

export const askContacts = () => server.list<Contact>('/contact/list')
export const askDefaultContact = () => server.get<Contact | null>('/contact/default')
/** Loads a contact. If the contact was deleted, the request succeeds without data. */
export const askContact = (id: Id) => server.get<Contact | null>(uri`/contact/query/${id}`)

type ContactData = Omit<Contact, 'id_contact'>
const isSame = (one: ContactData, other: ContactData) =>
  (['name', 'sex', 'phone', 'email'] as const).every((name) => String(one[name]) === String(other[name]))
const isDefault = ({ is_default }: ContactData) => Number(is_default) === 1
/**
 * Adds a contact. After a lost response, the new contact is found by all its fields except `is_default`, because the
 * servers always make the first contact the default.
 */
export const addContact = (contact: ContactData) =>
  verifyIfLost(server.post('/contact/add', contact), async () =>
    mapIfSuccess(await askContacts(), (all) => listOf(all).some((one) => isSame(one, contact))),
  )
export const changeContact = (contact: Contact) =>
  verifyIfLost(server.post('/contact/update', { ...contact }), async () =>
    mapIfSuccess(
      await askContact(contact.id_contact),
      (now) => !!now && isSame(now, contact) && isDefault(now) === isDefault(contact),
    ),
  )
export const deleteContact = (id: Id) =>
  verifyIfLost(server.post(uri`/contact/del/${id}`), async () =>
    mapIfSuccess(await askContact(id), (contact) => !contact),
  )
export const chooseContact = (id_serv_order: Id, id_contact: Id) =>
  verifyIfLost(server.post<ServiceOrder>('/serv/order/update', { id_contact, id_serv_order }), async () =>
    mapIfSuccess(
      await askService(id_serv_order),
      (service) => !!service && String(service.id_contact) === String(id_contact) && service,
    ),
  )
