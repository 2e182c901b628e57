import type { Screen } from '../../shell/navigation'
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
export const defaultOf = (addresses: Address[]): Address | undefined =>
  addresses.findLast(({ is_default }) => Number(is_default) === 1)

/**
 * Where a new order goes: to the address that was chosen in the book, or else to the default one. `null`: there is none, or
 * none any more. Without an answer it stays the one that is `shown`.
 */
export async function addressFor(
  screen: Screen,
  chosen: string | undefined,
  shown: Address | null = null,
): Promise<Address | null> {
  const answer = await (chosen ? askAddress(chosen) : askAddresses())
  if (answer?.res === 'f') screen.banner(answer.msg)
  if (answer?.res !== 's') return chosen && answer ? null : shown
  return (Array.isArray(answer.data) ? defaultOf(answer.data) : answer.data) ?? null
}

/** Where an order goes that is there already. */
export function sentTo({ addr, id_division }: Pick<Order, 'addr' | 'id_division'>) {
  const [uname = '', phone = '', ...address] = String(addr ?? '').split(';')
  return { uname, phone, address: address.join(';'), id_division }
}

/** Taxed goods can't be sent to Taiwan, Hong Kong, Macau and overseas. */
export const isAbroad = ({ id_division }: Pick<Address, 'id_division'>): boolean => /^(71|81|82|99)/.test(id_division)
