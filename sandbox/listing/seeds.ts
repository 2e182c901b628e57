/*
 * Fills the market with sample listings for one seller. They are built from parts that this seller
 * doesn't list yet. Each sample copies one of the seller's existing listings and then overrides
 * what depends on the part or the state, so the seller needs listings in `market` beforehand.
 */
import type { Listing } from '../../src/trade/listing/listing'
import { market, priceTiersFor } from '../world/market'
import { DAY } from '../world/orders'
import type { World } from '../world/world'

const EACH = 9

/** Gives the test user "seller" sample listings in every state except on sale. Those on sale come from `market`. */
export function seedListings(world: World): void {
  const { goods, parts } = world.data(market)
  const { company_id } = world.person('seller').company!
  const own = goods.filter((one) => one.id_company === company_id)
  const others = parts.filter(({ code }) => !own.some((one) => one.code_goods === code))
  const states: Listing['state_goods'][] = [3, 2, -1, 1, 5]
  for (const [n, part] of others.slice(0, EACH * states.length).entries()) {
    // The states take turns: n = 0 gives 3, n = 3 gives 1 (a draft) and n = 5 gives 3 again.
    const state_goods = states[n % states.length]!
    const draft = state_goods === 1
    const id = 48_001 + n
    const min_buy = part.price < 2_000 ? 1_000 : 10
    goods.push({
      ...own[n % own.length]!,
      id,
      code_goods: part.code,
      brand_goods: part.brand,
      package_goods: part.pack,
      stock: draft && n % 2 ? 0 : 500 * (1 + ((n * 7) % 40)),
      stock_withhold: 0,
      min_buy,
      prices: draft ? [] : priceTiersFor(part.price, min_buy, n % 2 === 0, false),
      deliveries: draft ? [] : [{ id_goods: id, type_delivery: 1, day_delivery: 3 }],
      desc_goods: state_goods === -1 ? '图片与型号不符，退回修改' : '原装正品，整盘发货',
      url_pic: draft ? '' : `/app/goods/${part.no}.png`,
      name_attachment: '',
      url_file: '',
      category_goods: draft ? '' : part.path.map((category) => category.val_catelog).join(':'),
      state_goods,
      ltm_create: world.now() - (n + 1) * 0.4 * DAY,
      ltm_puton: state_goods === 5 ? world.now() - 30 * DAY : 0,
      is_top: false,
    })
  }
  // Comes after the loop, because the spread there would copy the flag into the samples.
  for (const one of own.slice(0, 14)) one.in_refresh = true
}
