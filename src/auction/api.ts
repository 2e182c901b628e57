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

// What is asked about lots, their auctions, orders and services. `ask…` only reads; everything else changes something.

type Id = number | string

/** How a lot's own screen asks, and how everything about an order is asked for and sent. */
export const LOT_REQUEST_OPTIONS: RequestOptions = { header: 'ajax' }
export const ORDER_REQUEST_OPTIONS: RequestOptions = { header: 'cookie', type: 'form' }

// ---- Lots ----

export const askLot = (id: Id, how?: RequestOptions) => server.get<Lot>(uri`/anon/goods/getgoods/${id}`, {}, how)
/** As its seller writes it. */
export const askDraft = (id: Id, how?: RequestOptions) =>
  server.get<Lot & LotRecordFields>(uri`/goods/getdraft/${id}`, {}, how)
export const askTerms = (id: Id, how?: RequestOptions) =>
  server.get<AuctionTerms>(uri`/anon/goods/auction/get/pros/${id}`, {}, how)
export const askPictures = (id: Id, how?: RequestOptions) =>
  server.list<MainPicture>(uri`/anon/goods/pics/${id}`, {}, how)
export const askGoodsPictures = (id: Id) => server.list<GoodsPicture>(uri`/anon/goods/auction/pics/${id}`)
export const askAttachments = (id: Id) => server.list<LotAttachment>(uri`/anon/goods/auction/get/attachments/${id}`)
export const askMainPicture = (id: Id) => server.get<{ url_pic: string }>(uri`/anon/goods/first/pic/${id}`)
/** How many people it has interested is element 1. */
export const askLotStatistics = (id: Id) =>
  server.list<{ id_element: number; value_element: number }>(uri`/anon/goods/auction/elements/${id}`)
export const askGoodsCategories = (how?: RequestOptions) => server.list<Category>('/anon/goods/categorys', {}, how)
export const askDivisionName = (id_division: Id, how?: RequestOptions) =>
  server.get<string>(uri`/anon/user/get/division/${id_division}`, {}, how)
export const askSeller = (id_company: Id, how?: RequestOptions) =>
  server.get<{ company_name: string }>(uri`/anon/company/get/info/${id_company}`, {}, how)

/** A figure that the marketplace has settled, by the parameter's id; often minutes. */
export const askAuctionParameter = (id: string, how?: RequestOptions) =>
  server.get<{ param_value: number | string }>(uri`/anon/goods/auction/bizparam/${id}`, {}, how)

/** Seven at a time: those in a category, of a name, or all. */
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
/** Or no longer. */
export const followLot = (id: Id, on: boolean) =>
  verifyIfLost(server.post(uri`/buysaler/${on ? 'store' : 'unstore'}/goods/${id}`), async () =>
    mapIfSuccess(await askIsFollowed(id), (followed) => !!followed === on),
  )

// ---- Bidding ----

/** The newest first; `id_auction` is the number under which the user bids. */
export const askBids = (id: Id, how?: RequestOptions) =>
  server.list<Bid, { id_auction?: Id }>(uri`/anon/goods/auction/competitive/detail/${id}`, {}, how)
export const askHighest = (id: Id) => server.get<Bid | null>(uri`/anon/goods/auction/competitive/max/${id}`)
/**
 * Whether it stands, everybody hears; `arrived` asks for that when no answer came. It goes out at every tap, and never waits
 * for what has become of the last one: the same price can't count twice.
 */
export async function bid(
  id: Id,
  price: number | undefined,
  count: number,
  arrived: () => Promise<boolean>,
): Promise<ApiResponse | undefined> {
  const response = await server.post(uri`/buyers/competitive/${id}`, { price, count }, ORDER_REQUEST_OPTIONS)
  if (response?.res) return response
  return (await retryOnce(arrived)) ? { res: 's' } : undefined
}

export const askDeposits = () => server.list<Deposit>('/buyers/list/deposits')
/** Whether the user's has been found. */
export async function askDepositPaid(id: Id, how?: RequestOptions): Promise<ApiResponse<boolean> | undefined> {
  const response = await server.get(uri`/buyers/deposit/info/${id}`, {}, how)
  return response && { ...response, data: !!response.data }
}
export const askDepositAccount = (id: Id, how?: RequestOptions) =>
  server.get<DepositAccount>(uri`/buyers/deposit/account/${id}`, {}, how)

