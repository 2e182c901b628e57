import { showConfirm } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { refreshTopScreen, type Screen } from '../../shell/navigation'
import { TABS } from '../../shell/route_registry'
import { askOwnCompany, NOT_KNOWN } from '../../shell/signed_in_user'
import { applyAsBuyer } from '../api'

/** Whether a company may buy at auctions: -1 it hasn't applied, -2 it has, 0 and more yes. */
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
  const response = await showLoadingWhile('申请中', applyAsBuyer()) // nothing else shows that the tap counted
  await offerQualification(screen, screen.checkSuccess(response) ? (response.data ?? id_bank_member) : id_bank_member)
}

/** Its box closes alone once there is a decision. Who may buy now goes on with his lot. */
async function awaitReview(screen: Screen, home: () => void): Promise<void> {
  let standing = -2
  async function closeWhen(): Promise<void> {
    do {
      await screen.wait(5_000)
      const company = await askOwnCompany()
      if (company !== NOT_KNOWN && company) standing = Number(company.id_bank_member)
    } while (standing === -2)
  }
  const text = '已申请竞品买家资格，正在审核中...'
  if (await screen.showConfirm({ text, confirm: '返回首页', cancel: false, ignoresBack: true, closeWhen }))
    return home()
  if (standing === -2) return // nobody was there to read it
  if (standing < 0) await offerQualification(screen, standing)
  else refreshTopScreen()
}
