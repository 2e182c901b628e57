/** Ways in which a lot reaches its buyer, by `type_delivery`: the short name, and what it means for him. */
const WAYS: Record<number, [name: string, means: string] | undefined> = {
  1: ['大陆自行提货', '买家到卖家在大陆的仓库自行提货'],
  2: ['保税区自行退港', '商品在保税区内，由买家自行办理退港手续'],
  3: ['香港仓自行提货', '买家到卖家的香港仓库自行提货'],
  4: ['香港送货上门', '卖家将商品送到买家在香港的收货地址'],
  5: ['台湾自行提货', '买家到卖家在台湾的仓库自行提货'],
  6: ['海外自行提货', '买家到卖家的海外仓库自行提货'],
  7: ['自行协商', '竞买成功后，由买卖双方协商交货方式'],
  8: ['大陆送货上门', '卖家将商品送到买家在大陆的收货地址'],
}

export const deliveryOf = (type_delivery: number): [name: string, means: string] =>
  WAYS[type_delivery] ?? [' ', '请选择交货方式']
