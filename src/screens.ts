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

const overMall = { ...mall, ...enquiry, ...listing, ...prospecting, ...auction }

/** All that are left. A path that no room has registered does not compile here. `main.ts` knows the assistant's before. */
const overPersonal: Record<Exclude<Path, keyof typeof overMall | keyof typeof assistant>, ScreenDefinition> = {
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

/** What has been paid is delivered, each thing by the room that knows how. */
const DELIVERIES: DeliveryHandlers = {
  storePackage: async (_, checkSuccess) => checkSuccess(await flushRole()) && readRights(),
  prospecting: async () => readRights(),
  consulting: async (id_order, checkSuccess) => (await import('./auction/api')).confirmWon(id_order, checkSuccess),
}

export function registerScreens(): void {
  registerRoutes(overMall, TABS.mall)
  registerRoutes(overPersonal, TABS.personal)
  setDeliveryHandlers(DELIVERIES)
}

/** They have changed; nobody has to wait for them. */
function readRights(): true {
  void askRoles()
  return true
}

export { watchPayments } from './trade/payment/payment_delivery'
