import { screens as account } from './account/screens'
import { screens as aftersales } from './aftersales/screens'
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
import './look.css'
import { register, TABS } from './shell/registry'
import { screens as shop } from './shop/screens'
import { screens as wallet } from './wallet/screens'

/**
 * Every screen, under the tab over which it opens when an address leads straight to it; but not the assistant's, which
 * `main.ts` needs at once.
 */
export function registerScreens(): void {
  for (const room of [mall, enquiry, listing, prospecting, auction]) register(room, TABS.mall)
  for (const room of [personal, account, order, wallet, certification, shop, aftersales, legal, common])
    register(room, TABS.personal)
}
