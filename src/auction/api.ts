import { settings } from '../settings'
import { NOT_ARRIVED, orAdded, orArrived, rowsOf, tells } from '../shell/changes'
import { type Answer, at, insist, listOf, type Options, reasonOf, server } from '../shell/server'
import { askCompany, unknown } from '../shell/who'
import type { Category } from '../trade/listing/category'
import type { Delivered } from '../trade/payment/paid'
import type { Deposit, DepositAccount } from './deposit/record'
import type { Bill, Flow, LogEntry } from './flows/record'
import type { Bid, Follow, Found, Lot, Terms } from './lot/record'
import { isApproved, isDraft, isInReview, isOnShelf, isSentBack, type Standing } from './lot/states'
import type { AuctionOrder, GiveUpReason, ListedOrder } from './order/record'
import { isGivenUp, isWon, type Side } from './order/states'
import type { Publication, Reason, Valuation } from './publications/publication'
import type { MainPicture, Paper, Sample } from './publishing/shown'
import type { Half } from './publishing/written'
import { currentOf } from './service/choice'
import type { Contact } from './service/contact'
import { PICK_UP, VIEWING } from './service/kinds'
import type { ServiceOrder } from './service/order'

// What is asked about lots, their auctions, orders and services. `ask…` only reads; everything else changes something.

type Id = number | string

/** How a lot's own screen asks, and how everything about an order is asked for and sent. */
export const AJAX: Options = { header: 'ajax' }
export const FORM: Options = { header: 'cookie', type: 'form' }

// ---- Lots ----

export const askLot = (id: Id, how?: Options) => server.get<Lot>(at`/anon/goods/getgoods/${id}`, {}, how)
/** As its seller writes it. */
export const askDraft = (id: Id, how?: Options) => server.get<Lot & Half>(at`/goods/getdraft/${id}`, {}, how)
export const askTerms = (id: Id, how?: Options) => server.get<Terms>(at`/anon/goods/auction/get/pros/${id}`, {}, how)
export const askPictures = (id: Id, how?: Options) => server.list<MainPicture>(at`/anon/goods/pics/${id}`, {}, how)
export const askSamples = (id: Id) => server.list<Sample>(at`/anon/goods/auction/pics/${id}`)
export const askPapers = (id: Id) => server.list<Paper>(at`/anon/goods/auction/get/attachments/${id}`)
export const askFace = (id: Id) => server.get<{ url_pic: string }>(at`/anon/goods/first/pic/${id}`)
/** How many people it has interested is element 1. */
export const askElements = (id: Id) =>
  server.list<{ id_element: number; value_element: number }>(at`/anon/goods/auction/elements/${id}`)
export const askGoodsCategories = (how?: Options) => server.list<Category>('/anon/goods/categorys', {}, how)
export const askDivision = (id_division: Id, how?: Options) =>
  server.get<string>(at`/anon/user/get/division/${id_division}`, {}, how)
export const askSeller = (id_company: Id, how?: Options) =>
  server.get<{ company_name: string }>(at`/anon/company/get/info/${id_company}`, {}, how)

/** A figure that the marketplace has settled, by the parameter's id; often minutes. */
export const askParameter = (id: string, how?: Options) =>
  server.get<{ param_value: number | string }>(at`/anon/goods/auction/bizparam/${id}`, {}, how)

/** Seven at a time: those in a category, of a name, or all. */
export const askLots = (catelogs: string, name: string, page_no: number) =>
  server.get<{ goods?: Found[]; page_amount?: number }>(
    '/anon/goods/list/query',
    { catelogs: catelogs || undefined, name: name || undefined, page_no, page_size: 7 },
    { header: catelogs ? 'none' : 'session' },
  )

export const askFollows = (currentPage: number) =>
  server.get<never, { page?: { list?: Follow[]; totalPage?: number } }>('/buysaler/store/goods/page', {
    currentPage,
    pageSize: 7,
  })
export const askFollowed = (id: Id) => server.get<boolean>(at`/buysaler/has/stored/goods/${id}`)
/** Or no longer. */
export const followLot = (id: Id, on: boolean) =>
  orArrived(server.post(at`/buysaler/${on ? 'store' : 'unstore'}/goods/${id}`), async () =>
    tells(await askFollowed(id), (followed) => !!followed === on),
  )

