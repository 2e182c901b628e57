import { askCards, type NamedCard } from '../../common/bank/api'
import { boundCards } from '../../common/bank/cards'
import { showConfirm } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { errorTextOf } from '../../shell/server'
import { askOwnCompany, NOT_KNOWN } from '../../shell/signed_in_user'

/** Who pays, and how he can. */
export interface Payer {
  /** 0 nobody's company or one that is not certified, 1 enterprise, 2 individual business. */
  org_type: number
  /** The bound ones. */
  cards: NamedCard[]
  /** One of them belongs to a company: then none can be used for quick payments. */
  bangka_gong: boolean
  cando_paykuaijie: boolean
  cando_payyue: boolean
}

/** A text says why nobody knows. Who has a balance can do without his cards. */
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

/** Who has no certified company pays by a card of his own. What is missing is shown to him, in this screen's place. */
export async function mayOrder(screen: Screen, { org_type, cards, bangka_gong }: Payer): Promise<boolean> {
  if (org_type) return true
  const lacks = async (
    text: string,
    path: '/moduleIC/pages/bank/bank_list' | '/moduleAuction/pages/cert/cert_apply_new',
  ) => {
    if (await screen.ifStillHere(showConfirm(text))) screen.replace(path)
    return false
  }
  if (!cards.length)
    return lacks('您目前为未实名用户，下单前请先绑定银行卡，是否前往绑定！', '/moduleIC/pages/bank/bank_list')
  if (bangka_gong)
    return lacks('您已绑定公账卡，请先完成企业实名后继续下单，是否前往实名', '/moduleAuction/pages/cert/cert_apply_new')
  return true
}
