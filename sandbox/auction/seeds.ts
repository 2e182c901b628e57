import type { World } from '../world/world'

/**
 * Adds the test user "bidder", who can't bid yet: his company is certified, but isn't qualified for bidding and has
 * paid no deposit.
 */
export function seedBidder(world: World): void {
  const company = {
    company_id: 2_160,
    company_name: '惠州市松果电子有限公司',
    org_type: 1 as const,
    sign_status: 2 as const,
    mch_id: 'MCH2160',
    id_bank_member: '-1',
  }
  world.companies.set(company.company_id, company)
  world.people.push({
    as: 'bidder',
    good: '想竞买呆料：还没有竞买资格，也没有交保证金',
    user: { id: 5_160, uid: 'K5160', uname: '顾南乔', uphone: '15200005160', uemail: '', is_identify: 5 },
    password: 'kalvo2026',
    company,
    roles: [1],
  })
}