// ---- Bidding ----

/** The newest first; `id_auction` is the number under which the user bids. */
export const askBids = (id: Id, how?: Options) =>
  server.list<Bid, { id_auction?: Id }>(at`/anon/goods/auction/competitive/detail/${id}`, {}, how)
export const askHighest = (id: Id) => server.get<Bid | null>(at`/anon/goods/auction/competitive/max/${id}`)
/**
 * Whether it stands, everybody hears; `arrived` asks for that when no answer came. It goes out at every tap, and never waits
 * for what has become of the last one: the same price can't count twice.
 */
export async function bid(
  id: Id,
  price: number | undefined,
  count: number,
  arrived: () => Promise<boolean>,
): Promise<Answer | undefined> {
  const answer = await server.post(at`/buyers/competitive/${id}`, { price, count }, FORM)
  if (answer?.res) return answer
  return (await insist(arrived)) ? { res: 's' } : undefined
}

export const askDeposits = () => server.list<Deposit>('/buyers/list/deposits')
/** Whether the user's has been found. */
export async function askDeposit(id: Id, how?: Options): Promise<Answer<boolean> | undefined> {
  const answer = await server.get(at`/buyers/deposit/info/${id}`, {}, how)
  return answer && { ...answer, data: !!answer.data }
}
export const askDepositAccount = (id: Id, how?: Options) =>
  server.get<DepositAccount>(at`/buyers/deposit/account/${id}`, {}, how)

/** The company asks to be let in as a buyer. Gives where that stands, as its `id_bank_member` does. */
export async function applyToBuy(): Promise<Answer<number> | undefined> {
  const answer = await orArrived(server.get<number, { id_bank_member?: Id }>('/company/apply/bankmember'), async () => {
    const company = await askCompany()
    if (company === unknown) return undefined
    const standing = company ? Number(company.id_bank_member) : -1
    return standing !== -1 && (standing || 1) // it can be 0, and a text
  })
  return answer && { ...answer, data: answer.data ?? Number(answer.id_bank_member) }
}

/** What the company has moved: deposits, and all else. */
export const askFlows = () => server.list<Flow>('/trade/get/payments')
export const askBills = () => server.list<Bill>('/payment/list')
export const askFlow = (id: Id) => server.get<Flow>(at`/trade/get/payment/${id}`)
export const askFlowLog = (id: Id) => server.list<LogEntry>(at`/trade/get/payment/logs/${id}`)

// ---- A seller's lots ----

/** All of them, the newest first. */
export const askOwnLots = () => server.list<Publication, { server_time?: number }>('/goods/list/query')
const isLot = (lot: Publication, id: Id) => String(lot.id_goods_revision) === String(id)

/** A lot begins with its name. Gives its id. */
export const createLot = (name_goods: string) =>
  orAdded(server.post<{ id: Id }>('/goods/create', { name_goods, type_goods: 3, id_company: 1 }), draftOf(name_goods))
/** Writes one anew that nobody has bought. Gives the id of the new one. */
export const republishLot = ({ id_goods_revision: id, name_goods }: Publication) =>
  orAdded(server.post<{ id: Id }>(at`/goods/reedit/${id}`), draftOf(name_goods))
/** For `orAdded`: the draft of this name that has come since. */
const draftOf = (name: string | undefined) => ({
  alike: `lot ${name}`,
  ask: () => rowsOf(askOwnLots(), (lots) => lots?.map((lot) => ({ ...lot, id: lot.id_goods_revision }))),
  isIt: ({ state_goods, name_goods }: Publication) => isDraft(state_goods) && name_goods === name,
})

/** A lot is kept in two halves. Sent twice, each says the same once more. */
export const saveDraft = (draft: Half) => server.post('/goods/update', draft)
export const saveTerms = (id: Id, terms: Half) => server.post(at`/goods/auction/update/pros/${id}`, terms)

