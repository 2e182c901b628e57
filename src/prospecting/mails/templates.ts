import { escapeStringHTML } from './plain_text'

export interface Letter {
  subject: string
  body: string
}

export interface Template extends Letter {
  id: number | string
}

/** Maximum number of mail templates per user. */
export const MOST_TEMPLATES = 3

/** Returns the subject and text of a stored mail or template for editing, without HTML tags in the text. */
export const letterOf = (stored: Partial<Letter>): Letter => ({
  subject: String(stored.subject ?? ''),
  body: escapeStringHTML(stored.body) ?? '',
})

export const shortenText = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most)}...` : text
