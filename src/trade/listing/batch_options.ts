/** What a batch can be given as: made from a year on, the present one first, or whenever. */
export function batchOptions(): { text: string; value: string }[] {
  const year = new Date().getFullYear()
  const years = Array.from({ length: year - 2015 }, (_, n) => `${year - n}+`)
  return [...years, '不限年份'].map((text) => ({ text, value: text }))
}