/** Whether a lot has been handed in for review. That may have ended when somebody looks; `before` is how it stood. */
export async function askSubmitted(id: Id, before: Standing): Promise<true | undefined | typeof NOT_ARRIVED> {
  const lot = (await askDraft(id))?.data
  const state = lot?.state_goods
  const judged = (isApproved(state) || isSentBack(state)) && Number(state) !== Number(before.state_goods)
  return isInReview(state) || judged || (lot && NOT_ARRIVED)
}
export const submitLot = (id: Id, before: Standing) =>
  orArrived(server.post(at`/goods/submission/${id}`), () => askSubmitted(id, before))

/** The same of a valuation. */
export async function askValued(id: Id, before: Standing): Promise<true | undefined | typeof NOT_ARRIVED> {
  const lot = (await askDraft(id))?.data
  const flag = Number(lot?.flag_evaluate)
  return flag === 1 || (flag === 2 && flag !== Number(before.flag_evaluate)) || (lot && NOT_ARRIVED)
}
export const valueLot = (id: Id, before: Standing) =>
  orArrived(server.post(at`/goods/evaluate/${id}`), () => askValued(id, before))
export const askValuation = (id: Id) => server.get<Valuation>(at`/goods/evaluate/${id}`)
/** Why it was sent back. */
export const askReasons = (id: Id) => server.get<Reason[]>(at`/goods/rejectdetail/${id}`)

/** Takes a lot back before anybody has judged it: from its review, or from its valuation. */
export const withdrawLot = (id: Id, from: 'submission' | 'evaluate') =>
  orArrived(server.post(at`/goods/revoke/${from}/${id}`), async () => {
    const taken = (lot: Publication) => isLot(lot, id) && isDraft(lot.state_goods) && !Number(lot.flag_evaluate)
    return tells(await askOwnLots(), (lots) => listOf(lots).some(taken))
  })
export const deleteLot = (id: Id) =>
  orArrived(server.post(at`/goods/del/draft/${id}`), async () => isGone(await askOwnLots(), (lot) => isLot(lot, id)))
/** How long bidding may last. */
export const askDurations = () =>
  server.list<{ param_name: string; param_value: number | string }>('/goods/auction/bizparams', {
    id_parent: settings.shelfDurations,
  })
export const shelveLot = (id: Id, ltm_auction_start: number, ltm_auction_end: number) =>
  orArrived(
    server.post(at`/goods/puton/${id}?timer=0`, { ltm_put_on: null, ltm_auction_start, ltm_auction_end }),
    async () => {
      const answer = await askLot(id) // refused as long as it isn't there
      const lot = answer?.data
      return answer && isOnShelf(lot?.state_goods) && Number(lot?.ltm_auction_start) === ltm_auction_start
    },
  )

// ---- What a seller shows of a lot ----

/** Under which the main picture can be sent from elsewhere too. */
export const mainPicturePath = (id: Id, index: number) => at`/goods/pic/${id}/${index}`
/** Into a place in which `before` stands. */
export const sendMainPicture = (id: Id, index: number, picture: File, before: string) =>
  orArrived(
    server.upload<unknown, { error_type?: string }>(mainPicturePath(id, index), 'goods_img', picture),
    async () =>
      tells(await askPictures(id), (all) =>
        listOf(all).some((one) => Number(one.index) === index && one.url_pic !== before),
      ),
  )
export const sendSample = (id: Id, index: number, picture: File, before: string) =>
  orArrived(server.upload(at`/goods/auction/attachment/pic/${id}/${index}`, 'attachment_img', picture), async () =>
    tells(await askSamples(id), (all) =>
      listOf(all).some((one) => Number(one.index_pic) === index && one.url_pic !== before),
    ),
  )
export const deleteMainPicture = (id: Id, index: number) =>
  orArrived(server.post(at`/goods/delpic/${id}/${index}`, {}), async () =>
    isGone(await askPictures(id), (one) => Number(one.index) === index),
  )
export const deleteSample = (id: Id, index: number) =>
  orArrived(server.post(at`/goods/auction/del/attachment/pic/${id}/${index}`, {}), async () =>
    isGone(await askSamples(id), (one) => Number(one.index_pic) === index),
  )
