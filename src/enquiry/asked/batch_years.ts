/**
 * Returns the options for the year in which the goods were made: "2025+" (2025 or later), "2024+" and so on for ten
 * years, then "older than ten years". `first`: further options at the top of the list.
 */
export function batchYearOptions(...first: string[]): { text: string; value: string }[] {
  const year = new Date().getFullYear()
  const years = Array.from({ length: 10 }, (_, n) => `${year - n}+`)
  return [...first, ...years, '10年以上'].map((text) => ({ text, value: text }))
}
