import type { Notice } from '../../src/personal/notices/notice'
import { holderOf } from './purses'
import type { World } from './world'

/** Everybody's messages by his user id, the newest first: `world.data(notices)`. */
export const notices = () => new Map<number, Notice[]>()

interface Told extends Pick<Notice, 'type_msg' | 'id_ref' | 'content_msg' | 'text'> {
  /** It also goes to the phones, under this word. The app has a screen for each but the last. */
  push?: 'ENQUIRY' | 'QUOTATION' | 'ORDER' | 'PURCHASE'
}

/** Tells all people of a company, or somebody who has none. What is told of the past reaches no phone. */
export function notify(world: World, holder: number, { push, ...told }: Told, past?: number): void {
  const all = world.data(notices)
  const content = told.text.replace(/<[^>]*>/g, '')
  for (const person of world.people.filter((one) => holderOf(one) === holder)) {
    const { id } = person.user
    const notice: Notice = { ...told, id: world.newId(), state_msg: 1, ltm_create: past ?? world.now() }
    all.set(id, [notice, ...(all.get(id) ?? [])])
    if (push && !past) world.push(id, { title: told.content_msg, content, payload: { type: push } })
  }
}
