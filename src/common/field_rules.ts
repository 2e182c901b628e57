import type { Rule } from './form'

/** A mobile number of mainland China. */
export const MOBILE_PATTERN = /^1[3-9]\d{9}$/
/** A password: at least six characters, and not only digits, only lower-case, only upper-case or only signs. */
export const PASSWORD_PATTERN = /^(?!(\d+|[a-z]+|[A-Z]+|[~!@#$%^&*]+)$)[\w~!@#$%^&*]{6,}$/
export const MAIL_PATTERN = /^[A-Za-z\d]+([-_.][A-Za-z\d]+)*@([A-Za-z\d]+[-.])+[A-Za-z\d]{2,5}$/

/** Patterns and error texts for fields that occur in several forms. */
const kinds = {
  account: { fits: new RegExp(`${MOBILE_PATTERN.source}|${MAIL_PATTERN.source}`), wrong: '请输入正确的手机号或邮箱号' },
  phone: { fits: MOBILE_PATTERN, wrong: '请输入正确的手机号' },
  code: { fits: /^\d{6}$/, wrong: '请输入6位数字的验证码' },
  password: { fits: PASSWORD_PATTERN, wrong: '密码格式为长度6位及以上，字母、数字或符号组合' },
  email: { fits: /^[\w\-.]+@[\w\-.]+\.[A-Za-z]{2,4}$/, wrong: '请输入正确的邮箱格式' },
}
type Kind = keyof typeof kinds

export const matchesRule = (kind: Kind, value: string): boolean => kinds[kind].fits.test(value)

/** Returns the form rule for a required field. `hint`: the placeholder. `missing`: the error text for an empty field. */
export const fieldRule = (kind: Kind, hint?: string, missing = kinds[kind].wrong): Rule => ({
  ...kinds[kind],
  hint,
  missing,
})
