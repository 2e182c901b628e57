/** Options for the batch field of a form: "made in this year or later", newest year first, then "any year". */
export function batchOptions(): { text: string; value: string }[] {
  const year = new Date().getFullYear()
  const years = Array.from({ length: year - 2015 }, (_, n) => `${year - n}+`)
  return [...years, '不限年份'].map((text) => ({ text, value: text }))
}
