/** What an entry must hold: a message when it is empty, another when it does not fit. */
export interface Rule {
  reg: RegExp
  msg1: string
  msg2: string
}

/** The message for a value, or the empty text when it passes. Nothing is trimmed. */
export const check = (value: string, { reg, msg1, msg2 }: Rule): string => (!value ? msg1 : reg.test(value) ? '' : msg2)

/** A mainland mobile number. */
export const MOBILE = /^1[3-9]\d{9}$/
/** Six characters or more, and not all digits, all small letters, all capitals or all signs. */
export const PASSWORD = /^(?!(\d+|[a-z]+|[A-Z]+|[~!@#$%^&*]+)$)[\w~!@#$%^&*]{6,}$/
export const MAIL = /^[A-Za-z\d]+([-_.][A-Za-z\d]+)*@([A-Za-z\d]+[-.])+[A-Za-z\d]{2,5}$/

const PASSWORD_WORDS = '密码格式为长度6位及以上，字母、数字或符号组合'
const kinds = {
  account: { reg: new RegExp(`${MOBILE.source}|${MAIL.source}`), msg: '请输入正确的手机号或邮箱号' },
  phone: { reg: MOBILE, msg: '请输入正确的手机号' },
  code: { reg: /^\d{6}$/, msg: '请输入6位数字的验证码' },
  password: { reg: PASSWORD, msg: PASSWORD_WORDS },
  pwd: { reg: PASSWORD, msg: PASSWORD_WORDS },
  pwd_again: { reg: PASSWORD, msg: PASSWORD_WORDS },
  email: { reg: /^[\w\-.]+@[\w\-.]+\.[A-Za-z]{2,4}$/, msg: '请输入正确的邮箱格式' },
}

export type Kind = keyof typeof kinds

/** The empty text when a value is of this kind, otherwise what to tell the user. */
export const validator = (value: string, kind: Kind): string => (kinds[kind].reg.test(value) ? '' : kinds[kind].msg)

/** The rule of a kind, where an empty entry has a message of its own. */
export const ruleOf = (kind: Kind, msg1: string): Rule => ({ reg: kinds[kind].reg, msg1, msg2: kinds[kind].msg })
