import './look.css'
import { screens as account } from './account/screens'
import { screens as aftersales } from './aftersales/screens'
import type { screens as assistant } from './assistant/screens'
import { screens as auction } from './auction/screens'
import { screens as certification } from './certification/screens'
import { screens as common } from './common/screens'
import { screens as enquiry } from './enquiry/screens'
import { screens as legal } from './legal/screens'
import { screens as listing } from './listing/screens'
import { screens as mall } from './mall/screens'
import { screens as order } from './order/screens'
import { screens as personal } from './personal/screens'
import { screens as prospecting } from './prospecting/screens'
import { registerRoutes, type ScreenDefinition, TABS } from './shell/route_registry'
import type { Path } from './shell/routes'
import { askRoles } from './shell/signed_in_user'
import { flushRole } from './shop/api'
import { screens as shop } from './shop/screens'
import { type DeliveryHandlers, setDeliveryHandlers } from './trade/payment/payment_delivery'
import { screens as wallet } from './wallet/screens'

/** Screens that belong to the mall tab. If a deep link opens one of them, "back" leads to the mall. */
const mallScreens = { ...mall, ...enquiry, ...listing, ...prospecting, ...auction }

/**
 * All other screens, which belong to the personal tab. If a path in `routes.ts` has no screen, this doesn't compile.
 * `main.ts` registers the assistant's screens.
 */
const personalScreens: Record<Exclude<Path, keyof typeof mallScreens | keyof typeof assistant>, ScreenDefinition> = {
  ...personal,
  ...account,
  ...order,
  ...wallet,
  ...certification,
  ...shop,
  ...aftersales,
  ...legal,
  ...common,
}

/**
 * Functions that deliver a purchase after its payment, keyed by kind of sale. Other sales need none: the servers
 * deliver them.
 */
const DELIVERIES: DeliveryHandlers = {
  storePackage: async (_, checkSuccess) => checkSuccess(await flushRole()) && reloadRoles(),
  prospecting: async () => reloadRoles(),
  consulting: async (id_order, checkSuccess) => (await import('./auction/api')).confirmWon(id_order, checkSuccess),
}

export function registerScreens(): void {
  registerRoutes(mallScreens, TABS.mall)
  registerRoutes(personalScreens, TABS.personal)
  setDeliveryHandlers(DELIVERIES)
}

/** Reloads the user's roles, which a purchase has changed. Returns true ("delivered") without waiting for them. */
function reloadRoles(): true {
  void askRoles()
  return true
}

export { watchPayments } from './trade/payment/payment_delivery'
