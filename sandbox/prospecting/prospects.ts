import { areaList } from '@vant/area-data'
import type { Contact, ProspectDetail } from '../../src/prospecting/companies/company'
import type { Industry, RegionFilter } from '../../src/prospecting/companies/mail_recipients'
import { holderOf } from '../world/purses'
import { parseTable } from '../world/sellers'
import type { Person, World } from '../world/world'
import { INDUSTRIES } from './industries'

/** A company in the prospecting database. `id_division`: code of the district where it is. */
export interface KeptProspect extends ProspectDetail {
  id: number
  epcContacts: Contact[]
  id_division: string
}

/**
 * Characters of which company names are made, each with its spelling in the company's web address. A name takes one
 * character from `FIRST` and one from `SECOND`.
 */
const FIRST =
  '启qi 沐mu 云yun 拾shi 北bei 砚yan 栖qi 澄cheng 岚lan 芷zhi 屿yu 朗lang 禾he 景jing 予yu 望wang 汀ting 弥mi'
const SECOND =
  '澜lan 禾he 泊bo 光guang 屿yu 渡du 麓lu 川chuan 汐xi 野ye 舟zhou 序xu 棠tang 铭ming 越yue 临lin 简jian 原yuan 衡heng 丘qiu 溪xi 启qi'
const OWNERS = '顾临川 苏叶 沈砚秋 陆知行 江予安 程屹 许清和 叶知秋 周牧野 林汐 何景行 宋时雨 唐一诺 韩朗 邵晴'
const ROADS = '望潮路 创业路 工业大道 振兴路 科技路 兴业街 银河路 松涛路 明珠大道 港湾路'
const MONEY = '2000万人民币 500万人民币 1000万人民币 200万人民币 5000万人民币 100万人民币 50万美元'
/** Cities of the companies. Columns: code of the city, dialling code, share of all companies in percent. */
const CITIES = parseTable(`
440300 | 0755 | 34
441900 | 0769 | 14
440100 | 020  | 9
441300 | 0752 | 4
442000 | 0760 | 4
310100 | 021  | 8
320500 | 0512 | 6
330100 | 0571 | 5
330200 | 0574 | 4
110100 | 010  | 4
350200 | 0592 | 3
510100 | 028  | 2
420100 | 027  | 2
370200 | 0532 | 1
`).flatMap(([code, dialling, share]) => {
  const districts = Object.keys(areaList.county_list).filter((one) => one.startsWith(code!.slice(0, 4)))
  return Array(Number(share)).fill({ city: areaList.city_list[code!]!, dialling, districts }) as City[]
})

interface City {
  city: string
  dialling: string
  districts: string[]
}

const COUNT = 1_160

/** Returns 1,160 companies, the same at every start. Some of them also have a store on the marketplace. */
export function prospects(world: World): Map<number, KeptProspect> {
  let seed = 20_261
  const below = (most: number) => (seed = (seed * 48_271) % 2_147_483_647) % most
  const of = <T>(list: readonly T[]) => list[below(list.length)]!
  const [first, second] = [FIRST, SECOND].map((words) => words.split(' ').map((word) => [word[0]!, word.slice(1)]))
  const [owners, roads, money] = [OWNERS, ROADS, MONEY].map((words) => words.split(' '))
  const businesses = INDUSTRIES.flatMap((industry) => industry.below.map(({ name }) => [industry.name, name] as const))
  const traders = [...world.companies.values()].filter(({ company_name }) => company_name.startsWith('深圳市'))

  const all = Array.from({ length: COUNT }, (_, n): KeptProspect => {
    const id = 70_001 + n
    const trader = n % 40 === 4 ? traders[(n - 4) / 40] : undefined
    const { dialling, city, districts } = trader ? CITIES[0]! : of(CITIES)
    const id_division = of(districts)
    const [a, b] = [first![n % first!.length]!, second![(n * 5 + Math.floor(n / 18)) % second!.length]!]
    const [prod_1, prod_2] = of(businesses)
    const name = trader?.company_name ?? `${city}${a[0]}${b[0]}${trade(prod_1, prod_2, n)}有限公司`
    const address = `${a[1]}${b[1]}${n >= 396 ? id % 1_000 : ''}.example`
    const road = `${of(roads!)}${1 + below(199)}号${name.slice(3, 5)}大厦${1 + below(20)}层`
    return {
      id,
      name,
      prod_1,
      prod_2: n % 9 === 8 ? '' : prod_2,
      tel: n % 7 === 2 ? '' : `${dialling}-2600${1_000 + below(9_000)}`,
      owner: of(owners!),
      money_reg: of(money!),
      day_create: Date.UTC(1999 + below(25), below(12), 1 + below(28)),
      cid: `91${id_division}MA${String(n).padStart(7, '0')}X`,
      website: n % 11 === 6 ? '' : `www.${address}`,
      addr: `${city}${areaList.county_list[id_division]}${road}`,
      epcContacts: contactsOf(id, n, address),
      id_division,
    }
  })
  return new Map(all.map((one) => [one.id, one]))
}

