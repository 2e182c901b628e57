import {
  isDisputed,
  isPaymentMatching,
  isReceived,
  isRuled,
  isTerminated,
  legacyState,
  legacyStateCode,
  makeStateCheck,
  stateCode,
  type StateName,
} from '../../src/trade/order/state'
import type { Bargain } from '../../src/trade/quotation/record'
import { arbitrate, examine, RULINGS } from './disputes'
import { addDraftListing, enquiries, type KeptEnquiry, type KeptQuotation } from './enquiries'
import { market, priceTiersFor } from './market'
import { finishReturn, priceOrder, purchaseOf, scheduleTimeout, settleStock } from './order_transitions'
import { addTrade, DAY, HOUR, isOpen, type Trade } from './orders'
import { addPastPayment } from './payments'
import { photosOf } from './photos'
import { parseTable } from './sellers'
import type { World } from './world'

/**
 * Initial orders. Columns: state, part number, quantity, age in days, delivery time in days, seller, buyer, marks for special
 * cases. The test users "buyer" (company 2101) and "seller" (2102) have at least one order in each state.
 */
const INITIAL_ORDERS = `
unpaid              | STM32F103C8T6      | 3000   | 0.3 | 3  | 2102 | 2101 | tax
proposed            | STM32F407VGT6      | 400    | 0.1 | 5  | 2102 | 2101 | bargain
agreed              | TPS5430DDAR        | 2000   | 0.6 | 3  | 2102 | 2101 | bargain tax
matching            | MAX3232ESE+        | 1500   | 0.2 | 5  | 2102 | 2101 | transfer
paid                | STM32F103C8T6      | 3000   | 1.2 | 3  | 2102 | 2101 | bargain tax elsewhere
cancelling          | LM2596S-5.0        | 800    | 1.5 | 7  | 2102 | 2101 |
shipped             | STM32F103VET6      | 1000   | 1   | 4  | 2102 | 2101 | tax
received            | CH340G             | 5000   | 6   | 5  | 2102 | 2101 | transfer tax
finished            | STM32F103RCT6      | 1200   | 24  | 5  | 2102 | 2101 | tax
done                | MP1584EN-LF-Z      | 600    | 160 | 3  | 2102 | 2101 |
expired             | SP3485EN-L/TR      | 2000   | 44  | 3  | 2102 | 2101 |
lapsed              | W5500              | 300    | 9   | 3  | 2102 | 2101 |
late                | STM32H743VIT6      | 100    | 12  | 2  | 2102 | 2101 | forfeit
cancelledByBuyer    | ATMEGA328P-AU      | 500    | 13  | 5  | 2102 | 2101 |
cancelledBySeller   | TJA1050T/CM        | 4000   | 17  | 5  | 2102 | 2101 | more
cancelledByPlatform | LPC1768FBD100      | 90     | 52  | 7  | 2102 | 2101 |
terminated          | TP4056             | 20000  | 61  | 3  | 2102 | 2101 | forfeit dispute
unpayable           | CP2102-GMR         | 700    | 66  | 3  | 2102 | 2101 |
disputedByBuyer     | GD32F303CCT6       | 2500   | 6   | 3  | 2102 | 2101 | dispute
returnAsked         | STM32F103CBT6      | 3000   | 5   | 3  | 2102 | 2101 |
returnAgreed        | TPS54331DR         | 6000   | 8   | 3  | 2102 | 2101 |
returnSent          | BQ24075RGTR        | 900    | 11  | 5  | 2102 | 2101 |
returned            | STM32G030F6P6      | 8000   | 33  | 5  | 2102 | 2101 |
disputedBySeller    | LM7805CT           | 4000   | 10  | 3  | 2102 | 2101 | dispute
arbitrating         | PIC16F877A-I/PT    | 200    | 26  | 5  | 2102 | 2101 | dispute
arbitrated          | STM8S003F3P6       | 10000  | 40  | 3  | 2102 | 2101 | dispute forfeit
arbitrated          | TL431AIDBZR        | 30000  | 47  | 3  | 2102 | 2101 | dispute returned tax
returnSent          | AMS1117-3.3        | 5000   | 15  | 3  | 2102 | 2101 | transfer refund
disputed            | ATTINY85-20SU      | 1500   | 7   | 3  | 2102 | 2101 | dispute transfer
handled             | MP2307DN-LF-Z      | 3000   | 14  | 3  | 2102 | 2101 | dispute transfer
shipped             | GRM188R71H104KA93D | 400    | 5   | 4  | 2126 | 2101 | thousands
paid                | ESP32-WROOM-32E    | 1200   | 0.9 | 15 | 2113 | 2101 | more
paid                | W25Q64JVSSIQ       | 6000   | 2   | 5  | 2117 | 2101 | transfer tax
finished            | LM358DR            | 50000  | 31  | 3  | 2131 | 2101 |
finished            | IRF540NPBF         | 800    | 70  | 2  | 2121 | 2101 | tax
paid                | STM32F407ZGT6      | 60     | 1.6 | 3  | 2102 | 2114 | tax
shipped             | W5500              | 1500   | 3   | 5  | 2102 | 2114 |
finished            | STM32F103C8T6      | 10000  | 19  | 3  | 2102 | 2123 | tax
`

