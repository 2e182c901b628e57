import type { PurchaseRequest, SellerMessage } from '../../src/mall/seeking/purchase_request'
import type { Category } from '../../src/trade/listing/category'
import type { DeliveryTime, Listing, PriceTier } from '../../src/trade/listing/listing'
import { isGold } from '../../src/trade/store/state'
import type { Store, StorePicture } from '../../src/trade/store/store'
import {
  AUCTION_CATALOGUE,
  CATALOGUE,
  FIRST_GOODS,
  parseTable,
  PURCHASE_REQUESTS,
  type Seller,
  SELLERS,
} from './sellers'
import type { World } from './world'

export interface Goods extends Listing {
  prices: PriceTier[]
  deliveries: DeliveryTime[]
  is_top: boolean
  /** When the seller last submitted the listing for review. */
  ltm_submit?: number
  /** Whether the seller has put the listing on his list for refreshing, a paid service that moves listings up in searches. */
  in_refresh?: boolean
  /** When the seller last paid to refresh the listing. Searches show recently refreshed listings first. */
  ltm_refresh?: number
}

export interface KeptPurchaseRequest extends PurchaseRequest {
  hot: number
}

const DAY = 86_400_000

/** Data of the marketplace: stores, their listings, and purchase requests. Get it with `world.data(market)`. */
export function market(world: World) {
  const { categories, parts } = readCatalogue(CATALOGUE)
  const now = world.now()
  const stores = new Map(SELLERS.map((seller) => [seller.company_id, storeOf(seller, now)]))
  const goods = SELLERS.flatMap((seller) => goodsOf(seller, parts, now)).map((one, n) => {
    const id = 30_001 + n
    for (const delivery of one.deliveries) delivery.id_goods = id
    return { ...one, id }
  })
  const { seeks, messages } = readRequests(world, categories, parts, goods)
  return {
    parts,
    categories,
    auctionCategories: readCatalogue(AUCTION_CATALOGUE).categories,
    stores,
    /** Pictures of the stores, keyed by company id. */
    pictures: new Map(SELLERS.map((seller) => [seller.company_id, picturesOf(seller)])),
    /** Categories for which a store has bought a label (a paid tag of the store), keyed by company id. */
    labels: new Map(SELLERS.map((seller) => [seller.company_id, labelsOf(seller, categories)])),
    goods,
    /** Ids of the listings that a user has added to his favourites, keyed by user id. */
    favourites: new Map<number, Set<number>>(),
    seeks,
    /** Messages that stores have written about purchase requests, keyed by the id of the purchase request. */
    messages,
    /** Forms in which buyers have asked the platform for help, for example after a search without results. */
    needs: [] as Record<string, unknown>[],
  }
}
export type Market = ReturnType<typeof market>

interface Part {
  no: number
  code: string
  brand: string
  pack: string
  /** Price of one piece in large orders, in 1/10,000 yuan. */
  price: number
  /** Whether most stores have the part number in stock. */
  everywhere: boolean
  path: Category[]
}

/** Parses a catalogue such as `CATALOGUE`: three levels of categories, each indented by two more spaces, then part numbers. */
function readCatalogue(text: string): { categories: Category[]; parts: Part[] } {
  const categories: Category[] = []
  const parts: Part[] = []
  const path: Category[] = []
  for (const line of text.trim().split('\n')) {
    const depth = line.search(/\S/) / 2
    const [name = '', brand = '', pack = '', price = ''] = line.split('|').map((cell) => cell.trim())
    if (depth === 3) {
      const code = name.replace('*', '')
      parts.push({
        no: parts.length,
        code,
        brand,
        pack,
        price: +price * 10_000,
        everywhere: name.endsWith('*'),
        path: path.slice(0, 3),
      })
      continue
    }
    const id_catelog = 101 + categories.length
    path[depth] = {
      id_catelog,
      id_catelog_parent: path[depth - 1]?.id_catelog ?? 0,
      level: (depth + 1) as Category['level'],
      name_catelog: name,
      val_catelog: `C${id_catelog}`,
    }
    categories.push(path[depth])
  }
  return { categories, parts }
}

