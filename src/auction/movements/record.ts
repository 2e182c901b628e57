import { SERVICE_KINDS } from '../service/kinds'

/** A deposit that was paid (2) or given back (1). Amounts are in 1/1,000 yuan. */
export interface DepositMovement {
  /** Its number. */
  id_ref: number | string
  id_deposit: number | string
  type: number
  sub_type?: number
  money: number
  ltm_create: number
  id_order: number | string
  id_goods_revision: number | string
  /** 2 done, another one under way. */
  state_refund?: number
}

/** Something else that was paid: a platform service (1), or what `payment_dec` says. */
export interface Bill {
  id_payment: number | string
  id_ref: number | string
  type_payment: number
  payment_dec?: string
  money: number
  ltm_pay: number
  /** Of a service: its kind, and the lot that it belongs to. */
  id_serv?: number
  order_ref?: number | string
}

export interface LogEntry {
  ltm_create: number
  comment: string
  /** The bank's own number; "0" for none. */
  id_ref?: number | string
}

/** Money that came in counts up. */
export const signedAmount = ({ type, money }: Pick<DepositMovement, 'type' | 'money'>): number =>
  Number(type) === 1 ? money : -money

/** What a bill is for; nothing as long as its service isn't known. */
export function purposeOf({
  type_payment,
  payment_dec = '',
  id_serv = 0,
}: Bill): { badge: string; text: string } | undefined {
  if ([2, 3].includes(type_payment)) return { badge: '其', text: payment_dec }
  const service = SERVICE_KINDS[id_serv]
  return service && { badge: service.badge, text: `${service.name}服务` }
}
