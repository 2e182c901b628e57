import { missingField, type Proposal, type ProposalError, zeroField } from '../../trade/quotation/proposal'

/** What keeps a seller from agreeing to these figures. `free` is what his stock still holds, where that is known. */
export function bargainError(agreed: Proposal, free = Infinity): ProposalError | undefined {
  const fault = missingField(agreed) ?? zeroField(agreed)
  if (fault) return fault
  if (Number(agreed.quantity) > free) return ['quantity', `当前商品数量${free}，请修改数量`]
  if ((agreed.price.split('.')[1] ?? '').length > 2) return ['price', '单价不能超过两位小数，请重新修改单价']
}
