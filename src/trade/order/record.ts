/** One line of an order: a part number with its quantity and price. */
export interface OrderLine {
  id: number
  id_goods: number
  id_quotation: number
  /** In the quotation's unit: pieces, or thousands of pieces. */
  quantity: number
  /** Price of one unit, in 1/10,000 yuan. */
  price: number
  /** 1: the price includes tax. */
  has_tax: number
  /** Code of the delivery region that the buyer named in his enquiry. */
  id_addr: string
}

/** An order as the servers send it. The buyer, the seller and lists of orders all get this format. */
export interface Order {
  /** Order number, digits only. */
  id_order: string
  id_saler: number
  id_company_saler: number
  id_buyer: number
  /** Number of the order's state. `state.ts` lists all states. */
  state_order: number
  /** 1: one side broke the contract. 2: the trade was terminated. 0: neither. */
  state_main: number
  /** 1: the order began with a counter-offer of the buyer. */
  bargain: number
  /** How the buyer paid: 1 by bank transfer, with a picture as proof; 2 from his e-account; 0 not yet. */
  type_pay: number
  /** State of a refund: 2 on its way, 3 arrived. */
  state_payment: number
  /** Total price in fen, like all amounts of an order. */
  money_order: number
  /** A few fen on top of the price, by which the platform recognises the buyer's bank transfer. */
  money_verify: number
  serv_fee: number
  /** Penalty that the seller paid for breaking the contract. */
  forfeit: number
  ltm_create: number
  /** Deadline for the payment. */
  ltm_pay_end: number
  /** Deadline for the delivery, without the `delay_days` that the buyer may add. */
  ltm_receive: number
  delay_days: number
  flag_dispute: number
  /** 1: the buyer ordered more than his enquiry asked for. */
  flag_aboveq: number
  /** 1: the seller pays for shipping. */
  flag_freepost: number
  /** Recipient, phone and address, joined by ";". */
  addr: string
  id_division: string
  reason_return: string
  details: OrderLine[]
}

/** A picture uploaded as proof for an order, for example of its shipment. `p_group` says what the picture shows. */
export interface OrderPicture {
  p_group: number
  /** Place of the picture within its group, from 1. */
  p_index: number
  url_pic: string
}

/** The time at which an order entered a state. */
export interface StateLog {
  state_order: number
  ltm_create: number
}

/**
 * A dispute about an order, with the platform's decision on the dispute. The photos of a dispute are among the order's
 * pictures, in group 20 for `type` 1, group 21 for `type` 2, and group 22 for `type` 3.
 */
export interface Dispute {
  /**
   * 1: opened by the buyer, before he confirmed receipt. 2: opened by the seller, against a return request. 3: opened
   * by the seller, about the returned goods.
   */
  type: 1 | 2 | 3
  detail: string
  /** Text of the platform's decision on the dispute; empty until the platform has decided. */
  result: string
  state: number
}

/**
 * The platform's decision in an arbitration. Until the platform has decided, the servers send no such record, or one
 * without `result`.
 */
export interface Ruling {
  result?: string
  /** 1: the seller owes the buyer the penalty in the order's `forfeit`. */
  has_forfeit?: number
  /** Who gets the money of the order: 1 the buyer, 2 the seller. */
  refund_to?: number
}

/** The buyer's details for the invoice of an order, and the invoice once the seller has delivered it. */
export interface InvoiceDetails {
  id: number
  name_company: string
  tel: string
  tax_no: string
  bank: string
  bank_no: string
  addr_company: string
  /** Invoice amount in fen, set by the servers. */
  money: number
  /** Address of the invoice that the seller has delivered. */
  tax_file?: string
  type_tax_file?: number | string
}

/** Returns the price of an order line in fen, rounded down. */
export const lineCost = ({ price, quantity }: Pick<OrderLine, 'price' | 'quantity'>): number =>
  Math.floor((price * quantity) / 100)
