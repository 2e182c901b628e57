import { SERVICE_KINDS } from '../service/kinds'

/** A payment (`type` 2) or refund (`type` 1) of a deposit. `money` is in 1/1,000 yuan. */
export interface DepositMovement {
  /** Transaction number. */
  id_ref: number | string
  id_deposit: number | string
  type: number
  sub_type?: number
  money: number
  ltm_create: number
  id_order: number | string
  id_goods_revision: number | string
  /** 2: the payment or refund is finished. Other values: it is in progress. */
  state_refund?: number
}

/** A payment other than a deposit. `type_payment` 1: for a service. 2 or 3: for the purpose named in `payment_dec`. */
export interface Bill {
  id_payment: number | string
  id_ref: number | string
  type_payment: number
  payment_dec?: string
  money: number
  ltm_pay: number
  /** Kind of the service, a key of `SERVICE_KINDS`. Loaded with the service, because the list of bills leaves it out. */
  id_serv?: number
  /** Id of the lot for which the service was ordered. Loaded with the service, because the list of bills leaves it out. */
  order_ref?: number | string
}

export interface LogEntry {
  ltm_create: number
  comment: string
  /** The bank's transaction number, or "0" if there is none. */
  id_ref?: number | string
}

/** Returns the amount with its sign: refunds are positive, payments negative. */
export const signedAmount = ({ type, money }: Pick<DepositMovement, 'type' | 'money'>): number =>
  Number(type) === 1 ? money : -money

/** Returns what a bill was paid for; undefined until the service's kind has been loaded. */
export function purposeOf({
  type_payment,
  payment_dec = '',
  id_serv = 0,
}: Bill): { badge: string; text: string } | undefined {
  if ([2, 3].includes(type_payment)) return { badge: '其', text: payment_dec }
  const service = SERVICE_KINDS[id_serv]
  return service && { badge: service.badge, text: `${service.name}服务` }
}
