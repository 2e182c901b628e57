/**
 * Takes the markup out of a stored text, escaped tags too. A "<" begins a tag only before "/", "!" or a name that ends as
 * those of tags do: "电压<5V，电流>2A" says something, and so does "Vin<Vout，Iout>2A".
 */
export function escapeStringHTML<Text extends string | null | undefined>(text: Text): Text | string {
  if (!text) return text
  return String(text)
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replace(/<(?:[/!]|[a-z][\w:-]*(?=\s*\/?>|\s+[a-z]))[^>]*>/gi, '')
}

/** At each place, the first that fits. */
const EMOJI = [
  /[\uD83C-\uD83E][\uDC00-\uDFFF][\u200D\uFE0F]?/, // faces, things, flags
  /[\d*#]\uFE0F\u20E3/, // keycaps
  /[\d#]\u20E3/,
  // The ohm and the mathematical signs stand among the arrows and circled digits: "≥3.3V" must not become "3.3V".
  /(?![\u2126\u2200-\u22FF])[\u203C-\u3299]\uFE0F\u200D?/,
  /(?![\u2126\u2200-\u22FF])[\u2122-\u2B55]/,
  /[\u303D\u3030\u00A9\u00AE]/,
]
const ALL = new RegExp(EMOJI.map(({ source }) => source).join('|'), 'g')

/** What mail programs can't be trusted to show. */
export const withoutEmoji = (text: string): string => text.replace(ALL, '')
