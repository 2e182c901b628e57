import type { Screen } from '../../shell/navigation'
import { type ApiResponse, errorTextOf } from '../../shell/server'
import { askAddress, askAddresses } from './api'
import type { Order } from './record'

/** A delivery address. All members of a company share its addresses. */
export interface Address {
  id: number
  uname: string
  phone: string
  /** Street, building and so on, without the region. */
  address: string
  id_division: string
  /** Name of the region `id_division`. */
  address_text: string
  /** 1: preselected for new orders. */
  is_default: number
}

/** Returns the default address. If several addresses are marked as default, the last one counts. */
export const defaultAddress = (addresses: Address[]): Address | undefined =>
  addresses.findLast(({ is_default }) => is_default === 1)

/**
 * Loads the delivery address for a new order. `chosen` is the id of the address that the buyer chose in his address
 * book; without it, the default address is loaded. `data` is `null` if there is no such address.
 */
export async function askAddressForNewOrder(
  screen: Screen,
  chosen: string | undefined,
): Promise<ApiResponse<Address | null> | undefined> {
  if (!chosen) {
    const all = await askAddresses()
    return all && { ...all, data: all.data && (defaultAddress(all.data) ?? null) }
  }
  const response = await askAddress(chosen)
  if (response?.res !== 'f') return response
  void screen.showLoadError(errorTextOf(response))
  return { res: 's', data: null }
}

/** Returns the delivery address of an existing order, split into its parts. */
export function deliveryAddressOf({ addr, id_division }: Pick<Order, 'addr' | 'id_division'>) {
  const [uname = '', phone = '', ...address] = String(addr ?? '').split(';')
  return { uname, phone, address: address.join(';'), id_division }
}

/** Returns whether an address is in Taiwan, Hong Kong, Macau or overseas. Goods sold with tax can't be sent there. */
export const isOutsideMainland = ({ id_division }: Pick<Address, 'id_division'>): boolean =>
  /^(71|81|82|99)/.test(id_division)
