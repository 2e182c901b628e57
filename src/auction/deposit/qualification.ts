import type { Screen } from '../../shell/navigation'
import { TABS } from '../../shell/registry'
import { server } from '../../shell/server'
import { askCompany, unknown } from '../../shell/who'

/** Whether a company may buy at auctions: -1 it hasn't applied, -2 it has, 0 and more yes. */
export async function checkQualification(screen: Screen): Promise<void> {
  const company = await askCompany()
  if (company !== unknown && company) await offerQualification(screen, Number(company.id_bank_member))
}

async function offerQualification(screen: Screen, id_bank_member: number): Promise<void> {
  if (!(id_bank_member < 0)) return
  if (id_bank_member !== -1) {
    const text =
      id_bank_member === -2 ? '已申请竞品买家资格，正在审核中...' : '要使用竞品买家功能，请先申请获取竞品买家资格'
    if (await screen.ask({ title: '提示', text, confirm: '返回首页', cancel: false })) screen.open(TABS.mall)
    return
  }
  const wants = await screen.ask({
    title: '提示',
    text: '要使用竞品买家功能，请先申请获取竞品买家资格',
    confirm: '确认申请',
    cancel: '返回首页',
  })
  if (!screen.state.shown) return
  if (!wants) return screen.open(TABS.mall)
  const answer = await server.get<never, { id_bank_member?: number | string }>('/company/apply/bankmember')
  const applied = screen.took(answer)
  await offerQualification(screen, applied ? Number(answer.id_bank_member) : id_bank_member)
}
