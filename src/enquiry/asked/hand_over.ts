import { HAND_OVER } from '../../trade/listing/ask_price'
import type { Offer } from '../../trade/listing/listing'
import { storage } from '../../platform/storage'

/** Those who are asked, each by one of his listings, and the part number to begin with. */
interface Given {
  store_list: Partial<Offer>[]
  code: string
}

/** What a screen of the mall has left for the form that it opened. It names the record by its id. */
export function takeHandOver(id: string | undefined): Given {
  try {
    const record = JSON.parse(storage.get(HAND_OVER)) as Given & { ls_id: string }
    if (id && String(record.ls_id) === id && Array.isArray(record.store_list)) return record
  } catch {
    // There is none, or it can't be read.
  }
  return { store_list: [], code: '' }
}
