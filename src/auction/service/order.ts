/** Order of a platform service for a lot, such as a viewing. */
export interface ServiceOrder {
  id_serv_order: number | string
  /** Kind of the service, a key of `SERVICE_KINDS`. */
  id_serv: number
  /** 0 or 1: unpaid, 2: paid, 3: refunded. */
  pay_flag: number
  /** -1: void, 1: ordered, 2: under way, 3: done, 4: changed to another kind of service. */
  state_order?: number
  /** Id of the lot. */
  order_ref?: number | string
  /** Name of the lot. Like `url_pic`, it is set only in lists. */
  order_ref_str?: string
  url_pic?: string
  /** Id of the contact person. If it is missing, the user's default contact is used. */
  id_contact?: number | string
  type_pay?: number
  /** Id of the order that this one replaced when the kind of service was changed; "0" if none. */
  id_order_chg?: number | string
  /** In 1/1,000 yuan. */
  amount?: number
  ltm_create?: number
  ltm_update?: number
}

// The functions below check the state (`state_order`) or the payment (`pay_flag`) of a service order.
type State = Pick<ServiceOrder, 'state_order'>
type Payment = Pick<ServiceOrder, 'pay_flag'>
const hasState = (code: number) => (order: State) => order.state_order === code
export const isVoid = hasState(-1)
export const isOrdered = hasState(1)
export const isUnderWay = hasState(2)
export const isFinished = hasState(3)
/** Returns whether this order was replaced by an order for another kind of service. */
export const isChanged = hasState(4)
/**
 * Returns whether the order isn't void. An order becomes void, for example, if a viewing is still unpaid when the
 * auction ends.
 */
export const isOpen = ({ state_order }: State): boolean => !!state_order && state_order > 0

export const isUnpaid = ({ pay_flag }: Payment): boolean => Number(pay_flag) < 2
/** Returns whether the order has a bill that isn't paid yet. */
export const isBilled = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 1
export const isPaid = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 2
export const isRefunded = ({ pay_flag }: Payment): boolean => Number(pay_flag) === 3

export const isPayable = (order: ServiceOrder): boolean => isUnpaid(order) && isOpen(order)

export const isCurrent = (order: ServiceOrder): boolean => !isChanged(order) && !isRefunded(order)
