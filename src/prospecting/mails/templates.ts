import { server } from '../../shell/server'
import { escapeStringHTML } from './plain_text'

/** What a mail says. One that was filled from a template, or from an earlier mail, keeps the rest of that record. */
export interface Letter {
  subject: string
  body: string
}

export interface Template extends Letter {
  id: number | string
}

/** No more are added. */
export const MOST_TEMPLATES = 3

export const askTemplates = () => server.get<Template[]>('/epcmail/templates')
export const askTemplate = (id: Template['id']) => server.get<Template>(`/epcmail/template/${id}`)
export const addTemplate = (letter: Letter) => server.post('/epcmail/add/template', { ...letter })

/** A stored record as it is written on: its body may hold markup. */
export const letterOf = <Stored extends Partial<Letter>>(stored: Stored | null | undefined): Stored & Letter => ({
  ...stored!,
  subject: String(stored?.subject ?? ''),
  body: escapeStringHTML(stored?.body) ?? '',
})

/** Its beginning, where there is no room for all. */
export const cut = (text: string, most: number): string => (text.length > most ? `${text.slice(0, most)}...` : text)