/** `before`: how many there were. */
export const sendPaper = (id: Id, paper: File, before: number) =>
  orArrived(server.upload(at`/goods/auction/attachment/${id}?is_app=Y`, 'attachment_xls', paper), async () =>
    tells(await askPapers(id), (all) => listOf(all).length > before),
  )
export const deletePaper = (id: Id, { md5_file, name_file }: Paper) =>
  orArrived(server.post(at`/goods/auction/attachment/del/${id}`, { md5_file, name_file }), async () =>
    isGone(await askPapers(id), (one) => one.md5_file === md5_file && one.name_file === name_file),
  )

/** Whether a list no longer holds something. */
const isGone = <T>(answer: Answer<T[]> | undefined, is: (one: T) => boolean) =>
  tells(answer, (all) => !listOf(all).some(is))

// ---- Orders ----

export const askAuctionOrder = (id_order: Id) =>
  server.get<AuctionOrder | null>(at`/trade/get/order/${id_order}`, {}, FORM)
/** Sends a step, and finds out whether it was taken when no answer came: the order stands in one of these states then. */
const step = (path: string, id_order: Id, states: number[], more = {}) =>
  orArrived(server.post(path, { id_order, ...more }, FORM), async () =>
    tells(await askAuctionOrder(id_order), (order) => states.includes(Number(order?.state_flow))),
  )

/** The order that came of a lot. */
export const askOrderOf = (id: Id) => server.get<{ id_order: Id }>(at`/buysaler/get/order/goods/${id}`)
export const askAuctionOrders = (side: Side) =>
  server.list<ListedOrder>(side === 'buyer' ? '/buyers/list/order' : '/saler/order/list/query')
/** Who stands on the other side. Until the buyer has confirmed, it is `hidden` from him. */
export const askCounterpart = (id_company: Id, hidden: boolean) =>
  server.get<{ company_name?: string }>(at`/buysaler/${hidden ? 'fuzzyinfo' : 'info'}/${id_company}`)
export const askGiveUpReasons = () => server.list<GiveUpReason>('/trade/giveup/reason/meta')

/**
 * The buyer stands by what he has won, now that his fee is paid; unless he has done so already, perhaps on another device.
 * False while that can't be known, which `took` tells; or why it is refused: for good once his deadline has passed.
 */
export async function confirmWon(id_order: Id, took: (answer: Answer | undefined) => boolean): Promise<Delivered> {
  const order = await askAuctionOrder(id_order)
  if (!took(order)) return false
  const state = order?.data?.state_flow
  if (!isWon(state) && !isGivenUp(state)) return true
  const answer = await step('/buyers/order/confirm', id_order, [2])
  if (answer?.res !== 'f') return took(answer)
  const now = (await askAuctionOrder(id_order))?.data
  return { refused: reasonOf(answer), forGood: !!now && !isWon(now.state_flow) }
}
export const giveUp = (id_order: Id, id_giveup_reason: Id) =>
  step('/buyers/order/giveup', id_order, [10], { id_giveup_reason })
/** The buyer has paid and fetched his goods. */
export const confirmFetched = (id_order: Id) => step('/buyers/order/deal/done', id_order, [3, 4])
/** The seller has his money. */
export const confirmMoney = (id_order: Id) => step('/saler/order/deal/done', id_order, [4])
export const disputeOrder = (side: Side, id_order: Id, reason: string) =>
  side === 'buyer'
    ? step('/buyers/feedback/order', id_order, [5], { reason })
    : step('/saler/feedback/order', id_order, [6], { reason })
export const withdrawDispute = (side: Side, id_order: Id) =>
  side === 'buyer'
    ? step(at`/buyers/order/${id_order}/confirm`, id_order, [2])
    : step('/saler/cancelfeedback/order', id_order, [3])

// ---- Services ----

/** What the servers call each service. */
export const askServiceNames = () =>
  server.list<{ id_serv: number; name_serv: string }>('/serv/list', { group: 0, id: 0 })
/** In fen. Of several prices, the first kind is the one that holds now. */
export const askServicePrices = (id_serv: number) =>
  server.list<{ type_calc: number; price: number }>(at`/serv/prices/${id_serv}`)
