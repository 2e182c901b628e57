/** Options for the batch field of a form: "2025+" (made in 2025 or later), "2024+" …, and finally "any year". */
export function batchOptions(): { text: string; value: string }[] {
  const year = new Date().getFullYear()
  const years = Array.from({ length: year - 2015 }, (_, n) => `${year - n}+`)
  return [...years, '不限年份'].map((text) => ({ text, value: text }))
}
