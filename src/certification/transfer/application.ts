import { get_division_name } from '../../common/region/region'
import type { Screen } from '../../shell/navigation'
import type { TransferApplication } from '../api'

/** Names of the steps of a certification by a small bank transfer. */
export const STEPS = ['填写资料', '提交资料', '等待审核', '等您反馈', '完成']

/**
 * Shows that the amount was wrong, and waits for 1.5 s. The third wrong amount freezes the account, so a quick second
 * tap must not count as another attempt.
 */
export function tellWrongAmount(screen: Screen): Promise<void> {
  screen.showBanner('验证金额不正确，请核对后重新输入，多次错误账户将被冻结')
  return screen.wait(1_500)
}

/**
 * Returns the id of the application in which the next draft is saved. `undefined`: the old application has expired or
 * is frozen, so the draft starts a new one.
 */
export function continuedDraftId(cert: TransferApplication, id: number | undefined, now: number): number | undefined {
  const { identify_state, at_ltm_expired } = cert
  if (identify_state === -1) return id
  const over = identify_state === 3 && Number(at_ltm_expired) <= now
  return [-2, -3].includes(identify_state) || over ? undefined : cert.id || id
}

/** Returns province and city, such as "广东省 深圳市", but only one name for Hong Kong, Macau, Taiwan and overseas. */
export const placeName = (code: string | number | undefined): string =>
  String(code) === '999999' ? '海外' : [...new Set(get_division_name(code).split('-'))].join(' ')
