import { showConfirm } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { refreshTopScreen, type Screen } from '../../shell/navigation'
import { TABS } from '../../shell/route_registry'
import { askOwnCompany, NOT_KNOWN } from '../../shell/signed_in_user'
import { applyAsBuyer } from '../api'

/**
 * Checks whether the user's company may buy at auctions, and offers to apply for this right if not. The company's
 * `id_bank_member` is -1 before it applies, -2 while the application is in review, and 0 or more if it may buy.
 */
export async function checkQualification(screen: Screen): Promise<void> {
  const company = await screen.ifStillHere(askOwnCompany())
  if (company !== NOT_KNOWN && company) await offerQualification(screen, Number(company.id_bank_member))
}

async function offerQualification(screen: Screen, id_bank_member: number): Promise<void> {
  if (!(id_bank_member < 0)) return
  const home = () => screen.open(TABS.mall)
  if (id_bank_member === -2) return awaitReview(screen, home)
  const text = '要使用竞品买家功能，请先申请获取竞品买家资格'
  if (id_bank_member !== -1) {
    if (await screen.showConfirm({ text, confirm: '返回首页', cancel: false, ignoresBack: true })) home()
    return
  }
  if (!(await screen.ifStillHere(showConfirm({ text, confirm: '确认申请', cancel: '返回首页', onCancelTap: home }))))
    return
  // Shows a loading indicator, because the dialog has closed and nothing else would show that the tap has worked.
  const response = await showLoadingWhile('申请中', applyAsBuyer())
  await offerQualification(screen, screen.checkSuccess(response) ? (response.data ?? id_bank_member) : id_bank_member)
}

/** Shows a dialog until the platform has reviewed the company's application. If it is approved, reloads the screen. */
async function awaitReview(screen: Screen, home: () => void): Promise<void> {
  let id_bank_member = -2
  async function closeWhen(): Promise<void> {
    do {
      await screen.wait(5_000)
      const company = await askOwnCompany()
      if (company !== NOT_KNOWN && company) id_bank_member = Number(company.id_bank_member)
    } while (id_bank_member === -2)
  }
  const text = '已申请竞品买家资格，正在审核中...'
  if (await screen.showConfirm({ text, confirm: '返回首页', cancel: false, ignoresBack: true, closeWhen }))
    return home()
  if (id_bank_member === -2) return // no decision yet: the dialog wasn't shown, because another screen is on top
  if (id_bank_member < 0) await offerQualification(screen, id_bank_member)
  else refreshTopScreen()
}
