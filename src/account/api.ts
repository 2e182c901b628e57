import { server } from '../shell/server'

/** One of a company's people, as `/member/list` tells. */
export interface Member {
  uid: string
  uname?: string | null
  /** 1 for the administrator. */
  is_manager: number
  /** 0 invited, 1 joined. */
  user_status: number
  ids_permission?: (number | string)[]
}

/** The people of one's company, beside one's own number. */
export const askMembers = () => server.get<never, { uid?: string; members?: Member[] }>('/member/list')

/** Nobody has to have a name: registration asks for none. */
export const nameOf = ({ uname, uid }: Member): string => uname?.trim() || String(uid)

/** A right that an administrator can grant. */
export interface Permission {
  role_id: number | string
  role_name_zh: string
}
