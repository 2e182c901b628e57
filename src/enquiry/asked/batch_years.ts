/** What a batch can be given as, newest first: made from one of the last ten years on, or earlier. `first` stands before. */
export function batchYearOptions(...first: string[]): { text: string; value: string }[] {
  const year = new Date().getFullYear()
  const years = Array.from({ length: 10 }, (_, n) => `${year - n}+`)
  return [...first, ...years, '10年以上'].map((text) => ({ text, value: text }))
}
