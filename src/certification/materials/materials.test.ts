import { expect, test } from 'vitest'
import { fillMaterialsFrom, type Materials, newMaterials, normalizeTexts, toRequestBody } from './fields'
import { markPhotosSent, setPhoto, toPhotoSet } from './photos'
import { reviewRows } from './review'
import { rulesOf } from './rules'

const materials = (given: Partial<Materials> = {}): Materials => ({ ...newMaterials(), ...given })
const photo = () => ({ src: 'data:,', content: 'AA==' })

test('each kind of applicant sends only the dates of its own documents, without dashes', () => {
  const dates = (given: Partial<Materials>) =>
    Object.keys(toRequestBody(materials(given)))
      .filter((name) => name.endsWith('Date'))
      .map((name) => name.replace(/(Iss|Expiry)Date$/, ''))
  expect(new Set(dates({}))).toEqual(new Set(['legalPerson', 'allLicence']))
  expect(new Set(dates({ my_type: 2 }))).toEqual(new Set(['legalPerson', 'allLicence', 'consignee']))
  expect(new Set(dates({ userType: 13 }))).toEqual(new Set(['manager', 'retailerLicense']))
  expect(
    toRequestBody(materials({ my_type: 3, legalPersonIssDate: '2018-06-12', idcard_choose_type: 2 })),
  ).toMatchObject({
    legalCredentialType: 6,
    legalPersonIssDate: '20180612',
    legalPersonExpiryDate: '99991231',
  })
})

test('loading an incomplete record keeps the other form values, such as the legal form that the bank card has set', () => {
  const shop = materials({ userType: 13, bank_type: 1 })
  fillMaterialsFrom(shop, {
    retailerName: '予白电子',
    retailerLicenseExpiryDate: '99991231',
    legalCredentialType: '5',
    scale: null,
  })
  expect(shop).toMatchObject({ userType: 13, retailerName: '予白电子', cert_choose_type: 2, my_type: 2, scale: '' })
})

test('photos are sent only as a complete set, and replacing a sent photo starts a new set', () => {
  const company = materials({ img1: photo(), img2: photo() })
  expect(toPhotoSet(company)).toBeUndefined()
  Object.assign(company, { img3: photo(), img4: photo() })
  expect(toPhotoSet(company)!.imageInfos.map(({ imageType }) => imageType)).toEqual([20, 10, 11, 21])
  company.img5 = photo() // photo of an agent, left over from before the user chose "mainland resident"
  markPhotosSent(company, 'TP1')
  expect([company.img1, company.img5]).toEqual([{ src: 'data:,' }, null])
  setPhoto(company, 3, photo())
  expect([company.imageCollectionTxSN, company.img1, company.img4]).toEqual(['', null, null])
  expect(toPhotoSet(materials({ userType: '13' as never, img1: photo(), img2: photo(), img3: photo() }))).toMatchObject(
    {
      userType: 13,
      imageInfos: [{ imageType: 30 }, { imageType: 10 }, { imageType: 11 }],
    },
  )
})

test.each([
  ['corporationName', ' 栗芽 电子(福田)　分公司', {}, ''],
  ['unifiedSocialCreditCode', '9144 0300 MA00 0001 25', {}, ''],
  ['unifiedSocialCreditCode', '91440300ma00000125', {}, ''],
  ['unifiedSocialCreditCode', '91440300MA0000012', {}, '社会信用代码长度必须为18位'],
  ['managerCredentialNumber', '44030119880101001x', { userType: 13 }, ''],
  ['authCapital', '999999999999', {}, ''],
  ['authCapital', '01', {}, '注册资本必须为纯数字'],
  ['corEmail', 'A.B@liya.com.cn', {}, ''],
  ['corEmail', 'a@Liya.com', {}, '请输入正确的企业邮箱'],
  ['corEmail', 'a@liya.example', {}, '请输入正确的企业邮箱'],
  ['legalPersonName', '阿依古丽·买买提江·阿卜杜热合曼', {}, ''],
  ['legalPersonName', '陈1', {}, '请输入正确的法人姓名'],
  ['legalCredentialNumber', 'H12345678', { my_type: 2 }, ''],
  ['legalCredentialNumber', '12345678', { my_type: 2 }, '请输入正确的法人通行证件号'],
  ['legalCredentialNumber', '12345678', { my_type: 3 }, ''],
  ['consigneeCredentialNumber', 'H12345678', { my_type: 2 }, '请输入经办人通行证件号'],
  ['managerCredentialNumber', 'H12345678', { userType: 13 }, '请输入正确的法人身份证号'],
  ['basicAcctNo', '12345', { userType: 13 }, '请输入长度为6-23位个人银行卡号'],
] as const)('the error for %s with the text "%s" and the form values %o is "%s"', (name, text, given, wrong) => {
  const filled = materials({ ...given, [name]: text })
  normalizeTexts(filled)
  const rule = rulesOf(filled, true)[name]!
  expect(rule.fits!.test(filled[name]) ? '' : rule.wrong).toBe(wrong)
})

test('a document that is valid forever needs no expiry date, and a draft may have empty fields', () => {
  const missing = (given: Partial<Materials>, draft = false) =>
    Object.values(rulesOf(materials(given), draft)).flatMap((rule) => rule?.missing || [])
  expect(missing({})).toContain('请选择营业执照截止日期')
  expect(missing({ cert_choose_type: 2 })).not.toContain('请选择营业执照截止日期')
  expect(missing({}, true)).toEqual([])
})

test('the summary before submitting shows a permit if the legal representative has no identity card', () => {
  const names = reviewRows(materials({ my_type: 2 })).map(({ name }) => name)
  expect(names).toEqual(
    expect.arrayContaining(['法人通行证件号', '法人通行证有效期', '港澳居民通行证反面', '企业银行卡号']),
  )
  expect(names).not.toContain('法人身份证人像面')
})
