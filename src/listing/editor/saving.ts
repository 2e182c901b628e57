import type { ApiResponse } from '../../shell/server'
import type { Listing } from '../../trade/listing/listing'
import {
  deleteDatasheet,
  deleteListingPicture,
  updateDelivery,
  updateListing,
  updatePrices,
  uploadListingPicture,
} from '../api'
import type { ListingRecord } from './draft'
import { deliveriesOf, type Terms } from './terms'

interface Parts {
  record: ListingRecord
  /** Nothing where they could not be read: then they are not saved over. */
  terms?: Terms
  /** Where it is stored, a file that isn't yet, or nothing. */
  picture: string | File
  /** Whether there may be one to take away. */
  pictured: boolean
}

/**
 * Sends a listing part by part. When its record is refused, nothing else goes out; after a lost answer nothing more. Gives
 * the state in which it stands then, once all of it has arrived; `took` tells what has not.
 */
export async function saveListing(
  { record, terms, picture, pictured }: Parts,
  took: (response: ApiResponse | undefined) => boolean,
): Promise<Partial<Pick<Listing, 'state_goods'>> | undefined> {
  const { id } = record
  const updated = await updateListing(record)
  if (!took(updated)) return undefined

  const steps: (() => Promise<ApiResponse | undefined>)[] = []
  const deliveries = terms ? deliveriesOf(terms.days, id) : []
  if (deliveries.length) steps.push(() => updateDelivery(id, deliveries))
  if (terms?.tiers.length || terms?.cleared) steps.push(() => updatePrices(id, terms.tiers))
  if (picture instanceof File) steps.push(() => uploadListingPicture(id, picture))
  else if (!picture && pictured) steps.push(() => deleteListingPicture(id))
  if (!record.name_attachment) steps.push(() => deleteDatasheet(id))

  let saved = true
  for (const step of steps) {
    const response = await step()
    saved = took(response) && saved
    if (!response || response.response_status) return undefined
  }
  return saved ? (updated?.data ?? {}) : undefined
}