/** The company asks to be let in as a buyer. Gives where that stands, as its `id_bank_member` does. */
export async function applyAsBuyer(): Promise<ApiResponse<number> | undefined> {
  const response = await verifyIfLost(
    server.get<number, { id_bank_member?: Id }>('/company/apply/bankmember'),
    async () => {
      const company = await askOwnCompany()
      if (company === NOT_KNOWN) return undefined
      const standing = company ? Number(company.id_bank_member) : -1
      return standing !== -1 && (standing || 1) // it can be 0, and a text
    },
  )
  return response && { ...response, data: response.data ?? Number(response.id_bank_member) }
}

/** What the company has moved: deposits, and all else. */
export const askDepositMovements = () => server.list<DepositMovement>('/trade/get/payments')
export const askBills = () => server.list<Bill>('/payment/list')
export const askDepositMovement = (id: Id) => server.get<DepositMovement>(uri`/trade/get/payment/${id}`)
export const askDepositMovementLog = (id: Id) => server.list<LogEntry>(uri`/trade/get/payment/logs/${id}`)

// ---- A seller's lots ----

/** All of them, the newest first. */
export const askOwnLots = () => server.list<OwnLot, { server_time?: number }>('/goods/list/query')
const isLot = (lot: OwnLot, id: Id) => String(lot.id_goods_revision) === String(id)

/** A lot begins with its name. Gives its id. */
export const createLot = (name_goods: string) =>
  verifyAddedIfLost(
    server.post<{ id: Id }>('/goods/create', { name_goods, type_goods: 3, id_company: 1 }),
    draftOf(name_goods),
  )
/** Writes one anew that nobody has bought. Gives the id of the new one. */
export const republishLot = ({ id_goods_revision: id, name_goods }: OwnLot) =>
  verifyAddedIfLost(server.post<{ id: Id }>(uri`/goods/reedit/${id}`), draftOf(name_goods))
/** For `verifyAddedIfLost`: the draft of this name that has come since. */
const draftOf = (name: string | undefined) => ({
  duplicateKey: `lot ${name}`,
  ask: () => extractRows(askOwnLots(), (lots) => lots?.map((lot) => ({ ...lot, id: lot.id_goods_revision }))),
  matches: ({ state_goods, name_goods }: OwnLot) => isDraft(state_goods) && name_goods === name,
})

/** A lot is kept in two halves. Sent twice, each says the same once more. */
export const saveDraft = (draft: LotRecordFields) => server.post('/goods/update', draft)
export const saveTerms = (id: Id, terms: LotRecordFields) => server.post(uri`/goods/auction/update/pros/${id}`, terms)

/** Whether a lot has been handed in for review. That may have ended when somebody looks; `before` is how it stood. */
export async function askIsSubmitted(id: Id, before: LotState): Promise<true | undefined | typeof NOT_APPLIED> {
  const lot = (await askDraft(id))?.data
  const state = lot?.state_goods
  const judged = (isApproved(state) || isSentBack(state)) && Number(state) !== Number(before.state_goods)
  return isInReview(state) || judged || (lot && NOT_APPLIED)
}
export const submitLot = (id: Id, before: LotState) =>
  verifyIfLost(server.post(uri`/goods/submission/${id}`), () => askIsSubmitted(id, before))

/** The same of a valuation. */
export async function askValuationRequested(id: Id, before: LotState): Promise<true | undefined | typeof NOT_APPLIED> {
  const lot = (await askDraft(id))?.data
  const flag = Number(lot?.flag_evaluate)
  return flag === 1 || (flag === 2 && flag !== Number(before.flag_evaluate)) || (lot && NOT_APPLIED)
}
export const requestValuation = (id: Id, before: LotState) =>
  verifyIfLost(server.post(uri`/goods/evaluate/${id}`), () => askValuationRequested(id, before))
export const askValuation = (id: Id) => server.get<Valuation>(uri`/goods/evaluate/${id}`)
/** Why it was sent back. */
export const askRejectionReasons = (id: Id) => server.get<RejectionReason[]>(uri`/goods/rejectdetail/${id}`)

/** Takes a lot back before anybody has judged it: from its review, or from its valuation. */
export const withdrawLot = (id: Id, from: 'submission' | 'evaluate') =>
  verifyIfLost(server.post(uri`/goods/revoke/${from}/${id}`), async () => {
    const taken = (lot: OwnLot) => isLot(lot, id) && isDraft(lot.state_goods) && !Number(lot.flag_evaluate)
    return mapIfSuccess(await askOwnLots(), (lots) => listOf(lots).some(taken))
  })
