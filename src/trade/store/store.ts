import type { Screen } from '../../shell/navigation'
import { listOf } from '../../shell/server'
import { isGold } from './state'

/** A company's store, as everybody sees it. Several numbers or products are one text, joined by ",". */
export interface Store {
  id_company: number
  name: string
  /** 2 once it has been opened; it can be used while `ltm_expire` lies ahead. */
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
  /** In fen. */
  deposit: number
}

export interface StorePicture {
  /** 1 the logo, 2 to 5 photos, 6 to 9 credentials, 10 the business licence. */
  index_pic: number
  url_pic: string
}

/** The tag of a store's level: its words, and its look in `look.css`. */
export function levelTag(level: number | undefined): { name: string; look: string } | undefined {
  if (isGold({ level })) return { name: '金牌旗舰店', look: 'gold' }
  if (level === 2 || level === 30) return { name: '旗舰店铺', look: 'flagship' }
  if (level === 1 || level === 10) return { name: '普通店铺', look: '' }
}

interface Seller {
  level?: number
  /** 0 none, 1 enterprise, 2 individual business; absent until it is known. */
  org_type?: number
}

/** Whether its store is one of those that trade online. */
export const tradesOnline = ({ level }: Seller): boolean => level === 30 || level === 40

/** Whether its goods can be asked for and bought here. A seller of unknown kind is given the benefit of the doubt. */
export const canBeBoughtFrom = (seller: Seller): boolean => tradesOnline(seller) && seller.org_type !== 0

export const storeTaxText = ({ org_type }: Seller): string => ['', '可开税票', '不能开税票'][org_type ?? 0] ?? ''

/** The logo where a store stands among others: its first picture. */
export const firstPicture = (pictures: StorePicture[] | null | undefined): string | undefined =>
  listOf(pictures)[0]?.url_pic

/** The logo where the store itself is shown: the picture in its place, the last one put there. */
export const logoOf = (pictures: StorePicture[] | null | undefined): string | undefined =>
  listOf(pictures).findLast(({ index_pic }) => index_pic === 1)?.url_pic

/** Opens a store: the user's own as its owner sees it. */
export function openStore(screen: Screen, id_company: number | string, own: string): void {
  if (String(id_company) === own) screen.open('/moduleIC/pages/list/store_seller')
  else screen.open('/moduleIC/pages/list/store_buyer', { id: id_company })
}
