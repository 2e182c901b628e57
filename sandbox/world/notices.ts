import type { World } from './world'

/** What the marketplace tells a company about its business. */
export interface Notice {
  id: number
  /** 40 to 79 an order, 80 an enquiry, 81 a quotation, 85 and 86 a bargain. */
  type_msg: number
  /** What it is about: an order by its `id_order`. */
  id_ref: number | string
  content_msg: string
  text: string
  /** 1 unread, 2 read. */
  state_msg: 1 | 2
  ltm_create: number
}

/** By the company's id, the newest first. */
export const notices = () => new Map<number, Notice[]>()

export function notify(
  world: World,
  id_company: number,
  notice: Pick<Notice, 'type_msg' | 'id_ref' | 'content_msg' | 'text'>,
): void {
  const all = world.part(notices)
  const kept: Notice = { ...notice, id: world.id(), state_msg: 1, ltm_create: world.now() }
  all.set(id_company, [kept, ...(all.get(id_company) ?? [])])
}
