import type { EnquiryLine } from '../../src/trade/quotation/record'
import { addEnquiry, enquiries, type KeptEnquiry, tellStores } from './enquiries'
import { answerEnquiry } from './enquiry_answers'
import { market } from './market'
import { buyerFieldsOf } from './outside_buyers'
import { parseTable } from './sellers'
import type { World } from './world'

/** Creates the initial enquiries, and schedules further ones from simulated buyers. */
export function seedEnquiries(world: World): void {
  seedSent(world)
  seedReceived(world)
}

const HOUR = 3_600_000

/**
 * Enquiries that the test user "buyer" has sent. Columns: part number (and a replacement), batch, pieces, age in hours, validity
 * in hours, number of quotations, description.
 */
const SENT = parseTable(`
GRM188R71H104KA93D | 2024+ | 400000 | 2 | 120 | 5 | 全新原装正品，整盘未拆封
ESP32-WROOM-32E | 无具体要求 | 1200 | 1 | 48 | 0 | 需要 8MB 闪存版本的也可以报
STM32F103C8T6, GD32F103C8T6 | 2024+ | 3000 | 30 | 168 | 8 | 全新原装正品，整盘未拆封，需附原厂标签照片
TPS5430DDAR | 2023+ | 2000 | 9 | 72 | 1 | 可分两批交货
AMS1117-3.3 | 2024+ | 20000 | 26 | 168 | 3 | 全新原装正品
NE555DR | 无具体要求 | 5000 | 31 | 240 | 2 | 样品先寄十片
W25Q64JVSSIQ, W25Q128JVSIQ | 2024+ | 6000 | 48 | 168 | 4 | 长期需求，每月六千片
CH340G | 2023+ | 1500 | 52 | 120 | 3 | 原装，不要拆机件
IRF540NPBF | 2022+ | 800 | 71 | 168 | 4 | 急料，希望三天内到深圳
SHT30-DIS-B2.5KS | 2024+ | 2500 | 74 | 240 | 2 | 附校准数据
SRD-05VDC-SL-C | 2024+ | 10000 | 80 | 240 | 4 | 工厂直供优先
MAX3232ESE+ | 2022+ | 3000 | 95 | 360 | 4 | 全新原装正品
TL431AIDBZR | 2024+ | 30000 | 102 | 360 | 4 | 全新原装正品
LM358DR | 2023+ | 50000 | 300 | 72 | 5 | 含税，月结三十天
OPA2134UA | 2022+ | 900 | 420 | 48 | 4 | 音频项目用，只要原装
`)

/**
 * Enquiries from simulated buyers. Columns: part numbers, batch, pieces, age in hours, validity in hours, 1 if all stores see the
 * buyer's phone number, attached files, 1 if the test user "seller" has sent a quotation, description.
 */
const RECEIVED = parseTable(`
STM32F103C8T6, GD32F103C8T6 | 2024+ | 3000 | 3 | 72 | 1 | 封装图纸.pdf, 采购清单.xlsx | | 全新原装正品，整盘未拆封，需附原厂标签照片
TPS5430DDAR | 2023+ | 2000 | 5 | 24 | 0 | | | 可拆零，接受两年内批号
ESP32-WROOM-32E | 2024+ | 1500 | 8 | 168 | 1 | 来料检验标准.docx | | 需要 8MB 闪存版本的也可以报
MAX3232ESE+, SP3485EN-L/TR, MAX485ESA+ | 2022+ | 4000 | 20 | 120 | 0 | | | 三个型号任意一个都可以
GRM188R71H104KA93D | 2024+ | 800000 | 22 | 168 | 1 | 样品照片.jpg | | 长期需求，每月八十万只
STM32F407VGT6 | 2023+ | 500 | 26 | 120 | 0 | | 1 | 只要原装，需提供原厂标签照片
TPS54331DR, MP1584EN-LF-Z | 2024+ | 6000 | 30 | 168 | 1 | | 1 | 可分两批交货
LM358DR | 无具体要求 | 50000 | 60 | 48 | 1 | | 1 | 全新原装正品
AMS1117-3.3 | 无具体要求 | 30000 | 90 | 72 | 0 | | | 全新原装正品
STM32F103C8T6 | 10年以上 | 200 | 28500 | 72 | 1 | 旧版样机.png | | 停产维护用
`)

