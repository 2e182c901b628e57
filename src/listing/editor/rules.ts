import type { Rule } from '../../common/form'

/** Makes the rule for a required text. `wrong`: the error if its length isn't between `least` and `most` characters. */
const requiredText = (hint: string, missing: string, [least, most]: [number, number], wrong: string): Rule => ({
  hint,
  missing,
  also: (given) => (/\S/.test(given) ? (given.length < least || given.length > most) && wrong : missing),
})

export const CODE_RULE = requiredText(
  '请输入型号',
  '型号不能为空，请填写精准的型号',
  [2, 40],
  '请输入正确的型号，型号必须为2-40位字符组合',
)
export const BRAND_RULE = requiredText(
  '请输入品牌名称',
  '品牌不能为空',
  [1, 35],
  '请输入正确的品牌，品牌必须为1-35位字符组合',
)

const MOST = 200_000_000
export const countRule = (wrong: string): Rule<string | null> => ({
  hint: '输入数量小于2亿,不能为小数',
  also: (given) => Number(given) > MOST && wrong,
})
