/** One kind of goods in an order. */
export interface OrderLine {
  id: number
  id_goods: number
  id_quotation: number
  /** In the quotation's unit: pieces, or thousands of them. */
  quantity: number
  /** Of one unit, in 1/10,000 yuan. */
  price: number
  /** 1: the price includes tax. */
  has_tax: number
  /** The region that the enquiry asked for. */
  id_addr: string
}

/** An order as the servers tell it, to either side and in lists. */
export interface Order {
  /** Digits only. */
  id_order: string
  id_saler: number
  id_company_saler: number
  id_buyer: number
  /** See `state.ts`. */
  state_order: number
  /** 1 a side broke the contract, 2 terminated; 0 neither. */
  state_main: number
  /** 1: the buyer has proposed a price of his own. */
  bargain: number
  /** 1 by transfer, with a picture that proves it; 2 by the e-account; 0 not paid yet. */
  type_pay: number
  /** Where a refund stands: 2 on its way, 3 arrived. */
  state_payment: number
  /** In fen, as all amounts here. */
  money_order: number
  /** Some fen more by which a transfer is recognised. */
  money_verify: number
  serv_fee: number
  /** What the seller has paid for breaking the contract. */
  forfeit: number
  ltm_create: number
  /** Until when it has to be paid. */
  ltm_pay_end: number
  /** Until when it has to be delivered, before the extension of `delay_days`. */
  ltm_receive: number
  delay_days: number
  flag_dispute: number
  /** 1: more was ordered than the enquiry had asked for. */
  flag_aboveq: number
  /** 1: the seller pays for the freight. */
  flag_freepost: number
  /** Recipient, telephone and address, joined by ";". */
  addr: string
  id_division: string
  reason_return: string
  details: OrderLine[]
}

/** A picture that belongs to an order: proof of shipment, of a return, of a dispute. */
export interface OrderPicture {
  p_group: number
  /** Its place within the group, from 1. */
  p_index: number
  url_pic: string
}

/** When an order came into a state. */
export interface StateLog {
  state_order: number
  ltm_create: number
}

/** What one side has against the other, and what the platform decided. Its photos are the order's group 19 + `type`. */
export interface Dispute {
  /** 1 the buyer's before he had the goods; 2 the seller's against a return, 3 against what came back. */
  type: 1 | 2 | 3
  detail: string
  /** Nothing until it is decided. */
  result: string
  state: number
}

/** How the platform's arbitration has ended. As long as it waits there is none, or one without a text. */
export interface Ruling {
  result?: string
  /** 1: the seller owes the buyer the order's `forfeit`. */
  has_forfeit?: number
  /** Who gets the money of the order: 1 the buyer, 2 the seller. */
  refund_to?: number
}

/** What the buyer wants written on the invoice of an order, and the invoice once it is there. */
export interface InvoiceDetails {
  id: number
  name_company: string
  tel: string
  tax_no: string
  bank: string
  bank_no: string
  addr_company: string
  /** In fen; the servers know it. */
  money: number
  /** The invoice that the seller has delivered. */
  tax_file?: string
  type_tax_file?: number | string
}

/** What a line costs, in fen. Parts of a fen are dropped. */
export const lineCost = ({ price, quantity }: Pick<OrderLine, 'price' | 'quantity'>): number =>
  Math.floor((price * quantity) / 100)
