import { askCards, type NamedCard } from '../../common/bank/api'
import { boundCards } from '../../common/bank/cards'
import { showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { errorTextOf } from '../../shell/server'
import { askOwnCompany, NOT_KNOWN } from '../../shell/signed_in_user'

/** How the buyer can pay. */
export interface Payer {
  /** The buyer's company: 1 enterprise, 2 individual business, 0 none or not certified. */
  org_type: number
  /** The buyer's bound bank cards. */
  cards: NamedCard[]
  /** Whether one of the cards belongs to a company. If so, the buyer can't pay with any card. */
  bangka_gong: boolean
  /** Whether the buyer can pay by card (`cando_paykuaijie`) and from his balance (`cando_payyue`). */
  cando_paykuaijie: boolean
  cando_payyue: boolean
}

/**
 * Loads how the buyer can pay, or returns an error text. If the buyer's company is certified, a refused request for the
 * bank cards is no error, because the company can pay from its balance.
 */
export async function askPayer(): Promise<Payer | string> {
  const [company, all] = await Promise.all([askOwnCompany(), askCards()])
  if (company === NOT_KNOWN || !all) return NETWORK_ERROR
  const org_type = company?.org_type ?? 0
  if (all.res !== 's' && !org_type) return errorTextOf(all)
  const cards = boundCards(all.data ?? [])
  const bangka_gong = cards.some(({ bankAccountType }) => String(bankAccountType) === '12')
  const cando_payyue = org_type === 1 || org_type === 2
  return { org_type, cards, bangka_gong, cando_paykuaijie: org_type !== 1 && !bangka_gong, cando_payyue }
}

/**
 * Returns whether the buyer can order: he needs a certified company or a personal bank card. If he has neither, offers
 * to open the screen where he can certify his company or bind a card.
 */
export async function mayOrder(screen: Screen, { org_type, cards, bangka_gong }: Payer): Promise<boolean> {
  if (org_type) return true
  const offerScreen = async (
    text: string,
    path: '/moduleIC/pages/bank/bank_list' | '/moduleAuction/pages/cert/cert_apply_new',
  ) => {
    if (await screen.ifStillHere(showConfirm(text))) screen.replace(path)
    return false
  }
  if (!cards.length)
    return offerScreen('您目前为未实名用户，下单前请先绑定银行卡，是否前往绑定！', '/moduleIC/pages/bank/bank_list')
  if (bangka_gong)
    return offerScreen(
      '您已绑定公账卡，请先完成企业实名后继续下单，是否前往实名',
      '/moduleAuction/pages/cert/cert_apply_new',
    )
  return true
}
