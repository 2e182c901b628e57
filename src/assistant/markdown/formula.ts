import 'katex/dist/katex.min.css'
import katex from 'katex'
import { shrinkToFit } from './shrink_to_fit'

/** What is longer could keep the phone busy for seconds, and what is nested deeper ends the whole page. */
const LONGEST = 2_000
const DEEPEST = 300
const LIMITS = { maxSize: 20, maxExpand: 1_000 }

/** Words of its own can make a short formula as long as they like. Those with an "@" are the library's, and hold such a text. */
const defines = (source: string) =>
  source.match(/\\(?:[a-z@]+|[^])/gi)?.some((word) => /(?:def|let|command)$|@/.test(word))

const depthOf = (element: Element): number => 1 + Math.max(0, ...[...element.children].map(depthOf))

/** Sets the formula whose source an element holds. One that can't be read, or asks too much of a phone, stays as its source. */
export function drawFormula(element: HTMLElement): void {
  const displayMode = element.dataset.formula === 'block'
  const source = element.textContent
  element.classList.add('drawn')
  if (source.length > LONGEST || defines(source)) return
  const formula = document.createElement('span')
  try {
    katex.render(source, formula, { displayMode, throwOnError: false, output: 'html', ...LIMITS })
    if (depthOf(formula) > DEEPEST) return
  } catch {
    return // nested too deep even for that
  }
  element.replaceChildren(...formula.childNodes)
  // Within a line it breaks between its parts; one part that is too long for any line gets a line of its own.
  const line = element.closest('p, li, td')?.clientWidth || Infinity
  const long = [...element.querySelectorAll<HTMLElement>('.katex-base')].some(({ offsetWidth }) => offsetWidth > line)
  if (long) element.dataset.formula = 'block'
  if (displayMode || long) shrinkToFit(element)
}