export const deleteLot = (id: Id) =>
  verifyIfLost(server.post(uri`/goods/del/draft/${id}`), async () =>
    isGone(await askOwnLots(), (lot) => isLot(lot, id)),
  )
/** How long bidding may last. */
export const askDurations = () =>
  server.list<{ param_name: string; param_value: number | string }>('/goods/auction/bizparams', {
    id_parent: settings.shelfDurationsParameter,
  })
export const scheduleAuction = (id: Id, ltm_auction_start: number, ltm_auction_end: number) =>
  verifyIfLost(
    server.post(uri`/goods/puton/${id}?timer=0`, { ltm_put_on: null, ltm_auction_start, ltm_auction_end }),
    async () => {
      const response = await askLot(id) // refused as long as it isn't there
      const lot = response?.data
      return response && isScheduled(lot?.state_goods) && Number(lot?.ltm_auction_start) === ltm_auction_start
    },
  )

// ---- What a seller shows of a lot ----

/** Under which the main picture can be sent from elsewhere too. */
export const mainPicturePath = (id: Id, index: number) => uri`/goods/pic/${id}/${index}`
/** Into a place in which `before` stands. */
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
/** `before`: how many there were. */
export const sendAttachment = (id: Id, paper: File, before: number) =>
  verifyIfLost(server.upload(uri`/goods/auction/attachment/${id}?is_app=Y`, 'attachment_xls', paper), async () =>
    mapIfSuccess(await askAttachments(id), (all) => listOf(all).length > before),
  )
export const deleteAttachment = (id: Id, { md5_file, name_file }: LotAttachment) =>
  verifyIfLost(server.post(uri`/goods/auction/attachment/del/${id}`, { md5_file, name_file }), async () =>
    isGone(await askAttachments(id), (one) => one.md5_file === md5_file && one.name_file === name_file),
  )

/** Whether a list no longer holds something. */
const isGone = <T>(response: ApiResponse<T[]> | undefined, is: (one: T) => boolean) =>
  mapIfSuccess(response, (all) => !listOf(all).some(is))

// ---- Orders ----

export const askAuctionOrder = (id_order: Id) =>
  server.get<AuctionOrder | null>(uri`/trade/get/order/${id_order}`, {}, ORDER_REQUEST_OPTIONS)
/** Sends a step, and finds out whether it was taken when no answer came: the order stands in one of these states then. */
const step = (path: string, id_order: Id, states: number[], more = {}) =>
  verifyIfLost(server.post(path, { id_order, ...more }, ORDER_REQUEST_OPTIONS), async () =>
    mapIfSuccess(await askAuctionOrder(id_order), (order) => states.includes(Number(order?.state_flow))),
  )

/** The order that came of a lot. */
export const askOrderOfLot = (id: Id) => server.get<{ id_order: Id }>(uri`/buysaler/get/order/goods/${id}`)
export const askAuctionOrders = (side: Side) =>
  server.list<ListedOrder>(side === 'buyer' ? '/buyers/list/order' : '/saler/order/list/query')
/** Who stands on the other side. Until the buyer has confirmed, it is `hidden` from him. */
export const askCounterpart = (id_company: Id, hidden: boolean) =>
  server.get<{ company_name?: string }>(uri`/buysaler/${hidden ? 'fuzzyinfo' : 'info'}/${id_company}`)
export const askGiveUpReasons = () => server.list<GiveUpReason>('/trade/giveup/reason/meta')

/**
 * The buyer stands by what he has won, now that his fee is paid; unless he has done so already, perhaps on another device.
 * False while that can't be known, which `checkSuccess` tells; or why it is refused: for good once his deadline has passed.
 */
export async function confirmWon(
  id_order: Id,
  checkSuccess: (response: ApiResponse | undefined) => boolean,
): Promise<DeliveryResult> {
  const order = await askAuctionOrder(id_order)
  if (!checkSuccess(order)) return false
  const state = order?.data?.state_flow
  if (!isUnconfirmed(state) && !isGivenUp(state)) return true
  const response = await step('/buyers/order/confirm', id_order, [2])
  if (response?.res !== 'f') return checkSuccess(response)
  const now = (await askAuctionOrder(id_order))?.data
  return { refused: errorTextOf(response), forGood: !!now && !isUnconfirmed(now.state_flow) }
}
export const giveUp = (id_order: Id, id_giveup_reason: Id) =>
  step('/buyers/order/giveup', id_order, [10], { id_giveup_reason })