const SELLER = 2102

function seedSent(world: World): void {
  const buyer = world.person('buyer')
  const { goods } = world.data(market)
  const testCompanies = new Set(world.people.map(({ company }) => company?.company_id))
  for (const [codes = '', batch_no = '', count = '', ago, hours, answers, desc_goods = ''] of SENT) {
    const at = world.now() - Number(ago) * HOUR
    const details = linesOf(world, codes, batch_no, count, at)
    const offers = goods.filter((one) => one.code_goods === details[0]!.code).sort((a, b) => b.stock - a.stock)
    const sellers = offers.map((one) => one.id_company)
    const others = sellers.filter((id) => !testCompanies.has(id)).slice(0, Math.max(2, Number(answers)))
    const fields = { uid: buyer.user.id, details, desc_goods, id_division: '440304', has_tax: 1, is_showip: 1 }
    const enquiry = addEnquiry(
      world,
      { ...fields, hour_expired: Number(hours) },
      sellers.includes(SELLER) ? [SELLER, ...others] : others,
      at,
    )
    for (const [n, id] of others.slice(0, Number(answers)).entries())
      answerEnquiry(world, enquiry, id, n, at + (n + 1) * 900_000)

    const quotations = world.data(enquiries).quotations.filter(({ id_enquiry }) => id_enquiry === enquiry.id)
    // The buyer has seen all quotations for older enquiries. If an enquiry has many, one is withdrawn, and he has removed another.
    for (const quotation of quotations) quotation.seen = Number(ago) > 24
    if (quotations.length < 8) continue
    quotations[1]!.flag_recall = 1
    quotations[2]!.ignored = true
  }
}

/** Returns the lines of an enquiry: the wanted part number and its replacements, all with the same quantity. */
function linesOf(world: World, codes: string, batch_no: string, count: string, at: number): Omit<EnquiryLine, 'id'>[] {
  const { parts } = world.data(market)
  const ltm_delivery = new Date(at + 10 * 24 * HOUR).setUTCHours(0, 0, 0, 0)
  return codes.split(', ').map((code, n) => {
    const { brand = '', pack = '' } = parts.find((part) => part.code === code) ?? {}
    return { code, brand, goods_package: pack, batch_no, count: Number(count), ltm_delivery, flag_replace: n ? 1 : 0 }
  })
}

function seedReceived(world: World): void {
  for (const [n, [, , , ago, , , , answered]] of RECEIVED.entries()) {
    const at = world.now() - Number(ago) * HOUR
    const enquiry = receiveEnquiry(world, n, at)
    if (answered) answerEnquiry(world, enquiry, SELLER, n % 3, at + HOUR)
  }
  // A new enquiry arrives after a minute, and then every five minutes.
  let next = 0
  const receiveNext = () => {
    tellStores(world, receiveEnquiry(world, next++))
    world.after(300_000, receiveNext)
  }
  world.after(60_000, receiveNext)
}

/** Sends an enquiry from a simulated buyer to the stores of all test users. `n` selects the row in `RECEIVED`. */
function receiveEnquiry(world: World, n: number, at = world.now()): KeptEnquiry {
  const row = RECEIVED[n % RECEIVED.length]!
  const [codes = '', batch_no = '', count = '', , hours, is_showip, files, , desc_goods = ''] = row
  const fields = {
    ...buyerFieldsOf(n),
    details: linesOf(world, codes, batch_no, count, at),
    desc_goods,
    has_tax: n % 2,
    is_showip: Number(is_showip),
    hour_expired: Number(hours),
    // The file host puts 18 digits before the original name of an uploaded file.
    specifications: files ? files.split(', ').map((name) => ({ name: `/resources/202612300900000000${name}` })) : [],
  }
  const stores = world.people.flatMap(({ company, roles }) => (company && roles.includes(9) ? company.company_id : []))
  return addEnquiry(world, fields, stores, at)
}
