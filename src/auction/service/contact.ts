/** Whom the platform speaks to about a service. */
export interface Contact {
  id_contact: number | string
  name: string
  /** 0 not stated, 1 a man, 2 a woman. */
  sex: number
  phone: string
  email: string
  /** 1: chosen beforehand. */
  is_default: 1 | ''
}