/** Returns a generator of random numbers from 0 to `below` - 1. The same seed always gives the same numbers. */
export function seededRandom(seed: number) {
  return (below: number): number => {
    seed = (seed + 0x6d2b79f5) | 0
    let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * below)
  }
}

function storeOf({ company_id, company_name, level, at_home, desc_shop }: Seller, now: number): Store {
  const roll = seededRandom(company_id)
  return {
    id_company: company_id,
    name: company_name,
    state: 2,
    level,
    ltm_create: now - (200 + roll(1_800)) * DAY,
    ltm_expire: now + (30 + roll(300)) * DAY,
    tel: `0755-8${company_id}0${roll(90) + 10},1380000${company_id}`,
    qq: `28${company_id}0${roll(900) + 100}`,
    wechat: `ic${company_id}`,
    email: `sales@s${company_id}.test`,
    web_site: `https://s${company_id}.example`,
    products: at_home,
    addr_shop: `${company_name.slice(0, 3)}电子市场${roll(6) + 1}楼${roll(80) + 1}号`,
    desc_shop,
    num_star: isGold({ level }) ? 5 : level >= 30 ? 4 : 3,
    deposit: isGold({ level }) ? 5_000_000 : level >= 30 ? 1_000_000 : 0,
  }
}

/** Returns a store's pictures: its logo and, from membership level 30 on, photos of its goods and its business licence. */
const picturesOf = ({ company_id, logo, level }: Seller): StorePicture[] => [
  ...(logo ? [{ index_pic: 1, url_pic: `/app/shops/${company_id}.png` }] : []),
  ...(logo && level >= 30 ? ALBUM : []),
]
const ALBUM: StorePicture[] = [
  ...['reel', 'pack', 'label', 'box'].map((name, n) => ({ index_pic: 2 + n, url_pic: `/app/orders/${name}.png` })),
  { index_pic: 10, url_pic: '/app/static/img_new/cert_shili1.png' },
]

const labelsOf = ({ at_home, level }: Seller, categories: Category[]): Category[] =>
  level < 30 ? [] : categories.filter((category) => at_home.split(',').includes(category.name_catelog))

/** Returns the listings of a store, chosen pseudo-randomly. Most are from the categories in which the store specialises. */
function goodsOf(seller: Seller, parts: Part[], now: number): Goods[] {
  const roll = seededRandom(seller.company_id * 7)
  const specialities = seller.at_home.split(',')
  return parts.flatMap((part) => {
    const first = FIRST_GOODS[seller.company_id]?.[0] === part.code ? FIRST_GOODS[seller.company_id] : undefined
    const chance = part.everywhere ? 70 : specialities.includes(part.path[1]!.name_catelog) ? 55 : 3
    if (roll(100) >= chance && !first) return []

    const price = Math.max(20, Math.round((part.price * (first ? 100 : 94 + roll(16))) / 100))
    const cheap = part.price < 2_000
    const minBuy = cheap ? 1_000 : part.price < 50_000 ? 10 : 1
    const stock = first?.[1] ?? minBuy * (5 + roll(60)) * [10, 40, 100][roll(3)]!
    const created = now - (1 + roll(200)) * DAY
    const hasDatasheet = specialities.includes(part.path[1]!.name_catelog) && part.path[0]!.name_catelog === '集成电路'
    return {
      id: 0,
      id_company: seller.company_id,
      code_goods: part.code,
      brand_goods: part.brand,
      package_goods: part.pack,
      batch_no: first?.[2] ?? `2${1 + roll(4)}${String(1 + roll(52)).padStart(2, '0')}+`,
      stock,
      stock_withhold: roll(4) ? 0 : Math.floor(stock / 20),
      min_buy: minBuy,
      desc_goods: ['', '原装正品，可拆零', '原装正品，整盘发货，支持第三方检测', '整盘附原厂标签照片'][roll(4)]!,
      url_pic: first || (seller.logo && roll(4)) ? pictureOf(part, stock) : '',
      name_attachment: hasDatasheet ? `${part.code} 数据手册` : '',
      url_file: hasDatasheet ? `/resources/${encodeURIComponent(part.code)}.pdf` : '',
      category_goods: part.path.map((category) => category.val_catelog).join(':'),
      state_goods: 4,
      ltm_create: created,
      ltm_puton: created + DAY / 2,
      days_expire: 365,
      prices: priceTiersFor(price, minBuy, isGold(seller) || (seller.level === 30 && !roll(2)), !first && !roll(12)),
      deliveries: [
        { id_goods: 0, type_delivery: 1, day_delivery: 1 + roll(7) },
        ...(isGold(seller) ? [{ id_goods: 0, type_delivery: 2 as const, day_delivery: 3 + roll(8) }] : []),
      ],
      is_top: !!first?.[3],
    }
  })
}

