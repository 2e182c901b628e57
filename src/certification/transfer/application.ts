import { get_division_name } from '../../common/region/region'
import type { Screen } from '../../shell/navigation'
import type { TransferApplication } from '../api'

/** Where an application stands, from its first line to the end. */
export const STEPS = ['填写资料', '提交资料', '等待审核', '等您反馈', '完成']

/** The third wrong amount freezes the account: whoever was wrong has to know it, and a second quick tap is no try. */
export function tellWrongAmount(screen: Screen): Promise<void> {
  screen.showBanner('验证金额不正确，请核对后重新输入，多次错误账户将被冻结')
  return screen.wait(1_500)
}

/** Which application the next draft goes on with; none begins a new one. */
export function continuedDraftId(cert: TransferApplication, id: number | undefined, now: number): number | undefined {
  const { identify_state, at_ltm_expired } = cert
  if (identify_state === -1) return id
  const over = identify_state === 3 && Number(at_ltm_expired) <= now
  return [-2, -3].includes(identify_state) || over ? undefined : cert.id || id
}

/** 广东省 深圳市. Hong Kong, Macau, Taiwan and overseas are no province of anything. */
export const placeName = (code: string | number | undefined): string =>
  String(code) === '999999' ? '海外' : [...new Set(get_division_name(code).split('-'))].join(' ')
