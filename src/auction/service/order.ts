/** A service that somebody has ordered for a lot. */
export interface ServiceOrder {
  id_serv_order: number | string
  /** See `KINDS`. */
  id_serv: number
  /** 2 paid, 3 refunded, less is unpaid. */
  pay_flag: number
  /** -1 void, 1 ordered, 2 under way, 3 done, 4 changed to another kind. */
  state_order?: number
  /** The lot, and in lists its name and picture. */
  order_ref?: number | string
  order_ref_str?: string
  url_pic?: string
  /** Whom the platform speaks to; nobody: the default contact. */
  id_contact?: number | string
  type_pay?: number
  /** Another order, of which this one came; "0" for none. */
  id_order_chg?: number | string
  /** In 1/1,000 yuan. */
  amount?: number
  ltm_create?: number
  ltm_update?: number
}

// Where a service stands, and its payment, by name.
type Stands = Pick<ServiceOrder, 'state_order'>
type Payment = Pick<ServiceOrder, 'pay_flag'>
const stands = (code: number) => (order: Stands) => order.state_order === code
export const isVoid = stands(-1)
export const isOrdered = stands(1)
export const isUnderWay = stands(2)
export const isFinished = stands(3)
/** To another kind. */
export const isChanged = stands(4)
/** The sale of the lot goes on. */
export const isOpen = ({ state_order }: Stands): boolean => !!state_order && state_order > 0

export const isUnpaid = ({ pay_flag }: Payment): boolean => Number(pay_flag) < 2
/** The bill has been written. */
export const isBilled = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 1
export const isPaid = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 2
export const isRefunded = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 3

/** It can be paid: neither paid, nor given back, nor void. */
export const isPayable = (order: ServiceOrder): boolean => isUnpaid(order) && isOpen(order)

/** It counts: neither changed to another kind nor given back. */
export const isCurrent = (order: ServiceOrder): boolean => !isChanged(order) && !isRefunded(order)
