import 'katex/dist/katex.min.css'
import katex from 'katex'
import { keepFitting } from './fit'

/** Longer ones, and those that define more words of their own, could keep the phone busy for minutes. */
const LONGEST = 2_000
const LIMITS = { maxSize: 20, maxExpand: 200 }

/** Sets the formula whose source an element holds. One that can't be read stays as its source. */
export function drawFormula(element: HTMLElement): void {
  const displayMode = element.dataset.formula === 'block'
  const source = element.textContent
  element.classList.add('drawn')
  if (source.length > LONGEST) return
  try {
    katex.render(source, element, { displayMode, throwOnError: false, output: 'html', ...LIMITS })
  } catch {
    element.textContent = source // nested too deep
  }
  // Within a line it breaks between its parts; one part that is too long for any line gets a line of its own.
  const line = element.closest('p, li, td')?.clientWidth || Infinity
  const long = [...element.querySelectorAll<HTMLElement>('.katex-base')].some(({ offsetWidth }) => offsetWidth > line)
  if (long) element.dataset.formula = 'block'
  if (displayMode || long) keepFitting(element)
}
