import { escapeStringHTML } from './plain_text'

/** What a mail says. */
export interface Letter {
  subject: string
  body: string
}

export interface Template extends Letter {
  id: number | string
}

/** No more are added. */
export const MOST_TEMPLATES = 3

/** A stored record as it is written on: its body may hold markup. */
export const letterOf = (stored: Partial<Letter>): Letter => ({
  subject: String(stored.subject ?? ''),
  body: escapeStringHTML(stored.body) ?? '',
})

/** Its beginning, where there is no room for all. */
export const shortenText = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most)}...` : text