/** An order state, or one of two outdated states that the servers still use for some orders. */
type Stage = StateName | 'disputed' | 'handled'
const codeOf = (stage: Stage) =>
  stage === 'disputed' || stage === 'handled' ? legacyStateCode(stage) : stateCode(stage)

/** The state that usually comes before each state. `setState` uses this to create the history of an initial order. */
const PREVIOUS: Partial<Record<Stage, Stage>> = {
  agreed: 'proposed',
  matching: 'unpaid',
  paid: 'matching',
  cancelling: 'paid',
  shipped: 'paid',
  received: 'shipped',
  finished: 'received',
  done: 'finished',
  expired: 'unpaid',
  late: 'paid',
  disputed: 'shipped',
  handled: 'disputed',
  disputedByBuyer: 'shipped',
  returnAsked: 'shipped',
  returnAgreed: 'returnAsked',
  returnSent: 'returnAgreed',
  returned: 'returnSent',
  disputedBySeller: 'returnAsked',
  lapsed: 'unpaid',
  cancelledByBuyer: 'cancelling',
  cancelledBySeller: 'paid',
  cancelledByPlatform: 'paid',
  terminated: 'disputedByBuyer',
  unpayable: 'unpaid',
  arbitrating: 'disputedByBuyer',
  arbitrated: 'arbitrating',
}
const ADDRESSES: Record<number, string> = {
  2101: '沈予安;13800005168;高新南一道 66 号 3 号厂房收货处',
}
const SHIPPED = ['bill', 'pack', 'label', 'chip', 'box', 'reel']

export function seedOrders(world: World): void {
  for (const [state, code = '', quantity, ago, days, seller, buyer, marks = ''] of parseTable(INITIAL_ORDERS)) {
    const has = (mark: string) => marks.split(' ').includes(mark)
    const at = Math.round(world.now() - Number(ago) * DAY)
    const pieces = Number(quantity) * (has('thousands') ? 1_000 : 1)
    const quotation = addQuotation(world, code, Number(seller), at, {
      pieces: has('more') ? pieces / 2 : pieces,
      has_tax: has('tax') ? 1 : 0,
      day_delivery: Number(days),
      qty_unit: has('thousands') ? 2 : 1,
    })
    const trade = addTrade(
      world,
      {
        buyer: Number(buyer),
        quotation,
        quantity: Number(quantity),
        price: quotation.price,
        addr: ADDRESSES[Number(buyer)] ?? '收货组;13900006271;科技园二路 8 号仓库',
        id_division: has('elsewhere') ? '320505' : '440305',
      },
      at,
    )
    if (has('bargain')) addCounterOffer(trade, state !== 'proposed')
    priceOrder(world, trade)
    setState(world, trade, state as Stage, Number(ago) * DAY, has('returned'))
    bookPayment(world, trade, has('transfer'))

    const { order } = trade
    if (has('dispute')) addDispute(world, trade)
    if (has('refund')) {
      finishReturn(world, trade)
      trade.pictures.push({ p_group: 9, p_index: 1, url_pic: '/app/orders/paid.png' })
    }
    if (has('tax') && isReceived(order) && Number(seller) === 2102) addInvoice(world, trade, state === 'finished')
    if (isRuled(order)) addInvoice(world, trade, false)
    if (has('forfeit')) Object.assign(order, { forfeit: Math.floor((order.money_order * 3) / 100), state_main: 1 })
    if (isTerminated(order)) order.state_main = 2
  }
}

