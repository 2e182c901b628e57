import type { Screen } from '../../shell/navigation'
import type { Side } from '../../trade/order/state'

/** Returns the side that uses a screen. Screens for both sides have two routes, ending in `_buyer` and `_seller`. */
export const sideOfRoute = ({ route }: Screen): Side => (route.path.endsWith('_buyer') ? 'buyer' : 'seller')
