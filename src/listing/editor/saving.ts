import { type Answer, server } from '../../shell/server'
import type { Written } from './draft'
import { deliveriesOf, type Terms } from './terms'

interface Parts {
  record: Written
  /** Nothing where they could not be read: then they are not saved over. */
  terms?: Terms
  /** Where it is stored, a file that isn't yet, or nothing. */
  picture: string | File
  /** Whether there may be one to take away. */
  pictured: boolean
}

/**
 * Sends a listing part by part. When its record is refused, nothing else goes out; after a lost answer nothing more.
 * Whether all of it has arrived; `took` tells what has not.
 */
export async function saveListing(
  { record, terms, picture, pictured }: Parts,
  took: (answer: Answer | undefined) => boolean,
): Promise<boolean> {
  const { id } = record
  if (!took(await server.post('/ic/update', record))) return false

  const steps: (() => Promise<Answer | undefined>)[] = []
  const deliveries = terms ? deliveriesOf(terms.days, id) : []
  if (deliveries.length) steps.push(() => server.post(`/ic/update/delivery/${id}`, deliveries))
  if (terms?.tiers.length || terms?.cleared) steps.push(() => server.post(`/ic/update/prices/${id}`, terms.tiers))
  if (picture instanceof File) steps.push(() => server.upload(`/ic/pic/${id}`, 'goods_img', picture))
  else if (!picture && pictured) steps.push(() => server.post(`/ic/delpic/${id}`))
  if (!record.name_attachment) steps.push(() => server.post(`/ic/delattachment/${id}`))

  let saved = true
  for (const step of steps) {
    const answer = await step()
    saved = took(answer) && saved
    if (!answer || answer.response_status) return false
  }
  return saved
}
