/** Kinds of applicants to which a field can be limited: companies, individual businesses, companies with an agent. */
type Sender = 'enterprise' | 'individual' | 'consignee'

interface Column {
  /** Initial value. `undefined`: the field is sent only if the stored record has it. */
  start: string | number | null | undefined
  /** Label in the summary before submitting. For a validity period, only the start date has a label. */
  name?: string
  /** The only kind of applicant that sends this field. By default, all send it. */
  to?: Sender
  /** True if the field isn't read from the stored record, because its value is constant or calculated. */
  fixed?: true
  /** True for codes that can contain letters. The app converts them to upper case. */
  capitals?: true
}

/** All fields of a certification record, in the order in which they are sent. */
export const FIELDS = {
  corporationName: { start: '', name: '公司名称' },
  corporationShort: { start: '', name: '公司简称' },
  legalPersonContactNumber: { start: '', name: '法人联系电话' },
  legalPersonEmail: { start: '', name: '法人邮箱' },
  corEmail: { start: '', name: '企业邮箱' },
  unifiedSocialCreditCode: { start: '', name: '统一社会信用代码', capitals: true },
  corAddress: { start: '', name: '营业执照住所' },
  cert_valid: { start: '' },
  legalPersonName: { start: '', name: '法人姓名' },
  legalCredentialNumber: { start: '', name: '法人身份证号', capitals: true },
  idcard_valid: { start: '' },
  bank_acct_name: { start: '' },
  basicAcctNo: { start: '', name: '银行卡号' },
  approvalNo: { start: '', name: '开户许可证核准号', capitals: true },
  bank_name: { start: '' },
  bank_code: { start: '' },
  bank_branch_code: { start: '' },
  corAddress_left: { start: '', fixed: true },
  corAddress_right: { start: '', fixed: true },
  /** Kind of company: a value of `COMPANY_TYPES`. */
  type: { start: 1 },
  /** Owner of the bank card. 1: a person, 2: a company. */
  bank_type: { start: 2 },
  /**
   * Legal form of the applicant: a value of `LEGAL_FORMS`. Depends on whether the bound bank card is a person's or a
   * company's.
   */
  userType: { start: 12 },
  legalPersonIssDate: { start: '', name: '法人身份证有效期', to: 'enterprise' },
  legalPersonExpiryDate: { start: '', to: 'enterprise' },
  allLicenceIssDate: { start: '', name: '营业期限', to: 'enterprise' },
  allLicenceExpiryDate: { start: '', to: 'enterprise' },
  id_division: { start: null, fixed: true },
  businessType: { start: 10, fixed: true },
  /**
   * Identity document of the legal representative. 0: identity card, 5: permit for residents of Hong Kong and Macau, 6:
   * permit for residents of Taiwan. Calculated from `my_type`.
   */
  legalCredentialType: { start: 0, fixed: true },
  scale: { start: '' },
  authCapital: { start: '', name: '注册资本' },
  businessScope: { start: '', fixed: true },
  corType: { start: '' },
  imageCollectionTxSN: { start: '' },
  industryBelongType: { start: '', fixed: true },
  industry: { start: '', fixed: true },
  categoryType: { start: '', fixed: true },
  industryBelongType_name: { start: '', fixed: true },
  industry_name: { start: '', fixed: true },
  categoryType_name: { start: '', fixed: true },
  managerName: { start: '', name: '法人姓名' },
  managerCredentialType: { start: 0, fixed: true },
  managerCredentialNumber: { start: '', name: '法人身份证号', capitals: true },
  managerIssDate: { start: '', name: '法人身份证有效期', to: 'individual' },
  managerExpiryDate: { start: '', to: 'individual' },
  managerContactNumber: { start: '', name: '法人手机号码' },
  retailerRegNumber: { start: '', name: '统一社会信用代码', capitals: true },
  retailerName: { start: '', name: '营业执照名称' },
  retailerLicenseIssDate: { start: '', name: '营业期限', to: 'individual' },
  retailerLicenseExpiryDate: { start: '', to: 'individual' },
  retailerAddress: { start: '', name: '营业执照住所' },
  consigneeName: { start: '', name: '经办人姓名', to: 'consignee' },
  consigneeCredentialType: { start: 0, fixed: true, to: 'consignee' },
  consigneeCredentialNumber: { start: '', name: '经办人身份证号', to: 'consignee', capitals: true },
  consigneeIssDate: { start: '', name: '经办人身份证有效期', to: 'consignee' },
  consigneeExpiryDate: { start: '', to: 'consignee' },
  consigneeContactNumber: { start: '', name: '经办人联系电话', to: 'consignee' },
  /** Origin of the legal representative. 1: mainland, 2: Hong Kong or Macau, 3: Taiwan. */
  my_type: { start: 1, fixed: true },
  phone: { start: undefined },
  managerEmail: { start: '', name: '法人邮箱' },
} satisfies Record<string, Column>

