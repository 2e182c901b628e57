import { areaList } from '@vant/area-data'
import { toast } from '../../shell/dialogs'

/** The six-digit code of a place: two digits each for the province, the city and the district. */
type Code = string | number | null | undefined
type Names = Record<string, string>

const OVERSEAS = '999999'
const provinceOf = (code: string) => `${code.slice(0, 2)}0000`
const cityOf = (code: string) => `${code.slice(0, 4)}00`
const parentOf = (code: string) =>
  code.endsWith('0000') ? '86' : code.endsWith('00') ? provinceOf(code) : cityOf(code)

/**
 * Names of all places, grouped by the code of the place above them: "86" (China) contains the provinces, a province its
 * cities, a city its districts, each in the order of their codes. Taiwan, Hong Kong and Macau have no cities.
 */
export const divisions: Record<string, Names | undefined> = {
  86: { ...areaList.province_list, 710000: '台湾', 990000: '海外' },
  990000: { [OVERSEAS]: '海外' },
}
for (const [code, name] of Object.entries({ ...areaList.city_list, ...areaList.county_list }))
  if (code < '710000') (divisions[parentOf(code)] ??= {})[code] = name

/** Returns the names of a place's province, city and district, leaving out unknown ones. */
function namesOf(code: string): string[] {
  if (code === OVERSEAS) return ['海外']
  const [province, city] = [provinceOf(code), cityOf(code)]
  const names = [divisions[86]?.[province], divisions[province]?.[city], divisions[city]?.[code]]
  return names.filter((name) => name !== undefined)
}

/** Returns the codes from the province down to the place: "440305" becomes ["440000", "440300", "440305"]. */
export const divisionPath = (code: string): string[] =>
  [...new Set([provinceOf(code), cityOf(code), code])].filter((one) => divisions[parentOf(one)]?.[one])

/** Returns the full name of a place, such as 广东省深圳市南山区, or "" for an unknown code. */
export function divisionName2(code: Code): string {
  const id = String(code)
  return id === OVERSEAS || divisions[parentOf(id)]?.[id] ? namesOf(id).join('') : ''
}

/**
 * Returns the full name of a place. For an unknown code, returns the name of its city or province. With `last`, returns only
 * the last part: 南山区.
 */
export function divisionName(code: Code, last?: boolean): string {
  const names = namesOf(String(code))
  return last ? (names.at(-1) ?? '') : names.join('')
}

/**
 * Returns whether `cityData` lists a place as a city. Besides cities, these are the districts of the four municipalities
 * (codes 11, 12, 31 and 50), and some counties that belong directly to a province.
 */
function isCity(code: string): boolean {
  if (/^(11|12|31|50)/.test(code)) return !code.endsWith('00')
  return code.endsWith('00') ? !code.endsWith('9000') : /^(139002|429|469(?!001)|65900[2346])/.test(code)
}

/** Places whose codes occur only in older records: Xinji, and Laiwu, which became a part of Jinan in 2019. */
const FORMER: Record<string, Names> = { 130000: { 139002: '辛集市' }, 370000: { 371200: '莱芜市' } }

function citiesOf(province: string) {
  const cities = divisions[province] ?? {}
  const places: Names = Object.assign(
    {},
    FORMER[province],
    cities,
    ...Object.keys(cities).map((code) => divisions[code]),
  )
  return Object.entries(places).flatMap(([value, label]) => (isCity(value) ? { value, label } : []))
}

/** The first two digits of the provinces' codes, in the alphabetical order of their pinyin names. */
const BY_PINYIN = '34 11 50 35 62 44 45 52 46 13 23 41 42 43 32 36 22 21 15 64 63 37 31 14 61 51 12 65 54 53 33'
const APART = [
  { value: '810000', label: '香港' },
  { value: '820000', label: '澳门' },
  { value: '710000', label: '台湾' },
  { value: OVERSEAS, label: '海外' },
]

/** A list of places with two levels: the provinces in the order of their pinyin names, each with its cities. */
export const cityData = [
  ...BY_PINYIN.split(' ').map((digits) => {
    const value = `${digits}0000`
    return { value, label: areaList.province_list[value]!, children: citiesOf(value) }
  }),
  ...APART.map((place) => ({ ...place, children: [place] })),
]

/** Returns province and city, such as 广东省-深圳市. Returns "" for everything that isn't a city in `cityData`. */
export function get_division_name(code: Code): string {
  const id = String(code)
  const province = cityData.find(({ value }) => value === provinceOf(id))
  const city = province?.children.find(({ value }) => value === id)
  return city ? `${province!.label}-${city.label}` : ''
}

/** Returns whether on-site services for auction lots are offered at a place. If not, shows a toast. */
export function is_id_division(code: Code): boolean {
  const id = Number(code)
  if ((id >= 440_000 && id < 450_000) || id === 810_000) return true
  toast('暂时只支持广东、香港地区购买该服务')
  return false
}

/** Converts the selected rows of a place picker (province first) to a place. Skips the row 不限 (any), whose value is "0". */
export function toPlace(rows: { value: string; text: string }[]) {
  const chosen = rows.filter(({ value }) => value !== '0')
  const id_division = chosen.at(-1)!.value
  return {
    id_division,
    addr_t: id_division === OVERSEAS ? '海外' : chosen.map(({ text }) => text).join(' '),
    /** 1: province. 2: city. 3: district, or any place within one of the four municipalities. */
    addr_level: /^(11|12|31|50)(?!0000)/.test(id_division) ? 3 : chosen.length,
  }
}
