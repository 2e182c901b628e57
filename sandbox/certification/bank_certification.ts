import type { Hono } from 'hono'
import type { CertRecord } from '../../src/certification/materials/fields'
import { notify } from '../world/notices'
import { holderOf, LEAST_DEPOSIT, payIn, purseOf } from '../world/purses'
import { type Company, ok, type Person, refuseWith, requestFieldsOf, withSignedIn, type World } from '../world/world'

/** Duration of a review in the sandbox, in ms. On the real servers, a review takes a working day. */
const REVIEW_TIME = 8_000
/** Time after which the sandbox signs the contract on behalf of the user, in ms. Real users sign it on the PC site. */
const TIME_TO_SIGN = 15_000
/** Balance that a company gets on its e-account after its certification, in fen. It gets a deposit in addition. */
const FIRST_MONEY = 5_000_000

/** Certification records, keyed by the user id of the applicant. */
export const certificationFiles = () => new Map<number, CertRecord>()
export interface Image {
  imageType: string
  imageContent: string
}
/** Uploaded sets of pictures, keyed by the serial number (`txSN`) that the upload returned. */
export const imageBatches = () => new Map<string, Image[]>()

/**
 * Adds the routes for the certification by the partner bank: the user sends company data and pictures, the platform
 * reviews them, and the user signs a contract on the PC site.
 */
export function bankCertificationRoutes(app: Hono, world: World): void {
  const fileOf = ({ user }: Person) => world.data(certificationFiles).get(user.id)

  app.post('/zj/query/sign', (c) =>
    withSignedIn(c, world, ({ company }) =>
      ok(c, company?.sign_status === 2 ? { code: '2000', status: '20' } : undefined),
    ),
  )
  app.post('/zj/unfinish/cert', (c) => withSignedIn(c, world, (person) => ok(c, fileOf(person))))

  app.post('/zj/files', async (c) => {
    const { imageInfos, userType } = (await requestFieldsOf(c)) as { imageInfos?: Image[]; userType?: number }
    return withSignedIn(c, world, () => {
      if (!imageInfos?.length || imageInfos.some(({ imageContent }) => !imageContent))
        return ok(c, { code: '4001', message: '图片内容不能为空' })
      if (imageInfos.some(({ imageContent }) => /^data:|\s/.test(imageContent)))
        return ok(c, { code: '4002', message: '图片格式错误' })
      const licence = userType === 13 ? 30 : 20
      if (!imageInfos.some(({ imageType }) => Number(imageType) === licence))
        return ok(c, { code: '4003', message: '缺少营业执照' })
      const txSN = `TP${world.newId()}`
      const stored = imageInfos.map(({ imageType, imageContent }) => ({
        imageType: String(imageType),
        imageContent: `data:image/jpeg;base64,${imageContent}`,
      }))
      world.data(imageBatches).set(txSN, stored)
      return ok(c, { code: '2000', txSN, message: '' })
    })
  })
  app.post('/zj/files/:serial', (c) =>
    withSignedIn(c, world, () => ok(c, { imageInfos: world.data(imageBatches).get(c.req.param('serial')) ?? [] })),
  )

  app.post('/zj/add/update/cert', async (c) => {
    const fields = (await requestFieldsOf(c)) as CertRecord
    return withSignedIn(c, world, (person) => {
      const known = fileOf(person)
      const bound = purseOf(world, holderOf(person)).cards.findLast(({ status }) => status === '30')
      if (!bound) return refuseWith(c, '请先绑定银行卡')
      if (Number(fields.userType) !== (bound.bankAccountType === '11' ? 13 : 12))
        return refuseWith(c, '组织类型与已绑定的卡不一致')
      if (['20', '30'].includes(String(known?.status))) return refuseWith(c, '资料已提交，暂不能修改')
      const txSN = known?.txSN ?? `RZ${world.newId()}`
      const checked = { idcard_valid: String(fields.idcard_valid ?? ''), cert_valid: String(fields.cert_valid ?? '') }
      world.data(certificationFiles).set(person.user.id, { ...fields, ...checked, txSN, status: '10' })
      return ok(c, { txSN, ...checked })
    })
  })

  app.post('/zj/submit/cert', async (c) => {
    const { txSN } = await requestFieldsOf(c)
    return withSignedIn(c, world, (person) => {
      const file = fileOf(person)
      if (!file || file.txSN !== txSN) return refuseWith(c, '认证资料不存在')
      if (!world.data(imageBatches).has(String(file.imageCollectionTxSN)))
        return ok(c, { code: '4004', message: '请先上传全部证件照片' })
      if (file.status !== '20') world.after(REVIEW_TIME, () => review(world, person, file))
      file.status = '20'
      return ok(c, { code: '2000', message: '' })
    })
  })

  /** Signs a user's contract at once. Only tests and testers use this route: real users sign on the PC site. */
  app.post('/sandbox/sign', async (c) => {
    const person = world.person(String((await requestFieldsOf(c)).as))
    if (!person.company) return refuseWith(c, '尚未通过审核，没有可签的合同')
    sign(world, person)
    return ok(c)
  })
}

