import { market } from '../world/market'
import { DAY, trades } from '../world/orders'
import { parseTable } from '../world/sellers'
import type { Person, World } from '../world/world'
import { coupons } from './coupons'
import { addTopUp, deductDeposit, depositOf, refund } from './deposit_data'
import { newStore } from './stores'

/**
 * Test users with stores in different states. Columns: short name, name, company, state of the store (1: not paid yet,
 * 2: paid, empty: no store), days until the store expires, hint for testers.
 */
const OWNERS = parseTable(`
opener  | 程一诺 | 深圳市栗芽电子有限公司 |   |     | 企业已实名，还没有店铺，有会员券
starter | 陆听松 | 杭州木棉电子有限公司   | 1 |     | 店铺资料已建立，还没有付费
fresh   | 韩子墨 | 成都青梧微电子有限公司 | 2 | 360 | 店铺刚付费开通，还没有完善资料
lapsed  | 宋以恒 | 福州白鹭洲电子有限公司 | 2 | -12 | 店铺已过期，等待续费
`)

/**
 * Sample coupons. Columns: test user, id of the kind, state (1: not handed out yet, 2: unused, 3: used), age in days.
 * Each coupon expires after half a year.
 */
const COUPONS = parseTable(`
opener | 601 | 2 | 20
opener | 602 | 2 | 5
seller | 601 | 3 | 900
seller | 602 | 2 | 30
seller | 602 | 2 | 300
seller | 601 | 1 | 1
lapsed | 602 | 3 | 500
lapsed | 602 | 2 | 40
`)

/** Adds test users with stores in different states, coupons and deposits. The page `/sandbox` lists these users. */
export function seedShops(world: World): void {
  const { stores } = world.data(market)
  for (const [n, [as = '', uname = '', company_name = '', state, days, good]] of OWNERS.entries()) {
    const company_id = 2150 + n
    const person = join(world, { as, good }, 5140 + n, uname, company_id, company_name)
    if (!state) continue
    const store = newStore(company_id, company_name, world.now() - 380 * DAY)
    if (state === '2') {
      Object.assign(store, { state: 2, level: 30, ltm_expire: world.now() + Number(days) * DAY })
      person.roles.push(9)
    }
    stores.set(company_id, store)
  }

  for (const [as = '', kind, state, ago] of COUPONS) {
    const ltm_create = world.now() - Number(ago) * DAY
    const { company_id } = world.person(as).company!
    const own = world.data(coupons).get(company_id) ?? []
    own.push({
      id: world.newId(),
      id_meta_ticket: Number(kind),
      state_ticket: Number(state),
      ltm_create,
      ltm_expire: ltm_create + 183 * DAY,
    })
    world.data(coupons).set(company_id, own)
  }
  seedDeposits(world)
}

function join(
  world: World,
  shown: Pick<Person, 'as' | 'good'>,
  id: number,
  uname: string,
  company_id: number,
  company_name: string,
): Person {
  const company = {
    company_id,
    company_name,
    org_type: 1 as const,
    sign_status: 2 as const,
    mch_id: `MCH${company_id}`,
    id_bank_member: `BM${company_id}`,
    company_address: '芯桥路18号云栈大厦502室',
  }
  const user = { id, uid: `K${id}`, uname, uphone: `1510000${id}`, uemail: `${shown.as}@kalvo.test`, is_identify: 2 }
  const person: Person = { ...shown, user, password: 'kalvo2026', company, roles: [1, 2] }
  world.companies.set(company_id, company)
  world.people.push(person)
  return person
}

/**
 * Adds sample deposits: for the test user "seller" with every kind of entry, for "shopkeeper" with a refund in
 * progress.
 */
function seedDeposits(world: World): void {
  const ago = (days: number) => world.now() - days * DAY
  const [seller, shopkeeper] = [2102, 2114]
  const broken = world.data(trades).filter(({ order }) => order.id_saler === seller && order.forfeit)
  addTopUp(world, seller, 2_000_000, ago(520))
  deductDeposit(world, seller, 2_000_000, { memo: '店铺退回押金', ltm_create: ago(290) })
  addTopUp(world, seller, 3_000_000, ago(265))
  addTopUp(world, seller, 5_000_000, ago(215))
  for (const { order, log } of broken) {
    const money = order.forfeit * 10 // from fen to 1/1,000 yuan
    deductDeposit(world, seller, money, {
      memo: '订单违约，扣除押金',
      id_ref: order.id_order,
      ltm_create: log.at(-1)!.ltm_create,
    })
  }
  deductDeposit(world, seller, 50_500, { memo: '平台介入服务费', ltm_create: ago(70) })
  addTopUp(world, seller, 3_000_000, ago(34))

  addTopUp(world, shopkeeper, 3_000_000, ago(400))
  addTopUp(world, shopkeeper, 3_000_000, ago(60))
  // The refund takes six hours, so that testers can see it in progress. Moving the sandbox's clock forward ends it.
  refund(world, shopkeeper, depositOf(world, shopkeeper).topUps.slice(0, 1), 6 * 3_600_000)
}
