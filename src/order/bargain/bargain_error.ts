import { missingField, type Proposal, type ProposalError, zeroField } from '../../trade/quotation/proposal'

/**
 * Returns what is wrong with the quantity and price at which a seller accepts a counter-offer; undefined if nothing is.
 * `free`: his stock that isn't reserved for other orders, if known.
 */
export function bargainError(agreed: Proposal, free = Infinity): ProposalError | undefined {
  const error = missingField(agreed) ?? zeroField(agreed)
  if (error) return error
  if (Number(agreed.quantity) > free) return ['quantity', `当前商品数量${free}，请修改数量`]
  if ((agreed.price.split('.')[1] ?? '').length > 2) return ['price', '单价不能超过两位小数，请重新修改单价']
}
