import type { Screen } from '../../shell/navigation'
import type { Side } from '../../trade/order/state'

/** Returns the side for which a shared screen was opened. Each side has its own route, which ends in its name. */
export const sideOfRoute = ({ route }: Screen): Side => (route.path.endsWith('_buyer') ? 'buyer' : 'seller')
