/** One of a company's people, as `/member/list` tells. */
export interface Member {
  uid: string
  uname: string
  /** 1 for the administrator. */
  is_manager: number
  /** 0 invited, 1 joined. */
  user_status: number
  ids_permission?: (number | string)[]
}

/** A right that an administrator can grant. */
export interface Permission {
  role_id: number | string
  role_name_zh: string
}
