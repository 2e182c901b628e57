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

/** One that hasn't been given out yet is neither. */
export const isUnused = ({ state_ticket }: Coupon): boolean => state_ticket === 2
export const isUsed = ({ state_ticket }: Coupon): boolean => state_ticket === 3

/** Whether a store can be opened with it. */
export const isUsable = (coupon: Coupon): boolean => isUnused(coupon) && coupon.ltm_expire > Date.now()
