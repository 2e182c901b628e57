import { reactive } from 'vue'
import { PAUSES } from '../../shell/guards'
import type { Screen } from '../../shell/navigation'
import { type Answer, listOf, reasonOf } from '../../shell/server'
import { askListing } from '../listing/api'
import { type Listing } from '../listing/listing'
import { askCompanyName } from '../store/api'
import type { Figure, Quotation } from './record'

/** A quotation with what it doesn't carry itself. Both stay open until they are known. */
export interface ShownQuotation extends Quotation {
  company_name?: string
  /** The listing that it is bound to: its stock is what can be ordered. */
  listing?: Listing
}

/** What the rows of a list lack is asked for until an answer comes. Only for what can be asked twice. */
export async function answered<T>(screen: Screen, ask: () => Promise<T | undefined>): Promise<T | undefined> {
  for (const pause of PAUSES) {
    const answer = await ask()
    if (answer) return answer
    await screen.wait(pause)
  }
  return ask()
}

/** The same, and a refusal is told. */
export async function heard<T>(
  screen: Screen,
  ask: () => Promise<Answer<T> | undefined>,
): Promise<Answer<T> | undefined> {
  const answer = await answered(screen, ask)
  if (answer?.res === 's') return answer
  if (answer) screen.banner(reasonOf(answer))
}

export function showQuotation(screen: Screen, given: Quotation): ShownQuotation {
  const quotation = reactive<ShownQuotation>({ ...given, list: listOf(given.list) })
  lookUp(screen, quotation)
  return quotation
}

/** Asks for what is still missing: once more when somebody looks closer. */
export function lookUp(screen: Screen, quotation: ShownQuotation): void {
  const { company_name, listing, id_company, id_goods } = quotation
  if (!company_name)
    void heard(screen, () => askCompanyName(id_company)).then(
      (answer) => (quotation.company_name ??= answer?.data?.company_name),
    )
  if (!listing) void heard(screen, () => askListing(id_goods)).then((answer) => (quotation.listing ??= answer?.data))
}

/** Whether a bargained price includes tax; nothing as long as that is not known. */
export const taxText = (has_tax: Figure | undefined): string =>
  ['不需要税票', '开税票,交易价为含13%的增值税'][Number(has_tax)] ?? ''

/** Which orders pay for their freight. In yuan, as it comes. */
export const freightText = ({ limit_freepost }: Pick<Quotation, 'limit_freepost'>, sign = ''): string =>
  Number(limit_freepost) ? `总额低于${sign}${limit_freepost}不包邮` : '包邮'