/** Returns the word in a company's name that tells what it makes: a short sub-industry, or the industry. */
function trade(prod_1: string, prod_2: string, n: number): string {
  const word = /^[\u4e00-\u9fa5]{2,5}$/.test(prod_2) && n % 3 ? prod_2 : prod_1
  return word + ['', '科技', '技术', word.includes('电子') ? '' : '电子'][n % 4]
}

/** Returns up to seven contacts. Some companies have none, and every fifth contact has no e-mail address. */
function contactsOf(id: number, n: number, address: string): Contact[] {
  const types = [[1, 3, 3, 4, 5], [1, 3], [3, 5, 6], [1], [2, 3, 3, 3, 4, 5, 6], [], [1, 3, 4]][n % 7]!
  return types.map((type, m) => ({
    id: id * 10 + m,
    type,
    phone: (n + m) % 4 === 3 ? '' : `1380000${String(1_000 + ((n * 13 + m * 7) % 9_000))}`,
    email: (n + m) % 5 === 4 ? '' : `${['', 'ceo', 'gm', 'cg', 'buyer', 'rd', 'ck'][type]}${m}@${address}`,
  }))
}

/** Returns the companies of an industry and a region, sorted by id. */
export function prospectsIn(
  world: World,
  { prod_1, prod_2, state_1, state_2, id_division }: Partial<Industry> & RegionFilter,
): KeptProspect[] {
  const place = String(state_1 ?? state_2 ?? id_division ?? '').replace(/(00)+$/, '')
  return [...world.data(prospects).values()].filter(
    (one) =>
      (!prod_1 || one.prod_1 === prod_1) && (!prod_2 || one.prod_2 === prod_2) && one.id_division.startsWith(place),
  )
}

export const addressCountOf = ({ epcContacts }: KeptProspect): number => epcContacts.filter(({ email }) => email).length

const mailed = () => new Map<number, Map<number, number>>()

/**
 * Returns when the user's company last sent a mail to each company of the prospecting database, keyed by the
 * recipient's id.
 */
export function lastMails(world: World, person: Person): Map<number, number> {
  const all = world.data(mailed)
  const holder = holderOf(person)
  if (!all.has(holder)) all.set(holder, new Map())
  return all.get(holder)!
}

const favourites = () => new Map<number, number[]>()

/** Returns the ids of the user's favourite companies, latest first. */
export function favouritesOf(world: World, { as, user }: Person): number[] {
  const all = world.data(favourites)
  if (!all.has(user.id)) {
    const every = { seller: 11, buyer: 97 }[as ?? '']
    all.set(user.id, every ? [...world.data(prospects).keys()].filter((id) => id % every === 2) : [])
  }
  return all.get(user.id)!
}
