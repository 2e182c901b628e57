import type { Address } from '../../src/trade/order/address'
import { holderOf } from './purses'
import type { Person, World } from './world'

/** The delivery addresses of all buyers, keyed by the id of the buyer's company, or by his user id if he has none. */
export function addresses(world: World) {
  const at = (uname: string, phone: string, id_division: string, address_text: string, address: string) => ({
    id: world.newId(),
    uname,
    phone,
    id_division,
    address_text,
    address,
    is_default: 0,
  })
  const haitu: Address[] = [
    at('沈予安', '13800005168', '440305', '广东省深圳市南山区', '高新南一道 66 号 3 号厂房收货处'),
    at('林晓航', '13800007704', '440304', '广东省深圳市福田区', '华强北路 1002 号赛格广场 58 楼'),
    at('苏州分厂仓库', '13900006271', '320505', '江苏省苏州市虎丘区', '桦林路 66 号'),
  ]
  haitu[0]!.is_default = 1
  const chengli = at('苏澄', '15700009961', '350203', '福建省厦门市思明区', '软件园二期观日路 12 号')
  const hengyou = at('吴桐', '15600001172', '441900', '广东省东莞市', '虎门镇连升路 208 号')
  hengyou.is_default = 1
  return new Map<number, Address[]>([
    [2101, haitu],
    [2112, [hengyou]],
    [2114, [chengli]],
  ])
}

export function addressesOf(world: World, person: Person): Address[] {
  const all = world.data(addresses)
  const own = all.get(holderOf(person)) ?? []
  all.set(holderOf(person), own)
  return own
}