export type FieldName = keyof typeof FIELDS
type Fields = { -readonly [N in FieldName]: (typeof FIELDS)[N]['start'] }
const columns = Object.entries(FIELDS) as [FieldName, Column][]

/**
 * Validity periods of documents. Each value is the name of the form field that says how the period ends. 1: on a date,
 * 2: never.
 */
export const PERIODS = {
  allLicence: 'cert_choose_type',
  retailerLicense: 'cert_choose_type',
  legalPerson: 'idcard_choose_type',
  manager: 'idcard_choose_type',
  consignee: 'jbidcard_choose_type',
} as const
export type Period = keyof typeof PERIODS
const periods = Object.entries(PERIODS) as [Period, (typeof PERIODS)[Period]][]
export const NO_EXPIRY = '99991231'

/** Photo in the form. `content`: its Base64 data, if it hasn't been sent to the bank yet. */
export interface Photo {
  src: string
  content?: string
}
export type PhotoSlot = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10

/** All data of the form: the fields, how each period ends, and the photos in their numbered slots. */
export type Materials = Fields &
  Record<(typeof PERIODS)[Period], 1 | 2> & { [S in PhotoSlot as `img${S}`]: Photo | null }

export const LEGAL_FORMS = [
  { value: 12, text: '企业' },
  { value: 13, text: '个体工商户' },
]
export const COMPANY_TYPES = [
  { value: 1, text: '贸易商' },
  { value: 2, text: '终端工厂' },
  { value: 3, text: '原厂' },
  { value: 4, text: '代理商' },
]

export const newMaterials = (): Materials => ({
  ...(Object.fromEntries(columns.map(([name, { start }]) => [name, start])) as Fields),
  cert_choose_type: 1,
  idcard_choose_type: 1,
  jbidcard_choose_type: 1,
  img1: null,
  img2: null,
  img3: null,
  img4: null,
  img5: null,
  img6: null,
  img7: null,
  img8: null,
  img9: null,
  img10: null,
})

export const isIndividual = ({ userType }: Pick<Materials, 'userType'>): boolean => Number(userType) === 13

/**
 * Sets the legal form that fits the type of the bound bank card. 11 (a person's card): individual business. 12 (a
 * company's card): company.
 */
export function setUserTypeByCard(materials: Materials, bankAccountType: string | number | undefined): void {
  if (Number(bankAccountType) === 11) Object.assign(materials, { userType: 13, bank_type: 1 })
  if (Number(bankAccountType) === 12) Object.assign(materials, { userType: 12, bank_type: 2 })
}

/** Certification record as the server stores it: the sent fields, and the state of the review. */
export type CertRecord = Partial<Record<FieldName, unknown>> & {
  txSN?: string
  /** "20": in review, "30": accepted, "40": refused; anything else: draft. */
  status?: string | number
  /** Reason for a refusal. */
  message?: string
}

/** Copies a stored record into the form. Fields that the record lacks stay unchanged. */
export function fillMaterialsFrom(materials: Materials, record: CertRecord): void {
  for (const [name, { start, fixed }] of columns) {
    const stored = record[name]
    if (fixed || !stored || typeof stored === 'object') continue
    Object.assign(materials, { [name]: typeof start === 'string' ? String(stored) : stored })
  }
  materials.my_type = { 5: 2, 6: 3 }[Number(record.legalCredentialType)] ?? 1
  for (const [period, ends] of periods) if (record[`${period}ExpiryDate`] === NO_EXPIRY) materials[ends] = 2
}

/**
 * Formats the texts of the form as in official documents: without spaces, with full-width brackets, and codes in upper
 * case.
 */
export function normalizeTexts(materials: Materials): void {
  for (const [name, { capitals }] of columns) {
    const value = materials[name]
    if (typeof value !== 'string') continue
    const text = value.replace(/\s/g, '').replaceAll('(', '（').replaceAll(')', '）')
    Object.assign(materials, { [name]: capitals ? text.toUpperCase() : text })
  }
}

/**
 * Returns the record to send to the server. Side effect: in the form, periods without end get the expiry date
 * 9999-12-31.
 */
export function toRequestBody(materials: Materials): Record<string, unknown> {
  for (const [period, ends] of periods) if (materials[ends] === 2) materials[`${period}ExpiryDate`] = NO_EXPIRY
  materials.legalCredentialType = { 1: 0, 2: 5, 3: 6 }[materials.my_type] ?? 0
  const individual = isIndividual(materials)
  const sends = { individual, enterprise: !individual, consignee: !individual && materials.my_type !== 1 }
  const sent = columns.filter(([, { to }]) => !to || sends[to])
  return Object.fromEntries(
    sent.map(([name]) => [name, name.endsWith('Date') ? String(materials[name]).replaceAll('-', '') : materials[name]]),
  )
}
