import { askForbiddenWords } from './api'

/** The id of 32 hexadecimal digits with its four hyphens. */
export function toUUID(id: string): string {
  if (id.length !== 32) throw new Error('必须是32位16进制字符串')
  return id.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, '$1-$2-$3-$4-$5')
}

/** A record without its empty fields; 0 and false count as empty. */
export const obj_remove_empty = <T extends object>(record: T): Partial<T> =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value)) as Partial<T>

/** A name of which only the first character is shown. */
export const text_fuzzy = (text: string): string => `${text.slice(0, 1)}***`

/** The extension of the file that an address names, in small letters. */
export const file_type = (url: string): string => /\.(\w+)(?:[?#]|$)/.exec(url)?.[1]?.toLowerCase() ?? ''

/** The words of a bracketed list. It is written by hand: blanks, missing quotes and idle commas do no harm. */
export const parseLargeArray = (list: string | undefined): string[] =>
  (list ?? '')
    .slice(1, -1)
    .replaceAll('"', '')
    .split(',')
    .map((word) => word.trim())
    .filter(Boolean)

/** The words that names and texts may not hold. An unreadable list lets every text pass. */
export async function loadForbiddenWords(): Promise<string[]> {
  const text = await askForbiddenWords()
  return parseLargeArray(text?.split('forbiddenWord =')[1]?.trim())
}
