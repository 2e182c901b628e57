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
  /** Delivery times and price tiers. Undefined if they couldn't be loaded; the server's values then stay unchanged. */
  terms?: Terms
  /** URL of the stored picture, a new file to upload, or "" for no picture. */
  picture: string | File
  /** Whether the server may have a picture of this listing. If `picture` is "", it is deleted on the server. */
  pictured: boolean
}

/**
 * Saves a listing with several requests, one for each kind of data. Returns the listing's new state, or undefined if
 * any request failed. The rest isn't sent if a response is lost, a permission is missing, or the first request is
 * refused. `isSuccess` checks a response and shows its error to the user.
 */
export async function saveListing(
  { record, terms, picture, pictured }: Parts,
  isSuccess: (response: ApiResponse | undefined) => boolean,
): Promise<Partial<Pick<Listing, 'state_goods'>> | undefined> {
  const { id } = record
  const updated = await updateListing(record)
  if (!isSuccess(updated)) return undefined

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
    saved = isSuccess(response) && saved
    if (!response || response.response_status) return undefined
  }
  return saved ? (updated?.data ?? {}) : undefined
}
