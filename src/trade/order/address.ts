import type { Screen } from '../../shell/navigation'
import { type ApiResponse, errorTextOf } from '../../shell/server'
import { askAddress, askAddresses } from './api'
import type { Order } from './record'

/** Where goods can go. The members of a company share their addresses. */
export interface Address {
  id: number
  uname: string
  phone: string
  /** The street and what follows it. */
  address: string
  id_division: string
  /** The region of `id_division` in words. */
  address_text: string
  /** 1: chosen beforehand. */
  is_default: number
}

/** The default address. Where several call themselves so, it is the last one. */
export const defaultAddress = (addresses: Address[]): Address | undefined =>
  addresses.findLast(({ is_default }) => is_default === 1)

/**
 * Where a new order goes: to the address that was chosen in the book, or else to the default one. `null`: there is none, or
 * none any more.
 */
export async function askDeliveryAddress(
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

/** Where an order goes that is there already. */
export function deliveryAddressOf({ addr, id_division }: Pick<Order, 'addr' | 'id_division'>) {
  const [uname = '', phone = '', ...address] = String(addr ?? '').split(';')
  return { uname, phone, address: address.join(';'), id_division }
}

/** Taxed goods can't be sent to Taiwan, Hong Kong, Macau and overseas. */
export const isOutsideMainland = ({ id_division }: Pick<Address, 'id_division'>): boolean =>
  /^(71|81|82|99)/.test(id_division)
