import { notices, notify } from '../world/notices'
import { tellState } from '../world/order_transitions'
import { DAY, HOUR, trades } from '../world/orders'
import { holderOf } from '../world/purses'
import { parseTable } from '../world/sellers'
import type { World } from '../world/world'

/**
 * Sample notices, except those about orders. Columns: test user, `type_msg`, id of the subject, age in hours, title,
 * text.
 */
const FIRST = parseTable(`
buyer  | 81   | 1    | 1.2 | 收到新报价 | <b>GRM188R71H104KA93D</b> 收到 5 家报价
buyer  | 23   | 62   | 3   | | 服务已完成
buyer  | 83   | 1    | 5   | 询价即将过期 | <b>TPS5430DDAR</b> 的询价将在 24 小时后过期
buyer  | 82   | 1    | 26  | | 您关注的店铺 <b>深圳市澜朵微电子有限公司</b> 上架了 12 个新型号
buyer  | 31   | 2101 | 70  | 企业实名认证审核通过 | 现在可以开通店铺，接受询价和订单
buyer  | 10   | 1    | 2   | 竞品开拍 | 您关注的竞品即将开拍
buyer  | 11   | 7001 | 2   | 竞品审核未通过 | 请修改后重新提交
buyer  | 20   | 1    | 2   | 竞买成功 | 请在 48 小时内付款
seller | 80   | 1    | 3   | 收到新询价 | <b>STM32F103C8T6</b>、<b>GD32F103C8T6</b>，3000 个
seller | 80   | 1    | 5   | 收到新询价 | <b>TPS5430DDAR</b>，2000 个
seller | 84   | 1    | 22  | 报价即将过期 | 您对 <b>STM32F407VGT6</b> 的报价将在 24 小时后过期
seller | 23   | 90241| 31  | | 服务已完成
seller | 32   | 2102 | 90  | 企业信息变更审核未通过 | 营业执照照片不清晰，请重新上传
seller | 12   | 1    | 2   | 竞品下架 | 竞品已下架
seller | 21   | 1    | 2   | 竞品售出 | 等待买家付款
seller | 22   | 1    | 2   | 竞品售出 | 买家已付款
seller | 2001 | 1    | 400 | | 平台将于 12 月 20 日 02:00 至 04:00 维护
`)

/** Adds the sample notices, including one for each change of an order's state in the last 12 days. */
export function seedNotices(world: World): void {
  for (const trade of world.data(trades))
    for (const entry of trade.log) {
      if (world.now() - entry.ltm_create < 12 * DAY) tellState(world, trade, entry, entry.ltm_create)
    }
  for (const [as = '', type = '', id_ref = '', ago = '', content_msg = '', text = ''] of FIRST) {
    const at = world.now() - Number(ago) * HOUR
    notify(world, holderOf(world.person(as)), { type_msg: Number(type), id_ref, content_msg, text }, at)
  }
  for (const told of world.data(notices).values()) {
    told.sort((a, b) => b.ltm_create - a.ltm_create)
    for (const one of told) if (world.now() - one.ltm_create > 2 * DAY) one.state_msg = 2
  }
}