/** Returns the picture of a listing. Listings of the same part number share a picture, so long lists load only few files. */
function pictureOf({ no, path, pack }: Part, stock: number): string {
  const onReel = /陶瓷电容|电阻/.test(path[2]!.name_catelog) || (stock >= 100_000 && /SOIC|QFP/.test(pack))
  return `/app/goods/${onReel ? 'reel' : no}.png`
}

/** Returns three price tiers, the cheapest at `price`, or none at all with `none`. `abroad` adds prices for Hong Kong. */
export function priceTiersFor(price: number, minBuy: number, abroad: boolean, none: boolean): PriceTier[] {
  if (none) return []
  return [
    [1, 1.18],
    [10, 1.06],
    [100, 1],
  ].map(([times, factor]) => ({
    quantity: minBuy * times!,
    price_cn: roundPrice(price * factor!),
    price_hk: abroad ? roundPrice((price * factor!) / 7.5) : 0,
  }))
}

/** Rounds a price (in 1/10,000 yuan) as sellers do: the higher the price, the fewer decimals. */
export function roundPrice(price: number): number {
  const step = price > 5_000 ? 100 : price > 500 ? 10 : 1
  return Math.max(1, Math.round(price / step)) * step
}

/** Messages that stores send to the publisher of a purchase request. */
export const REQUEST_ANSWERS = [
  '有现货，原装未拆封，可先寄样。',
  '库存充足，含税价可谈，请留联系方式。',
  '批次符合要求，今天下单明天发货。',
  '可提供原厂标签照片与出货证明。',
]

function readRequests(world: World, categories: Category[], parts: Part[], goods: Goods[]) {
  const now = world.now()
  const buyer = world.person('buyer')
  const messages = new Map<number, SellerMessage[]>()
  const seeks = parseTable(PURCHASE_REQUESTS).map(
    ([code = '', brand = '', pack = '', batch_no = '', amount = '', days = '', desc = ''], n): KeptPurchaseRequest => {
      const id = 70_001 + n
      const isBuyers = n % 3 === 1
      const state = isBuyers ? ([2, 1, 2, -1, 2] as const)[(n - 1) / 3]! : 2
      const sellers = [...new Set(goods.filter((one) => one.code_goods === code).map((one) => one.id_company))]
      const answeringStores = state === 2 ? sellers.slice(0, n % 5) : []
      messages.set(
        id,
        answeringStores.map((id_company, m) => ({
          id: 80_001 + n * 10 + m,
          id_company,
          content: REQUEST_ANSWERS[(n + m) % REQUEST_ANSWERS.length]!,
          ltm_create: now - (n + 1) * 5_000_000 + (m + 1) * 1_800_000,
          list: m ? [] : [{ id: 85_001 + n, content: '请报含税单价和交期。', ltm_create: now - n * 5_000_000 }],
        })),
      )
      const category = parts.find((part) => part.code === code)?.path[1] ?? categories[0]!
      return {
        id,
        uid: isBuyers ? buyer.user.id : 6_001 + n,
        id_company: isBuyers ? buyer.company!.company_id : n % 4 === 2 ? 0 : 2_301 + n,
        code,
        id_category: desc || n % 4 === 3 ? category.id_catelog : 0,
        brand,
        pack,
        batch_no,
        amount,
        desc,
        phone: '',
        qq: '',
        wechat: '',
        day_valid: Number(days),
        count_reply: answeringStores.length,
        state,
        ltm_create: now - (n + 1) * 5_400_000,
        hot: (n * 37) % 113,
      }
    },
  )
  return { seeks, messages }
}
