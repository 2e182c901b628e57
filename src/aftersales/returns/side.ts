import type { Screen } from '../../shell/navigation'
import type { Side } from '../../trade/order/state'

/**
 * Returns whether a screen is shown to the buyer or to the seller. Screens that serve both have two routes, ending in
 * `_buyer` and `_seller`.
 */
export const sideOfRoute = ({ route }: Screen): Side => (route.path.endsWith('_buyer') ? 'buyer' : 'seller')