/** The buyer has paid and fetched his goods. */
export const confirmGoodsReceived = (id_order: Id) => step('/buyers/order/deal/done', id_order, [3, 4])
/** The seller has his money. */
export const confirmPaymentReceived = (id_order: Id) => step('/saler/order/deal/done', id_order, [4])
export const disputeOrder = (side: Side, id_order: Id, reason: string) =>
  side === 'buyer'
    ? step('/buyers/feedback/order', id_order, [5], { reason })
    : step('/saler/feedback/order', id_order, [6], { reason })
export const withdrawDispute = (side: Side, id_order: Id) =>
  side === 'buyer'
    ? step(uri`/buyers/order/${id_order}/confirm`, id_order, [2])
    : step('/saler/cancelfeedback/order', id_order, [3])

// ---- Services ----

/** What the servers call each service. */
export const askServiceNames = () =>
  server.list<{ id_serv: number; name_serv: string }>('/serv/list', { group: 0, id: 0 })
/** In fen. Of several prices, the first kind is the one that holds now. */
export const askServicePrices = (id_serv: number) =>
  server.list<{ type_calc: number; price: number }>(uri`/serv/prices/${id_serv}`)
export const askService = (id: Id) => server.get<ServiceOrder>(uri`/serv/${id}/order`)
/** The viewings of a lot (1), or its pick-ups (2), that the user has ordered. */
export const askServices = (lot: Id, group: 1 | 2) => server.list<ServiceOrder>(uri`/serv/order/${lot}`, { group })
/** All that the user has ordered, in one page. */
export const askOwnServices = () =>
  server.get<{ list?: ServiceOrder[]; totalPage: number }>('/serv/order/list', { currentPage: 1, pageSize: 10_000 })
/** Whether a service has been paid. */
export const askServicePaid = (out_trade_no: Id) =>
  server.get<Pick<ServiceOrder, 'pay_flag' | 'id_serv'>>('/wechatpay/query', { out_trade_no, type: 'APP' })

/** The service at a lot that counts, when it is of this kind. */
const current = async (lot: Id, id_serv: number) =>
  mapIfSuccess(await askServices(lot, id_serv === PICK_UP ? 2 : 1), (all) => {
    const now = currentOrder(listOf(all))
    return !!now && Number(now.id_serv) === id_serv && now
  })
export const addService = (id_serv: number, order_ref: Id, id_contact: Id) =>
  verifyIfLost(server.post<ServiceOrder>('/serv/order/add', { id_serv, order_ref, id_contact, type_pay: 2 }), () =>
    current(order_ref, id_serv),
  )
/** Of what isn't paid yet. */
export const changeServiceKind = (service: ServiceOrder, id_serv: number, how?: RequestOptions) =>
  verifyIfLost(server.post<ServiceOrder>('/serv/order/update', { ...service, id_serv }, how), () =>
    current(service.order_ref!, id_serv),
  )
/** Also of what is paid: the order to go on with is another one then. */
export const changeServiceToViewing = ({ id_serv_order, order_ref }: ServiceOrder, how?: RequestOptions) =>
  verifyIfLost(server.post<ServiceOrder>(uri`/serv/order/${id_serv_order}/${VIEWING}/change`, undefined, how), () =>
    current(order_ref!, VIEWING),
  )
export const deleteService = (id_serv_order: Id) =>
  verifyIfLost(server.post(uri`/serv/order/${id_serv_order}/delete`, { id_serv_order }), async () => {
    const isIt = (one: ServiceOrder) => String(one.id_serv_order) === String(id_serv_order)
    return mapIfSuccess(await askOwnServices(), (page) => !listOf(page?.list).some(isIt))
  })

// ---- Whom the platform speaks to about a service ----

export const askContacts = () => server.list<Contact>('/contact/list')
export const askDefaultContact = () => server.get<Contact | null>('/contact/default')
/** None once it has been deleted. */
export const askContact = (id: Id) => server.get<Contact | null>(uri`/contact/query/${id}`)

type Written = Omit<Contact, 'id_contact'>
const isSame = (one: Written, other: Written) =>
  (['name', 'sex', 'phone', 'email'] as const).every((name) => String(one[name]) === String(other[name]))
const isDefault = ({ is_default }: Written) => Number(is_default) === 1
/** The first one is the default contact, whatever is sent. */
export const addContact = (contact: Written) =>
  verifyIfLost(server.post('/contact/add', contact), async () =>
    mapIfSuccess(await askContacts(), (all) => listOf(all).some((one) => isSame(one, contact))),
  )
/** Sent twice, it says the same once more. */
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