export const askService = (id: Id) => server.get<ServiceOrder>(at`/serv/${id}/order`)
/** The viewings of a lot (1), or its pick-ups (2), that the user has ordered. */
export const askServices = (lot: Id, group: 1 | 2) => server.list<ServiceOrder>(at`/serv/order/${lot}`, { group })
/** All that the user has ordered, in one page. */
export const askOwnServices = () =>
  server.get<{ list?: ServiceOrder[]; totalPage: number }>('/serv/order/list', { currentPage: 1, pageSize: 10_000 })
/** Whether a service has been paid. */
export const askServicePaid = (out_trade_no: Id) =>
  server.get<Pick<ServiceOrder, 'pay_flag' | 'id_serv'>>('/wechatpay/query', { out_trade_no, type: 'APP' })

/** The service at a lot that counts, when it is of this kind. */
const current = async (lot: Id, id_serv: number) =>
  tells(await askServices(lot, id_serv === PICK_UP ? 2 : 1), (all) => {
    const now = currentOf(listOf(all))
    return !!now && Number(now.id_serv) === id_serv && now
  })
export const addService = (id_serv: number, order_ref: Id, id_contact: Id) =>
  orArrived(server.post<ServiceOrder>('/serv/order/add', { id_serv, order_ref, id_contact, type_pay: 2 }), () =>
    current(order_ref, id_serv),
  )
/** Of what isn't paid yet. */
export const changeKind = (service: ServiceOrder, id_serv: number, how?: Options) =>
  orArrived(server.post<ServiceOrder>('/serv/order/update', { ...service, id_serv }, how), () =>
    current(service.order_ref!, id_serv),
  )
/** Also of what is paid: the order to go on with is another one then. */
export const changeToViewing = ({ id_serv_order, order_ref }: ServiceOrder, how?: Options) =>
  orArrived(server.post<ServiceOrder>(at`/serv/order/${id_serv_order}/${VIEWING}/change`, undefined, how), () =>
    current(order_ref!, VIEWING),
  )
export const deleteService = (id_serv_order: Id) =>
  orArrived(server.post(at`/serv/order/${id_serv_order}/delete`, { id_serv_order }), async () => {
    const isIt = (one: ServiceOrder) => String(one.id_serv_order) === String(id_serv_order)
    return tells(await askOwnServices(), (page) => !listOf(page?.list).some(isIt))
  })

// ---- Whom the platform speaks to about a service ----

export const askContacts = () => server.list<Contact>('/contact/list')
export const askDefaultContact = () => server.get<Contact | null>('/contact/default')
/** None once it has been deleted. */
export const askContact = (id: Id) => server.get<Contact | null>(at`/contact/query/${id}`)

type Written = Omit<Contact, 'id_contact'>
const isSame = (one: Written, other: Written) =>
  (['name', 'sex', 'phone', 'email'] as const).every((name) => String(one[name]) === String(other[name]))
const isDefault = ({ is_default }: Written) => Number(is_default) === 1
/** The first one is the default contact, whatever is sent. */
export const addContact = (contact: Written) =>
  orArrived(server.post('/contact/add', contact), async () =>
    tells(await askContacts(), (all) => listOf(all).some((one) => isSame(one, contact))),
  )
/** Sent twice, it says the same once more. */
export const changeContact = (contact: Contact) =>
  orArrived(server.post('/contact/update', { ...contact }), async () =>
    tells(
      await askContact(contact.id_contact),
      (now) => !!now && isSame(now, contact) && isDefault(now) === isDefault(contact),
    ),
  )
export const deleteContact = (id: Id) =>
  orArrived(server.post(at`/contact/del/${id}`), async () => tells(await askContact(id), (contact) => !contact))
export const chooseContact = (id_serv_order: Id, id_contact: Id) =>
  orArrived(server.post<ServiceOrder>('/serv/order/update', { id_contact, id_serv_order }), async () =>
    tells(
      await askService(id_serv_order),
      (service) => !!service && String(service.id_contact) === String(id_contact) && service,
    ),
  )
