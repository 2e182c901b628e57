import { expect, test } from 'vitest'
import { dialogs } from '../../shell/dialogs'
import { cityData, divisionName, divisionName2, divisions, get_division_name, is_id_division, toPlace } from './region'

test('the tables of places are complete and in the right order', () => {
  const provinces = Object.keys(divisions[86]!)
  expect([provinces[0], ...provinces.slice(-4)]).toEqual(['110000', '710000', '810000', '820000', '990000'])
  expect(divisions['990000']).toEqual({ 999999: '海外' })

  expect(cityData.map(({ label }) => label).join(' ')).toMatch(/^安徽省 北京市 重庆市 .* 浙江省 香港 澳门 台湾 海外$/)
  expect(cityData.length).toBe(35)
  expect(cityData.flatMap(({ children }) => children).length).toBe(447)
  const counted = (label: string) => cityData.find((province) => province.label === label)?.children.length
  expect(['北京市', '天津市', '上海市', '重庆市', '香港'].map(counted)).toEqual([16, 16, 16, 38, 1])
})

test.each([
  [divisionName2(440305), '广东省深圳市南山区'],
  [divisionName2('440300'), '广东省深圳市'],
  [divisionName2('440000'), '广东省'],
  [divisionName2(990000), '海外'],
  [divisionName2(999999), '海外'],
  [divisionName2(810000), '香港特别行政区'],
  [divisionName2(820000), '澳门特别行政区'],
  [divisionName2(710000), '台湾'],
  [divisionName2(440399), ''],
  [divisionName2(undefined), ''],
  [divisionName(440305, true), '南山区'],
  [divisionName(440300, true), '深圳市'],
  [divisionName(440305), '广东省深圳市南山区'],
  [divisionName(449901), '广东省'],
  [divisionName(999999), '海外'],
  [divisionName(null, true), ''],
  [get_division_name(440300), '广东省-深圳市'],
  [get_division_name('110108'), '北京市-海淀区'],
  [get_division_name(139002), '河北省-辛集市'],
  [get_division_name(429021), '湖北省-神农架林区'],
  [get_division_name(469030), '海南省-琼中黎族苗族自治县'],
  [get_division_name(659006), '新疆维吾尔自治区-铁门关市'],
  [get_division_name(810000), '香港-香港'],
  [get_division_name(440000), ''],
  [get_division_name(440305), ''],
  [get_division_name(999999), ''],
])('a place code is converted to the right name: got "%s", expected "%s"', (got, want) => expect(got).toBe(want))

test('on-site services are offered only in Guangdong and Hong Kong', () => {
  expect([440300, '440000', 810000].map(is_id_division)).toEqual([true, true, true])
  expect(dialogs.toast).toBe('')
  expect([820000, 110000, 450000, undefined].map(is_id_division)).toEqual([false, false, false, false])
  expect(dialogs.toast).toBe('暂时只支持广东、香港地区购买该服务')
})

test.each([
  ['440000 广东省, 440300 深圳市, 440305 南山区', '440305', '广东省 深圳市 南山区', 3],
  ['440000 广东省, 440300 深圳市, 0 不限', '440300', '广东省 深圳市', 2],
  ['440000 广东省, 0 不限', '440000', '广东省', 1],
  ['110000 北京市, 0 不限', '110000', '北京市', 1],
  ['110000 北京市, 110100 北京市, 0 不限', '110100', '北京市 北京市', 3],
  ['990000 海外, 999999 海外', '999999', '海外', 2],
])('the selected rows %s result in the place code %s', (wheels, id_division, addr_t, addr_level) => {
  const rows = wheels.split(', ').map((row) => {
    const [value, text] = row.split(' ') as [string, string]
    return { value, text }
  })
  expect(toPlace(rows)).toEqual({ id_division, addr_t, addr_level })
})
