import { server } from '../../shell/server'

/** A kind of membership coupon. */
export interface CouponKind {
  id: number
  name: string
  num_month: number
  desc_ticket: string
}

export interface Coupon {
  id: number
  /** Its kind. */
  id_meta_ticket: number
  /** 1 not given out yet, 2 to be used, 3 used. */
  state_ticket: number
  ltm_create: number
  ltm_expire: number
}

/** Whether a store can be opened with it. */
export const isUsable = ({ state_ticket, ltm_expire }: Coupon): boolean => state_ticket === 2 && ltm_expire > Date.now()

/** All that the company has been given. */
export const askCoupons = () => server.get<Coupon[]>('/icticket/list')