/** Creates the enquiry and quotation that led to an initial order. No list shows this enquiry, as it has no buyer. */
function addQuotation(
  world: World,
  code: string,
  id_company: number,
  at: number,
  given: { pieces: number; has_tax: number; day_delivery: number; qty_unit: number },
): KeptQuotation {
  const { goods, parts } = world.data(market)
  const { no = 0, brand = '', pack = '', price = 10_000, path = [] } = parts.find((part) => part.code === code) ?? {}
  const { pieces, has_tax, day_delivery, qty_unit } = given
  const line = {
    id: world.newId(),
    code,
    brand,
    goods_package: pack,
    batch_no: '2024+',
    count: pieces,
    ltm_delivery: at + 10 * DAY,
    flag_replace: 0,
  }
  const enquiry: KeptEnquiry = {
    id: world.newId(),
    uid: 0,
    details: [line],
    desc_goods: '全新原装正品，整盘未拆封',
    id_division: '440305',
    has_tax,
    ltm_create: at - 5 * HOUR,
    ltm_expired: at,
    hour_expired: 5,
    is_showip: 1,
    asked: [],
    specifications: [],
    type_buyer: 1,
  }
  const own = goods.find((one) => one.id_company === id_company && one.code_goods === code)
  const listing = own ?? addDraftListing(world, id_company, { ...line, stock: pieces * 3 })
  if (!own)
    // The seller doesn't offer this part number today, so the order refers to a listing that he has withdrawn since.
    Object.assign(listing, {
      state_goods: 5,
      ltm_create: at - 40 * DAY,
      ltm_puton: at - 39 * DAY,
      url_pic: `/app/goods/${no}.png`,
      category_goods: path.map(({ val_catelog }) => val_catelog).join(':'),
      prices: priceTiersFor(price, 1, false, false),
      deliveries: [{ id_goods: listing.id, type_delivery: 1, day_delivery }],
    })
  listing.stock = Math.max(listing.stock, listing.stock_withhold + pieces * 2)
  const unit = qty_unit === 2 ? 1_000 : 1
  const quotation: KeptQuotation = {
    id: world.newId(),
    id_enquiry: enquiry.id,
    id_enquiry_detail: line.id,
    id_goods: listing.id,
    id_company,
    uid: world.people.find(({ company }) => company?.company_id === id_company)?.user.id ?? id_company * 10,
    code,
    brand,
    goods_package: pack,
    batch_no: '2024+',
    day_delivery,
    qty_unit,
    min_unit: 1,
    min_buy: 1,
    list: [{ min_qty: 1, max_qty: (pieces * 4) / unit, price: price * unit }],
    price: price * unit,
    limit_freepost: 500,
    desc_goods: '全新原装正品，原厂未拆封整盘',
    stock: 0,
    ltm_expired: at + DAY,
    flag_recall: 0,
    id_division: enquiry.id_division,
    has_tax,
    seen: true,
    ignored: false,
  }
  const kept = world.data(enquiries)
  kept.enquiries.push(enquiry)
  kept.quotations.push(quotation)
  return quotation
}

/** Adds the buyer's counter-offer to an order. `accepted`: the seller has accepted it, at a slightly higher price. */
function addCounterOffer(trade: Trade, accepted: boolean): void {
  const line = trade.order.details[0]!
  const step = line.price > 50_000 ? 1_000 : 100
  const wanted = Math.floor((line.price * 0.97) / step) * step
  const bargain: Bargain = { price: wanted, qty: line.quantity, b_price: wanted, b_qty: 0, s_price: 0, s_qty: 0 }
  line.price = wanted
  if (accepted) line.price = bargain.s_price = wanted + step
  Object.assign(trade, { bargain })
  trade.order.bargain = 1
}

