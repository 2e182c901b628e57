import { server } from '../../shell/server'

/** A store that a company follows, by its owner's company, and since when. */
export interface Followed {
  id_ic_shop: number
  ltm_update: number
}

/** A company that follows a store. */
export interface Fan {
  id_company: number
  ltm_create: number
}

type Id = number | string

/** The stores that the company of who is signed in follows. */
export const askFollowed = () => server.get<Followed[] | null>('/icshop/attention/list')
export const askFans = (id_company: Id) => server.get<Fan[] | null>(`/anon/icshop/attentioned/list/${id_company}`)

export const follow = (id_company: Id) => server.post(`/icshop/attention/${id_company}`)
export const unfollow = (id_company: Id) => server.post(`/icshop/unattention/${id_company}`)
