import type { Rules } from '../../common/form'
import type { Address } from '../../trade/order/address'

/** A mobile number of the mainland, of Hong Kong or of Taiwan. */
const PHONE = /^(1[3-9]\d{9}|(\+?852-?)?[569]\d{3}-?\d{4}|(\+?886-?|0)?9\d{8})$/

/** In the order in which they are told. `words` are those that no address may hold. */
export function addressRules(words: string[]): Rules<Pick<Address, 'uname' | 'phone' | 'address' | 'id_division'>> {
  const holds = (text: string) => words.some((word) => text.includes(word))
  return {
    uname: {
      hint: '请输入收货人姓名',
      missing: '收件人不能为空',
      also: (text) => holds(text) && '收件人姓名包含违禁词',
    },
    phone: { hint: '请输入收货人电话', missing: '手机号不能为空', fits: PHONE, wrong: '请输入正确的手机号' },
    address: {
      hint: '请输入详细地址',
      missing: '详细地址不能为空',
      also: (text) => holds(text) && '详细地址包含违禁词',
    },
    id_division: { hint: '请选择地区', missing: '请选择城市' },
  }
}
