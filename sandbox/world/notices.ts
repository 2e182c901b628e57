import type { Notice } from '../../src/personal/notices/notice'
import { holderOf } from './purses'
import type { World } from './world'

/** The messages of all users, keyed by user id, the newest first. Get them with `world.data(notices)`. */
export const notices = () => new Map<number, Notice[]>()

interface NewNotice extends Pick<Notice, 'type_msg' | 'id_ref' | 'content_msg' | 'text'> {
  /** Type of the push message that is sent too. Tapping the push message opens a screen, except for "PURCHASE". */
  push?: 'ENQUIRY' | 'QUOTATION' | 'ORDER' | 'PURCHASE'
}

/**
 * Sends a message to all members of a company, or to a user without a company. `holder`: the id of either. `past`: creation time
 * of an initial message, which isn't pushed.
 */
export function notify(world: World, holder: number, { push, ...notice }: NewNotice, past?: number): void {
  const all = world.data(notices)
  const content = notice.text.replace(/<[^>]*>/g, '')
  for (const person of world.people.filter((one) => holderOf(one) === holder)) {
    const { id } = person.user
    const record: Notice = { ...notice, id: world.newId(), state_msg: 1, ltm_create: past ?? world.now() }
    all.set(id, [record, ...(all.get(id) ?? [])])
    if (push && !past) world.push(id, { title: notice.content_msg, content, payload: { type: push } })
  }
}