/**
 * Ends a review. To let testers see both results, it refuses companies with "退回" ("returned") in their name, and
 * accepts all others.
 */
function review(world: World, person: Person, file: CertRecord): void {
  const refused = String(file.corporationName || file.retailerName).includes('退回')
  if (refused) refuseFile(file)
  else {
    acceptFile(world, person, file)
    world.after(TIME_TO_SIGN, () => sign(world, person))
  }
  tellReviewed(world, person, !refused, '沙箱稍后会替您在PC版完成在线签约')
}

/** Completes the certification after the contract was signed. From now on, the company can trade. */
function sign(world: World, person: Person): void {
  if (!person.company || person.company.sign_status === 2) return
  person.company.sign_status = 2
  makeAdministrator(person)
  payInitialFunds(world, person)
}

export function tellReviewed(world: World, person: Person, passed: boolean, next = '请查看并完成最后一步'): void {
  const told = passed
    ? { type_msg: 31, content_msg: '企业实名认证审核通过', text: next }
    : { type_msg: 32, content_msg: '企业实名认证审核未通过', text: '请查看原因，修改后重新提交' }
  notify(world, holderOf(person), { ...told, id_ref: person.user.id })
}

/**
 * Pays a balance and a deposit into the e-account of a newly certified company. Enterprises can top up their e-account
 * only on the PC site, which the sandbox doesn't have.
 */
export function payInitialFunds(world: World, person: Person): void {
  const holder = holderOf(person)
  if (purseOf(world, holder).topUps.length) return // the older certification has already paid this money
  payIn(world, holder, 'balance', FIRST_MONEY)
  payIn(world, holder, 'deposit', LEAST_DEPOSIT)
  const text = '银行已转入首笔款项：账户余额 ¥50,000，保证金 ¥5,000。现在可以开通店铺、报价和下单'
  notify(world, holder, { type_msg: 31, content_msg: '企业实名认证已完成', text, id_ref: person.user.id })
}

export const refuseFile = (file: CertRecord): CertRecord =>
  Object.assign(file, { status: '40', message: '营业执照照片不清晰，请重新拍摄后上传' })

export function acceptFile(world: World, person: Person, file: CertRecord): void {
  file.status = '30'
  const company_name = String(file.corporationName || file.retailerName)
  saveCompany(world, person, { company_name, org_type: Number(file.userType) === 13 ? 2 : 1, sign_status: 1 })
}

/**
 * Creates the user's company, and passes his bound bank cards on to it. If he already has a company, updates its
 * record.
 */
export function saveCompany(world: World, person: Person, record: Omit<Company, 'company_id'>): void {
  if (person.company) return void Object.assign(person.company, record)
  const { cards } = purseOf(world, holderOf(person))
  person.company = { company_id: world.newId(), ...record }
  world.companies.set(person.company.company_id, person.company)
  purseOf(world, holderOf(person)).cards = cards
}

/** Makes a user the administrator of the company that he has certified. */
export function makeAdministrator(person: Person): void {
  person.roles = [...new Set([...person.roles, 1, 2])]
  person.user.is_identify = 2
}
