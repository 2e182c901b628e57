import { missingField, type Proposal, type ProposalError, zeroField } from '../../trade/quotation/proposal'

/**
 * Checks the quantity and unit price with which the seller accepts a counter-offer. Returns the error, or undefined if
 * both are valid. `free`: his stock that isn't reserved for other orders; without it, the quantity has no upper limit.
 */
export function bargainError(agreed: Proposal, free = Infinity): ProposalError | undefined {
  const error = missingField(agreed) ?? zeroField(agreed)
  if (error) return error
  if (Number(agreed.quantity) > free) return ['quantity', `当前商品数量${free}，请修改数量`]
  if ((agreed.price.split('.')[1] ?? '').length > 2) return ['price', '单价不能超过两位小数，请重新修改单价']
}
