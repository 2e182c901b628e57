import { storage } from '../../platform/storage'
import type { PaymentRecord, SaleName } from './payments'

/** A payment that has been begun. */
export interface Begun extends PaymentRecord {
  /**
   * `open`: nobody knows whether WeChat has the money. `taken`: WeChat has reported it, and the server's word is missing.
   * `paid`: that has come.
   */
  stands: 'open' | 'taken' | 'paid'
  /** What the thing cost then. */
  price?: number
}

const DAY = 86_400_000

/**
 * What the device remembers of the payment for one thing, by its sale and the id of its plan, fee or service. It outlives
 * the app, which the phone may end while WeChat is in front. It belongs to who is signed in now, whoever is when it ends.
 */
export function begunPayment(name: SaleName, item: number | string) {
  const key = `payments ${storage.get('userId')}`
  const thing = `${name} ${item}`

  function read(): Record<string, Begun & { since: number }> {
    try {
      const all = Object.entries<Begun & { since: number }>(JSON.parse(storage.get(key) || '{}'))
      return Object.fromEntries(all.filter(([, { since }]) => Date.now() - since < DAY))
    } catch {
      return {}
    }
  }

  return {
    get: (): Begun | undefined => read()[thing],
    keep(payment: Omit<Begun, 'stands'>, stands: Begun['stands']): Begun {
      const begun = { ...payment, stands }
      storage.set(key, JSON.stringify({ ...read(), [thing]: { ...begun, since: Date.now() } }))
      return begun
    },
    /** Unless a later payment for the same thing has been begun since. */
    forget({ id_payment }: PaymentRecord): void {
      const { [thing]: last, ...others } = read()
      if (last?.id_payment === id_payment) storage.set(key, JSON.stringify(others))
    },
  }
}
