import 'katex/dist/katex.min.css'
import katex from 'katex'
import { keepFitting } from './fit'

/** Sets the formula whose source an element holds. One that can't be read stays as its source. */
export function drawFormula(element: HTMLElement): void {
  const displayMode = element.dataset.formula === 'block'
  katex.render(element.textContent, element, { displayMode, throwOnError: false, output: 'html', maxSize: 20 })
  element.classList.add('drawn')
  // Within a line it breaks between its parts; one part that is too long for any line gets a line of its own.
  const line = element.closest('p, li, td')?.clientWidth || Infinity
  const long = [...element.querySelectorAll<HTMLElement>('.katex-base')].some(({ offsetWidth }) => offsetWidth > line)
  if (long) element.dataset.formula = 'block'
  if (displayMode || long) keepFitting(element)
}
