/** Person whom the platform contacts about a service. */
export interface Contact {
  id_contact: number | string
  name: string
  /** 0: not stated, 1: male, 2: female. */
  sex: number
  phone: string
  email: string
  /** 1: the default contact, which new service orders use. */
  is_default: 1 | ''
}
