import { handOverId } from '../../trade/listing/ask_price'
import { storage } from '../../platform/storage'

/**
 * Leaves what was chosen for the screen that pays for it, and gives the id under which it is found. Nothing when it could
 * not be written.
 */
export function handOver(key: string, data: object[]): string | undefined {
  const ls_id = handOverId()
  const record = JSON.stringify({ ls_id, data })
  storage.set(key, record)
  return storage.get(key) === record ? ls_id : undefined
}

/** What was left under this id; none when another visit has written since. */
export function handedOver<Chosen>(key: string, id: string | undefined): Chosen[] {
  try {
    const { ls_id, data } = JSON.parse(storage.get(key)) as { ls_id: string; data: Chosen[] }
    return id && String(ls_id) === id && Array.isArray(data) ? data : []
  } catch {
    return []
  }
}
