import type { Rules } from '../../common/form'
import type { Address } from '../../trade/order/address'

/** Mobile numbers of mainland China, Hong Kong and Taiwan. */
const PHONE = /^(1[3-9]\d{9}|(\+?852-?)?[569]\d{3}-?\d{4}|(\+?886-?|0)?9\d{8})$/

/** Returns the rules of the address form, in the order in which their errors are shown. `words`: forbidden words. */
export function addressRules(words: string[]): Rules<Pick<Address, 'uname' | 'phone' | 'address' | 'id_division'>> {
  const hasForbiddenWord = (text: string) => words.some((word) => text.includes(word))
  return {
    uname: {
      hint: '请输入收货人姓名',
      missing: '收件人不能为空',
      also: (text) => hasForbiddenWord(text) && '收件人姓名包含违禁词',
    },
    phone: { hint: '请输入收货人电话', missing: '手机号不能为空', fits: PHONE, wrong: '请输入正确的手机号' },
    address: {
      hint: '请输入详细地址',
      missing: '详细地址不能为空',
      also: (text) => hasForbiddenWord(text) && '详细地址包含违禁词',
    },
    id_division: { hint: '请选择地区', missing: '请选择城市' },
  }
}
