import { shallowReactive } from 'vue'
import { unknown } from '../../shell/who'
import { askAddresses, emailsOf, mailedThisWeek, type Prospect } from './company'
import { askFavourite } from './favourites'

/** A company as the search gives it. */
export interface Found extends Prospect {
  id: number
  lastMail?: number | string | null
}

/** A company among the results, with what is asked for beside them. */
export interface Lead extends Found {
  hadsend: boolean
  store: boolean
  email_sum: number
  /** How many addresses the servers would write to; undefined when they haven't told. */
  addresses?: number
}

export function leadOf(found: Found): Lead {
  const email_sum = emailsOf(found)
  const hadsend = mailedThisWeek(found.lastMail)
  const lead: Lead = shallowReactive({ ...found, hadsend, store: false, email_sum, addresses: email_sum })
  void readFavourite(lead)
  void countAddresses(lead)
  return lead
}

export async function readFavourite(lead: Lead): Promise<void> {
  const kept = await askFavourite(lead.id)
  if (kept !== unknown) lead.store = kept
}

export async function countAddresses(lead: Lead): Promise<void> {
  const count = await askAddresses(lead.id)
  lead.addresses = count === unknown ? undefined : count
}
