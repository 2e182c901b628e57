/**
 * Returns the options for a batch, newest first: "2025+" (made in 2025 or later) and so on for ten years, then "older than
 * ten years". `first`: options to put before these.
 */
export function batchYearOptions(...first: string[]): { text: string; value: string }[] {
  const year = new Date().getFullYear()
  const years = Array.from({ length: 10 }, (_, n) => `${year - n}+`)
  return [...first, ...years, '10年以上'].map((text) => ({ text, value: text }))
}
