/**
 * Removes HTML tags from a stored text, including escaped ones. A "<" counts as a tag only if "/", "!" or something
 * like a tag name follows, so "电压<5V，电流>2A" and "Vin<Vout，Iout>2A" stay unchanged.
 */
export function escapeStringHTML<Text extends string | null | undefined>(text: Text): Text | string {
  if (!text) return text
  return String(text)
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replace(/<(?:[/!]|[a-z][\w:-]*(?=\s*\/?>|\s+[a-z]))[^>]*>/gi, '')
}

/** Patterns for emoji. Their order matters: at each position, the first one that matches is used. */
const EMOJI = [
  /[\uD83C-\uD83E][\uDC00-\uDFFF][\u200D\uFE0F]?/, // faces, objects, flags
  /[\d*#]\uFE0F\u20E3/, // keycaps
  /[\d#]\u20E3/,
  // Arrows and circled digits. Ω and the mathematical signs between them are left out, so that "≥3.3V" stays unchanged.
  /(?![\u2126\u2200-\u22FF])[\u203C-\u3299]\uFE0F\u200D?/,
  /(?![\u2126\u2200-\u22FF])[\u2122-\u2B55]/,
  /[\u303D\u3030\u00A9\u00AE]/,
]
const ALL = new RegExp(EMOJI.map(({ source }) => source).join('|'), 'g')

/** Removes emoji and similar symbols, which some mail programs can't display. */
export const withoutEmoji = (text: string): string => text.replace(ALL, '')
