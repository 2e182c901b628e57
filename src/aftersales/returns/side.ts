import type { Screen } from '../../shell/navigation'
import type { Side } from '../../trade/order/state'

/** Screens that buyer and seller share have a route for each, which ends in the side's name. */
export const sideOfRoute = ({ route }: Screen): Side => (route.path.endsWith('_buyer') ? 'buyer' : 'seller')
