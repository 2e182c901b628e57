import { $counter, normalizeAmount } from '../../common/money'
import { tierFor } from './price_tiers'
import type { Bargain, QuotationTier } from './record'

/** What a buyer would take, as he typed it: the price in yuan. */
export interface Proposal {
  quantity: string
  price: string
}

/** What is wrong, and where. */
export type ProposalError = [field: keyof Proposal, words: string]

export function missingField({ quantity, price }: Proposal): ProposalError | undefined {
  if (!quantity) return ['quantity', '请填写采购数量']
  if (!/^\d+$/.test(quantity)) return ['quantity', '采购数量应为整数']
  if (!price) return ['price', '请填写价格']
}

/** What is wrong with it before the buyer looks it over. */
export function proposalError(proposal: Proposal): ProposalError | undefined {
  const missing = missingField(proposal)
  if (missing) return missing
  if ((normalizeAmount(proposal.price).split('.')[1] ?? '').length > 4) return ['price', '单价不能超过四位小数']
}

/** What keeps it from being sent: nothing is bought, and nothing for nothing. */
export function zeroField({ quantity, price }: Proposal): ProposalError | undefined {
  if (!(Number(quantity) > 0)) return ['quantity', '请填写采购数量']
  if (!(Number(normalizeAmount(price)) > 0)) return ['price', '请填写价格']
}

/** In 1/10,000 yuan. */
export const proposedPrice = ({ price }: Proposal): number => $counter.numPrecision(normalizeAmount(price), 10_000)

/** Whether the store has offered as much: a quantity within its ladder, and the price of any of its tiers. */
export const matchesQuotation = (list: QuotationTier[], proposal: Proposal): boolean =>
  !!tierFor(list, Number(proposal.quantity)) && list.some(({ price }) => price === proposedPrice(proposal))

/**
 * Whether somebody wanted something else than the quotation had offered: then its figures are drawn in red. To the seller
 * who answers, only the buyer's wishes are news.
 */
export function judging_prices(bargain: Bargain | undefined, asked?: 'asked'): boolean {
  const { b_price, b_qty, s_price, s_qty } = bargain ?? {}
  return (asked ? [b_price, b_qty] : [b_price, b_qty, s_price, s_qty]).some((figure) => Number(figure))
}
