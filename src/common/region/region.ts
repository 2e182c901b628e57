import { areaList } from '@vant/area-data'
import { toast } from '../../shell/dialogs'

/** Places are stored by their division code: two digits for the province, two for the city, two for the district. */
type Code = string | number | null | undefined
type Names = Record<string, string>

const OVERSEAS = '999999'
const provinceOf = (code: string) => `${code.slice(0, 2)}0000`
const cityOf = (code: string) => `${code.slice(0, 4)}00`
const parentOf = (code: string) =>
  code.endsWith('0000') ? '86' : code.endsWith('00') ? provinceOf(code) : cityOf(code)

/**
 * Names under the code of the place that they lie in: "86" holds the provinces, a province its cities, a city its
 * districts, all in the order of their codes. Taiwan, Hong Kong and Macau are chosen as a whole.
 */
export const divisions: Record<string, Names | undefined> = {
  86: { ...areaList.province_list, 710000: '台湾', 990000: '海外' },
  990000: { [OVERSEAS]: '海外' },
}
for (const [code, name] of Object.entries({ ...areaList.city_list, ...areaList.county_list }))
  if (code < '710000') (divisions[parentOf(code)] ??= {})[code] = name

/** Province, city and district of a place, without those that are not known. */
function namesOf(code: string): string[] {
  if (code === OVERSEAS) return ['海外']
  const [province, city] = [provinceOf(code), cityOf(code)]
  const names = [divisions[86]?.[province], divisions[province]?.[city], divisions[city]?.[code]]
  return names.filter((name) => name !== undefined)
}

/** Province, city and district of a place, by their codes, as far down as it goes. */
export const divisionPath = (code: string): string[] =>
  [...new Set([provinceOf(code), cityOf(code), code])].filter((one) => divisions[parentOf(one)]?.[one])

/** 广东省深圳市南山区. A place that is not known has no name at all. */
export function divisionName2(code: Code): string {
  const id = String(code)
  return id === OVERSEAS || divisions[parentOf(id)]?.[id] ? namesOf(id).join('') : ''
}

/** The same, but of a place that is not known it names the city, or the province. `last` gives the last name alone. */
export function divisionName(code: Code, last?: boolean): string {
  const names = namesOf(String(code))
  return last ? (names.at(-1) ?? '') : names.join('')
}

/**
 * Whether the short list of places has it for a city: there the districts of the four municipalities are cities, and
 * so are some counties that lie directly under their province.
 */
function isCity(code: string): boolean {
  if (/^(11|12|31|50)/.test(code)) return !code.endsWith('00')
  return code.endsWith('00') ? !code.endsWith('9000') : /^(139002|429|469(?!001)|65900[2346])/.test(code)
}

/** Older records name Xinji by a code of its own, and Laiwu, which has been a part of Jinan since 2019. */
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

const BY_PINYIN = '34 11 50 35 62 44 45 52 46 13 23 41 42 43 32 36 22 21 15 64 63 37 31 14 61 51 12 65 54 53 33'
const APART = [
  { value: '810000', label: '香港' },
  { value: '820000', label: '澳门' },
  { value: '710000', label: '台湾' },
  { value: OVERSEAS, label: '海外' },
]

/** The short list: provinces by the pinyin of their names, each with its cities. */
export const cityData = [
  ...BY_PINYIN.split(' ').map((digits) => {
    const value = `${digits}0000`
    return { value, label: areaList.province_list[value]!, children: citiesOf(value) }
  }),
  ...APART.map((place) => ({ ...place, children: [place] })),
]

/** 广东省-深圳市, for the cities of the short list alone. */
export function get_division_name(code: Code): string {
  const id = String(code)
  const province = cityData.find(({ value }) => value === provinceOf(id))
  const city = province?.children.find(({ value }) => value === id)
  return city ? `${province!.label}-${city.label}` : ''
}

/** Whether somebody can be sent to a lot there; the user is told when not. */
export function is_id_division(code: Code): boolean {
  const id = Number(code)
  if ((id >= 440_000 && id < 450_000) || id === 810_000) return true
  toast('暂时只支持广东、香港地区购买该服务')
  return false
}

/** What a picker gives for the rows chosen, from the province down. The row 不限 has the value "0". */
export function toPlace(rows: { value: string; text: string }[]) {
  const chosen = rows.filter(({ value }) => value !== '0')
  const id_division = chosen.at(-1)!.value
  return {
    id_division,
    addr_t: id_division === OVERSEAS ? '海外' : chosen.map(({ text }) => text).join(' '),
    /** 1 province, 2 city, 3 district; whatever lies in a municipality counts as a district. */
    addr_level: /^(11|12|31|50)(?!0000)/.test(id_division) ? 3 : chosen.length,
  }
}
