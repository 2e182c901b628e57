import { newMaterials, toRequestBody } from '../../src/certification/materials/fields'
import { sendCardVerification } from '../wallet/cards'
import { purseOf } from '../world/purses'
import { parseTable } from '../world/sellers'
import type { Person, World } from '../world/world'
import { acceptFile, certificationFiles, imageBatches, refuseFile } from './bank_certification'
import { applications, certify, refuse, sendTestTransfer } from './older_certification'

/**
 * Test users, one for each state of the certification by the bank. Columns: short name, user name, company, state of
 * the bank card (18: waiting for the amount of a test transfer, 30: bound), state of the certification (10: draft, 20:
 * in review, 30: accepted, 40: refused), description for testers.
 */
const BANK_APPLICANTS = parseTable(`
amount   | 顾南舟 | 苏州青屿电子有限公司     | 18 |    | 公账卡等待输入验证金
bound    | 温以宁 | 南京拾光微电子有限公司   | 30 |    | 已绑公账卡，还没有填写认证资料
draft    | 秦望舒 | 宁波栖川电子有限公司     | 30 | 10 | 认证资料存了草稿
review   | 贺知秋 | 合肥云芥半导体有限公司   | 30 | 20 | 认证资料在平台审核中
returned | 易安然 | 无锡听澜电子有限公司     | 30 | 40 | 认证资料被退回，附原因
signing  | 罗以辰 | 武汉见山科技有限公司     | 30 | 30 | 审核已通过，等待在PC版签约
`)

/**
 * Test users, one for each state of the older certification. Columns: short name, user name, company, state of the
 * application (-1: refused, 3: waiting for the amount of the test transfer, 4: certified), description for testers.
 */
const OLDER_APPLICANTS = parseTable(`
rejected | 白星野 | 佛山半夏电子有限公司 | -1 | 旧版认证被拒，附原因
transfer | 叶舒桐 | 珠海长汀电子有限公司 | 3  | 旧版认证等待输入验证金
upgrade  | 唐映雪 | 中山晴川电子有限公司 | 4  | 旧版认证过的公司，可升级为新版实名
`)

const PICTURES = [
  { imageType: '20', imageContent: '/app/static/img_new/cert_shili1.png' },
  { imageType: '10', imageContent: '/app/certificates/portrait.png' },
  { imageType: '11', imageContent: '/app/static/img_new/cert_shili2.png' },
]

/**
 * Duration of the review that is in progress when the sandbox starts, in ms. Testers can see it for hours, or end it by
 * setting the sandbox's clock forward.
 */
const SEED_REVIEW_TIME = 6 * 3_600_000

export function seedCertifications(world: World): void {
  for (const [n, [as, uname, company, card, status, good]] of BANK_APPLICANTS.entries()) {
    const person = join(world, 5120 + n, as!, uname!, good!)
    bind(world, person, company!, card!)
    if (status) handIn(world, person, company!, status)
  }
  for (const [n, [as, uname, company_name, state, good]] of OLDER_APPLICANTS.entries()) {
    const person = join(world, 5130 + n, as!, uname!, good!)
    const application = {
      id: 71_000 + n,
      identify_state: 2,
      company_name: company_name!,
      tel: '0755-26000327',
      bank_name: '招商银行深圳分行南油支行',
      bank_card_id: `75590001821080${n}`,
      id_division: '440300',
      company_address: '芯桥路18号云栈大厦502室',
      type: 1,
    }
    world.data(applications).set(person.user.id, application)
    if (state === '-1') refuse(application)
    else if (state === '3') sendTestTransfer(world, application)
    else certify(world, person, application)
  }
}

function join(world: World, id: number, as: string, uname: string, good: string): Person {
  const uphone = `1520000${id}`
  const user = { id, uid: `K${id}`, uname, uphone, uemail: `${as}@kalvo.test`, is_identify: 0 }
  const person: Person = { as, good, user, password: 'kalvo2026', roles: [] }
  world.people.push(person)
  return person
}

function bind(world: World, { user }: Person, bankAccountName: string, status: string): void {
  const card = {
    bindingTxSN: `BD${user.id}`,
    bankAccountName,
    bankAccountNumber: `75590001${user.id}88`,
    bankAccountType: '12',
    bankCardType: 10,
    bankID: '308',
    branchName: '科技园支行',
    bankPhoneNumber: user.uphone!,
    credentialNumber: `44030119880${user.id}01X`,
    bindingWay: 20,
    status,
  }
  purseOf(world, user.id).cards.push(card)
  if (status === '18') sendCardVerification(world, card)
}

/** Adds a certification record in the given state. A draft (state 10) is half filled and has no pictures yet. */
function handIn(world: World, person: Person, corporationName: string, status: string): void {
  const txSN = `RZ${person.user.id}`
  const draft = status === '10'
  const materials = Object.assign(newMaterials(), {
    corporationName,
    corporationShort: corporationName.slice(2, 4),
    corEmail: 'finance@kalvo.test',
    authCapital: '5000000',
    unifiedSocialCreditCode: '91320500MA00000125',
    corAddress: '芯桥路18号云栈大厦502室',
    allLicenceIssDate: '20160318',
    scale: '03',
    corType: '01',
  })
  if (!draft) {
    Object.assign(materials, {
      cert_choose_type: 2,
      idcard_choose_type: 2,
      legalPersonName: person.user.uname,
      legalPersonContactNumber: person.user.uphone,
      legalCredentialNumber: `44030119880${person.user.id}01X`,
      legalPersonEmail: person.user.uemail,
      legalPersonIssDate: '2018-06-12',
      basicAcctNo: `75590001${person.user.id}88`,
      approvalNo: 'J5840012345601',
      imageCollectionTxSN: `TP${person.user.id}`,
    })
    world.data(imageBatches).set(`TP${person.user.id}`, PICTURES)
  }
  const file = { ...toRequestBody(materials), txSN, status }
  world.data(certificationFiles).set(person.user.id, file)
  if (status === '20') world.after(SEED_REVIEW_TIME, () => acceptFile(world, person, file))
  if (status === '30') acceptFile(world, person, file)
  if (status === '40') refuseFile(file)
}
