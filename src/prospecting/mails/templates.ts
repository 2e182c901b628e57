import { escapeStringHTML } from './plain_text'

export interface Letter {
  subject: string
  body: string
}

export interface Template extends Letter {
  id: number | string
}

/** Number of mail templates that a user can save. */
export const MOST_TEMPLATES = 3

/** Returns the subject and text of a stored mail or template for editing, without HTML tags in the text. */
export const letterOf = (stored: Partial<Letter>): Letter => ({
  subject: String(stored.subject ?? ''),
  body: escapeStringHTML(stored.body) ?? '',
})

export const shortenText = (text: string, most: number): string =>
  text.length > most ? `${text.slice(0, most)}...` : text
