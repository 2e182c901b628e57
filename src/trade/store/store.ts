import type { Screen } from '../../shell/navigation'
import { listOf } from '../../shell/server'
import { isGold } from './state'

/** The public record of a company's store. `tel`, `qq` and `products` can hold several values, joined by ",". */
export interface Store {
  id_company: number
  name: string
  /** 2: the store is open until `ltm_expire`. `state.ts` lists the other numbers. */
  state: number
  level: number
  ltm_create: number
  ltm_expire: number
  tel: string
  qq: string
  wechat: string
  email: string
  web_site: string
  products: string
  addr_shop: string
  desc_shop: string
  num_star: number
  /** The store's deposit, in fen. */
  deposit: number
}

export interface StorePicture {
  /** What the picture shows: 1 the logo, 2 to 5 photos, 6 to 9 certificates, 10 the business licence. */
  index_pic: number
  url_pic: string
}

/** Returns the text of the tag that shows a store's level, and the CSS class that colours the tag (`look`). */
export function levelTag(level: number | undefined): { name: string; look: string } | undefined {
  if (isGold({ level })) return { name: '金牌旗舰店', look: 'gold' }
  if (level === 2 || level === 30) return { name: '旗舰店铺', look: 'flagship' }
  if (level === 1 || level === 10) return { name: '普通店铺', look: '' }
}

interface Seller {
  level?: number
  /** Kind of seller: 1 enterprise, 2 individual business, 0 without a certified company. Undefined until loaded. */
  org_type?: number
}

/** Returns whether the level of a seller's store includes online trade. */
export const tradesOnline = ({ level }: Seller): boolean => level === 30 || level === 40

/** Returns whether buyers can send enquiries to a seller and buy from him. Also true until his `org_type` is loaded. */
export const canBeBoughtFrom = (seller: Seller): boolean => tradesOnline(seller) && seller.org_type !== 0

export const storeTaxText = ({ org_type }: Seller): string => ['', '可开税票', '不能开税票'][org_type ?? 0] ?? ''

/** Returns the URL of a store's first picture. Lists of stores show it in place of the logo. */
export const firstPicture = (pictures: StorePicture[] | null | undefined): string | undefined =>
  listOf(pictures)[0]?.url_pic

/** Returns the URL of a store's logo: the last picture with index 1. */
export const logoOf = (pictures: StorePicture[] | null | undefined): string | undefined =>
  listOf(pictures).findLast(({ index_pic }) => index_pic === 1)?.url_pic

/** Opens a store's screen: the owner's one if the store belongs to the user's company, else the visitors' one. */
export function openStore(screen: Screen, id_company: number | string, ownCompanyId: string): void {
  if (String(id_company) === ownCompanyId) screen.open('/moduleIC/pages/list/store_seller')
  else screen.open('/moduleIC/pages/list/store_buyer', { id: id_company })
}
