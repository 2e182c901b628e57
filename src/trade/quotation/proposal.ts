import { $counter, normalizeAmount } from '../../common/money'
import { tierFor } from './price_tiers'
import type { Bargain, QuotationTier } from './record'

/** A counter-offer as the user typed it: the quantity, and the unit price in yuan. */
export interface Proposal {
  quantity: string
  price: string
}

/** An error in a counter-offer: the field with the wrong value, and the message for the user. */
export type ProposalError = [field: keyof Proposal, words: string]

export function missingField({ quantity, price }: Proposal): ProposalError | undefined {
  if (!quantity) return ['quantity', '请填写采购数量']
  if (!/^\d+$/.test(quantity)) return ['quantity', '采购数量应为整数']
  if (!price) return ['price', '请填写价格']
}

/** Checks a counter-offer before the buyer reviews it. Accepts zero, which `zeroField` refuses when he sends it. */
export function proposalError(proposal: Proposal): ProposalError | undefined {
  const missing = missingField(proposal)
  if (missing) return missing
  if ((normalizeAmount(proposal.price).split('.')[1] ?? '').length > 4) return ['price', '单价不能超过四位小数']
}

/** Returns an error if the quantity or price of a counter-offer is zero: such a counter-offer can't be sent. */
export function zeroField({ quantity, price }: Proposal): ProposalError | undefined {
  if (!(Number(quantity) > 0)) return ['quantity', '请填写采购数量']
  if (!(Number(normalizeAmount(price)) > 0)) return ['price', '请填写价格']
}

/** Returns the unit price of a counter-offer, in 1/10,000 yuan. */
export const proposedPrice = ({ price }: Proposal): number => $counter.numPrecision(normalizeAmount(price), 10_000)

/** Returns whether the quotation offers this quantity and this price, even if they belong to different price tiers. */
export const matchesQuotation = (list: QuotationTier[], proposal: Proposal): boolean =>
  !!tierFor(list, Number(proposal.quantity)) && list.some(({ price }) => price === proposedPrice(proposal))

/**
 * Returns whether the buyer or the seller has changed the quoted price or quantity; if so, screens show both in red.
 * With `asked`, for the seller's screen, only the buyer's changes count, because the seller knows his own.
 */
export function judging_prices(bargain: Bargain | undefined, asked?: 'asked'): boolean {
  const { b_price, b_qty, s_price, s_qty } = bargain ?? {}
  return (asked ? [b_price, b_qty] : [b_price, b_qty, s_price, s_qty]).some((figure) => Number(figure))
}
