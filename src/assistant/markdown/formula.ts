import 'katex/dist/katex.min.css'
import katex from 'katex'
import { shrinkToFit } from './shrink_to_fit'

/** Limits for a formula. A longer one could keep the phone busy for seconds; deeper nesting could crash the page. */
const MAX_LENGTH = 2_000
const MAX_DEPTH = 300
const KATEX_LIMITS = { maxSize: 20, maxExpand: 1_000 }

/**
 * Returns whether a formula defines commands of its own, with which a short source can expand endlessly. Commands with
 * "@" count too: they are internal to KaTeX, and some of them have the same effect.
 */
const definesCommands = (source: string) =>
  source.match(/\\(?:[a-z@]+|[^])/gi)?.some((word) => /(?:def|let|command)$|@/.test(word))

const depthOf = (element: Element): number => 1 + Math.max(0, ...[...element.children].map(depthOf))

/** Renders the formula whose source is the element's text. If it is invalid or too complex, its source is shown. */
export function drawFormula(element: HTMLElement): void {
  const displayMode = element.dataset.formula === 'block'
  const source = element.textContent
  element.classList.add('drawn')
  if (source.length > MAX_LENGTH || definesCommands(source)) return
  const formula = document.createElement('span')
  try {
    katex.render(source, formula, { displayMode, throwOnError: false, output: 'html', ...KATEX_LIMITS })
    if (depthOf(formula) > MAX_DEPTH) return
  } catch {
    return // the formula is nested so deeply that KaTeX itself fails
  }
  element.replaceChildren(...formula.childNodes)
  // An inline formula wraps only between its parts. If one part is wider than the line, it gets a line of its own.
  const line = element.closest('p, li, td')?.clientWidth || Infinity
  const long = [...element.querySelectorAll<HTMLElement>('.katex-base')].some(({ offsetWidth }) => offsetWidth > line)
  if (long) element.dataset.formula = 'block'
  if (displayMode || long) shrinkToFit(element)
}
