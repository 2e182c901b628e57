import type { Rule } from './form'

/** A mainland mobile number. */
export const MOBILE_PATTERN = /^1[3-9]\d{9}$/
/** Six characters or more, and not all digits, all small letters, all capitals or all signs. */
export const PASSWORD_PATTERN = /^(?!(\d+|[a-z]+|[A-Z]+|[~!@#$%^&*]+)$)[\w~!@#$%^&*]{6,}$/
export const MAIL_PATTERN = /^[A-Za-z\d]+([-_.][A-Za-z\d]+)*@([A-Za-z\d]+[-.])+[A-Za-z\d]{2,5}$/

/** What more than one form asks for. */
const kinds = {
  account: { fits: new RegExp(`${MOBILE_PATTERN.source}|${MAIL_PATTERN.source}`), wrong: '请输入正确的手机号或邮箱号' },
  phone: { fits: MOBILE_PATTERN, wrong: '请输入正确的手机号' },
  code: { fits: /^\d{6}$/, wrong: '请输入6位数字的验证码' },
  password: { fits: PASSWORD_PATTERN, wrong: '密码格式为长度6位及以上，字母、数字或符号组合' },
  email: { fits: /^[\w\-.]+@[\w\-.]+\.[A-Za-z]{2,4}$/, wrong: '请输入正确的邮箱格式' },
}
type Kind = keyof typeof kinds

export const matchesRule = (kind: Kind, value: string): boolean => kinds[kind].fits.test(value)

/** The rule for a field that must hold this, with what its empty box asks for. */
export const fieldRule = (kind: Kind, hint?: string, missing = kinds[kind].wrong): Rule => ({
  ...kinds[kind],
  hint,
  missing,
})
