/** A kind of coupon that pays for a store's membership. */
export interface CouponKind {
  id: number
  name: string
  num_month: number
  desc_ticket: string
}

export interface Coupon {
  id: number
  /** The id of the coupon's `CouponKind`. */
  id_meta_ticket: number
  /** 1: not handed out yet. 2: unused. 3: used. */
  state_ticket: number
  ltm_create: number
  ltm_expire: number
}

// Both functions return false for a coupon that hasn't been handed out yet.
export const isUnused = ({ state_ticket }: Coupon): boolean => state_ticket === 2
export const isUsed = ({ state_ticket }: Coupon): boolean => state_ticket === 3

/** Returns whether the coupon can pay for a membership now. */
export const isUsable = (coupon: Coupon): boolean => isUnused(coupon) && coupon.ltm_expire > Date.now()
