import { showConfirm, toast } from '../../shell/dialogs'
import type { Screen } from '../../shell/navigation'
import { ALREADY_PAID } from '../../trade/payment/payment_delivery'
import { askServices, changeServiceToViewing } from '../api'
import { ACCOMPANIED_VIEWING, PICK_UP, VIEWING } from './kinds'
import { isCurrent, isPaid, type ServiceOrder } from './order'
import { isPaying, openService, orderService } from './ordering'

/**
 * Finds an existing service order that conflicts with a new viewing. `no`: why the viewing can't be ordered. `ask`: a
 * question that offers to open that order, or to change it to a viewing. `undefined`: no conflict.
 */
export function viewingConflict(
  orders: ServiceOrder[],
): { no: string } | { ask: string; order: ServiceOrder } | undefined {
  const live = orders.filter(isCurrent)
  const find = (kind: number, paid?: boolean) =>
    live.find((one) => Number(one.id_serv) === kind && (paid === undefined || isPaid(one) === paid))
  if (find(PICK_UP)) return { no: '您已经购买陪提货服务，不可再购买此服务！' }
  if (find(VIEWING, true)) return { no: '您已经购买代看货服务，不可再购买此服务！' }
  const unpaid = find(VIEWING)
  if (unpaid) return { ask: '您的代看货服务还未完成购买，是否前往查看详情？', order: unpaid }
  const accompanied = find(ACCOMPANIED_VIEWING, true) ?? find(ACCOMPANIED_VIEWING)
  if (!accompanied) return undefined
  const before = isPaid(accompanied) ? '已成功购买' : '已选择'
  return { ask: `您此前${before}陪看货服务，是否转为代看货服务？`, order: accompanied }
}

const showAsToast = { show: (text: string) => toast(text) }

/** Orders a viewing of a lot. If the user already has a service order for it, offers to open or change that order. */
export async function buyViewing(screen: Screen, lot: string): Promise<void> {
  const response = await screen.ifStillHere(askServices(lot, 1))
  if (!screen.checkSuccess(response, showAsToast)) return
  const former = viewingConflict(response.data ?? [])
  if (!former) return orderService(screen, VIEWING, lot, showAsToast)
  if ('no' in former) return toast(former.no)

  const { id_serv_order, id_serv } = former.order
  if (Number(id_serv) !== VIEWING && isPaying(former.order)) return toast(ALREADY_PAID)
  const yes = await screen.ifStillHere(showConfirm(former.ask))
  if (Number(id_serv) === VIEWING) return yes ? openService(screen, id_serv_order) : undefined
  if (!yes) return isPaid(former.order) ? undefined : openService(screen, id_serv_order)
  const changed = await screen.ifStillHere(changeServiceToViewing(former.order))
  if (screen.checkSuccess(changed, showAsToast)) openService(screen, changed.data?.id_serv_order ?? id_serv_order)
}
