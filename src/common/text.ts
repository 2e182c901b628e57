import { askForbiddenWords } from './api'

/** Inserts the four hyphens of a UUID into an id of 32 hexadecimal digits. */
export function toUUID(id: string): string {
  if (id.length !== 32) throw new Error('必须是32位16进制字符串')
  return id.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}

/** Returns a copy of a record without its empty fields; 0 and false count as empty. */
export const obj_remove_empty = <T extends object>(record: T): Partial<T> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value)) as Partial<T>

/** Masks a name: only its first character stays readable. */
export const text_fuzzy = (text: string): string => `${text.slice(0, 1)}***`

/** Returns the file extension of a URL in lower case, or "" if there is none. */
export const file_type = (url: string): string => /\.(\w+)(?:[?#]|$)/.exec(url)?.[1]?.toLowerCase() ?? ''

/** Parses a handwritten list such as `["a", "b"]`. Extra spaces, extra commas and missing quotes are accepted. */
export const parseLargeArray = (list: string | undefined): string[] =>
  (list ?? '')
    .slice(1, -1)
    .replaceAll('"', '')
    .split(',')
    .map((word) => word.trim())
    .filter(Boolean)

/** Loads the words that user names must not contain. Returns an empty list if they can't be loaded or parsed. */
export async function loadForbiddenWords(): Promise<string[]> {
  const text = await askForbiddenWords()
  return parseLargeArray(text?.split('forbiddenWord =')[1]?.trim())
}