/** Adds a dispute with photos to an order, and the platform's decision if the order's state requires one. */
function addDispute(world: World, trade: Trade): void {
  const { order, pictures, disputes, log } = trade
  const type = log.some(makeStateCheck('disputedBySeller')) ? 2 : 1
  const decided = isTerminated(order) || legacyState(order) === 'handled'
  order.flag_dispute = 1
  disputes.push({
    type,
    detail: type === 1 ? '到货数量与订单不符，其中一盘的标签批号为 2019' : '退回的货物已拆封使用，不同意退货',
    result: decided ? '经核实，批号与订单不符，支持买家退款' : order.state_order < 0 ? '双方协商未果，转入仲裁。' : '',
    state: order.state_order,
  })
  // The platform decides the initial disputes after three days, so that testers can look at the open ones.
  if (isDisputed(order)) examine(world, trade, 3 * DAY)
  if (makeStateCheck('arbitrating')(order)) arbitrate(world, trade, 'buyer', 3 * DAY)
  if (isRuled(order)) trade.ruling = RULINGS[type === 1 ? 'buyer' : 'seller']
  pictures.push(...photosOf(world, trade, [19 + type, 19 + type], ['label', 'chip'], type === 1))
}

/** Sets the state of an initial order, with the history, pictures and stock that belong to it. */
function setState(world: World, trade: Trade, state: Stage, ago: number, returned: boolean): void {
  const { order, log } = trade
  const stages: Stage[] = [state]
  while (PREVIOUS[stages[0]!]) stages.unshift(PREVIOUS[stages[0]!]!)
  if (order.bargain && stages[0] === 'unpaid') stages.splice(0, 1, 'proposed', 'agreed')
  if (returned) stages.splice(stages.indexOf('disputedByBuyer'), 1, 'returnAsked', 'disputedBySeller')
  for (const [n, stage] of stages.entries()) {
    log.push({ state_order: codeOf(stage), ltm_create: Math.round(order.ltm_create + (ago * 0.8 * n) / stages.length) })
  }
  order.state_order = codeOf(state)
  trade.unread = Number(ago) < 2 * DAY
  if (stages.includes('shipped')) {
    trade.pictures = photosOf(world, trade, [1, 2, 3, 4, 5, 6], SHIPPED)
  }
  if (stages.includes('returnAsked')) {
    order.reason_return = `到货 ${order.details[0]!.quantity} 个中有部分丝印批号为 2019，与订单批号 2024+ 不符，申请整批退回。`
    trade.pictures.push(...photosOf(world, trade, [17, 17, 17], ['label', 'chip', 'pack'], true))
  }
  if (stages.includes('returnSent'))
    trade.pictures.push(...photosOf(world, trade, [11, 12, 12, 13, 14], ['bill', 'pack', 'reel', 'label', 'chip']))
  // The initial stock doesn't contain shipped goods any more, so `settleStock` must not subtract them.
  if (stages.includes('shipped')) trade.goods = 'gone'
  settleStock(world, trade)
  scheduleTimeout(world, trade)
}

/** Adds the buyer's invoice details to an order with tax. `delivered`: the seller has already sent the invoice. */
function addInvoice(world: World, trade: Trade, delivered: boolean): void {
  if (Number(trade.order.details[0]!.has_tax) !== 1) return
  trade.tax = {
    id: world.newId(),
    name_company: '深圳市海图智能设备有限公司',
    tel: '0755-86005168',
    tax_no: '91440300MA5FHT2101',
    bank: '招商银行深圳科技园支行',
    bank_no: '755921010108801',
    addr_company: '广东省 深圳市 南山区高新南一道 66 号 3 号厂房',
    money: trade.order.money_order,
    tax_file: delivered ? 'https://kalvo.test/invoice.pdf' : '',
    type_tax_file: delivered ? 1 : 0,
  }
}

/**
 * Adds the payment of an initial order, by bank transfer (`transfer`) or from the buyer's balance. For ended trades, no money is
 * moved between accounts, because it was paid out long ago.
 */
function bookPayment(world: World, trade: Trade, transfer: boolean): void {
  const { order, log } = trade
  const paidAt = log.find(isPaymentMatching)?.ltm_create
  if (!paidAt) return
  order.type_pay = transfer ? 1 : 2
  if (transfer) {
    order.money_verify = 23
    trade.pictures.push({ p_group: 0, p_index: 1, url_pic: '/app/orders/paid.png' })
  } else if (makeStateCheck('arbitrating')(order) || isOpen(trade)) {
    addPastPayment(world, purchaseOf(trade), '00', paidAt)
  }
}
