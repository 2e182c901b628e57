import type { Rule, Rules } from '../../common/form'
import { isIndividual, type Materials } from './fields'

const from = (least: number, most: number) => new RegExp(`^[^]{${least},${most}}$`)
const CREDIT_CODE = { fits: /^[\dA-Z]{18}$/, wrong: '社会信用代码长度必须为18位' }
/** Name of a person. "·" separates the parts of transcribed names, such as 阿依古丽·买买提江. */
const PERSON = /^[\u4e00-\u9fa5a-zA-Z·]{2,30}$/
const PHONE = /^\d{11}$/
const ID_CARD = /^[\dA-Z]{18}$/
const MAIL = /^\S+@[a-z\d.-]+\.([a-z]{2,6}|[\u2e80-\u9fff]{2,3})$/
const ACCOUNT = /^\d{6,23}$/

/** Returns the rule for a text field. `what`: the field's name in messages, `fits`: the pattern for its text. */
const typed = (what: string, fits: RegExp, wrong = `请输入正确的${what}`, hint = `请输入${what}`): Rule => ({
  hint,
  missing: `请输入${what}`,
  fits,
  wrong,
})

type Checks = Rules<Materials>

/** Rules for a company. Errors are shown in this order, which differs slightly from the order of the form. */
function enterprise({ my_type, cert_choose_type, idcard_choose_type, jbidcard_choose_type }: Materials): Checks {
  const mainland = my_type === 1
  const credential = mainland ? '身份证' : '通行证'
  const permit = my_type === 3 ? /^([\dA-Z]{18}|[A-Z]\d{8,11}|\d{8})$/ : /^([\dA-Z]{18}|[A-Z]\d{8,11})$/
  return {
    scale: { missing: '请选择企业规模' },
    corType: { missing: '请选择企业类型' },
    corporationName: typed('公司名称', from(2, 64), undefined, '请输入与营业执照一致的公司全称'),
    corporationShort: typed('公司简称', from(2, 64)),
    corEmail: typed('企业邮箱', MAIL),
    authCapital: typed('注册资本', /^[1-9]\d{0,11}$/, '注册资本必须为纯数字'),
    unifiedSocialCreditCode: {
      ...CREDIT_CODE,
      hint: '请输入营业执照统一社会信用代码',
      missing: '请输入统一社会信用代码',
    },
    corAddress: typed('营业执照住所', from(4, 128)),
    allLicenceIssDate: { hint: '成立日期', missing: '请选择营业执照成立日期' },
    allLicenceExpiryDate: { hint: '截止日期', missing: cert_choose_type === 1 ? '请选择营业执照截止日期' : '' },
    img3: { missing: '请上传营业执照' },
    legalPersonName: typed('法人姓名', PERSON),
    legalPersonContactNumber: typed('法人联系电话', PHONE, '请正确输入11位的法人联系电话'),
    legalCredentialNumber: typed(mainland ? '法人身份证号' : '法人通行证件号', permit),
    legalPersonEmail: typed('法人邮箱', MAIL),
    legalPersonIssDate: { hint: '起始日期', missing: `请选择法人${credential}起始日期` },
    legalPersonExpiryDate: {
      hint: '截止日期',
      missing: idcard_choose_type === 1 ? `请选择法人${credential}截止日期` : '',
    },
    ...(mainland
      ? { img1: { missing: '请上传法人身份证照片国徽面' }, img2: { missing: '请上传法人身份证照片人像面' } }
      : {
          consigneeName: typed('经办人姓名', PERSON),
          consigneeContactNumber: typed('经办人联系电话', PHONE, '请正确输入11位的经办人联系电话'),
          consigneeCredentialNumber: typed('经办人身份证号', ID_CARD, '请输入经办人通行证件号'),
          consigneeIssDate: { hint: '起始日期', missing: '请选择经办人身份证起始日期' },
          consigneeExpiryDate: {
            hint: '截止日期',
            missing: jbidcard_choose_type === 1 ? '请选择经办人身份证截止日期' : '',
          },
          img5: { missing: '请上传经办人身份证照片国徽面' },
          img6: { missing: '请上传经办人身份证照片人像面' },
        }),
    ...(my_type === 2 && {
      img7: { missing: '请上传港澳居民通行证正面' },
      img8: { missing: '请上传港澳居民通行证反面' },
    }),
    ...(my_type === 3 && {
      img9: { missing: '请上传台湾居民通行证正面' },
      img10: { missing: '请上传台湾居民通行证反面' },
    }),
    basicAcctNo: typed('企业银行卡号', ACCOUNT, '请输入长度为6-23位企业银行卡号'),
    approvalNo: typed('开户许可证核准号', /^[\dA-Z]{14}$/),
  }
}

const individual = ({ cert_choose_type, idcard_choose_type }: Materials): Checks => ({
  retailerRegNumber: { ...CREDIT_CODE, hint: '请输入统一社会信用代码', missing: '请输入统一社会信用代码' },
  retailerName: typed('营业执照名称', from(2, 64)),
  retailerAddress: typed('营业执照住所', from(4, 128)),
  retailerLicenseIssDate: { hint: '成立日期', missing: '请选择营业执照成立日期' },
  retailerLicenseExpiryDate: { hint: '截止日期', missing: cert_choose_type === 1 ? '请选择营业执照截止日期' : '' },
  img3: { missing: '请上传营业执照' },
  managerName: typed('法人姓名', PERSON),
  managerContactNumber: typed('法人联系电话', PHONE, '请正确输入11位的法人联系电话'),
  managerCredentialNumber: typed('法人身份证号', ID_CARD),
  managerEmail: typed('法人邮箱', MAIL),
  managerIssDate: { hint: '起始日期', missing: '请选择身份证起始日期' },
  managerExpiryDate: { hint: '截止日期', missing: idcard_choose_type === 1 ? '请选择身份证截止日期' : '' },
  img2: { missing: '请上传身份证照片人像面' },
  img1: { missing: '请上传身份证照片国徽面' },
  basicAcctNo: typed('个人银行卡号', ACCOUNT, '请输入长度为6-23位个人银行卡号'),
})

/** Returns the validation rules for the form. In a draft, fields may be empty, but not wrong. */
export function rulesOf(materials: Materials, draft: boolean): Checks {
  const rules = isIndividual(materials) ? individual(materials) : enterprise(materials)
  if (!draft) return rules
  return Object.fromEntries(Object.entries(rules).map(([name, rule]) => [name, { ...rule, missing: undefined }]))
}
