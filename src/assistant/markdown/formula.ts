import katex from 'katex'
import 'katex/dist/katex.min.css'

/** Sets the formula whose source an element holds. One that can't be read stays as its source. */
export function drawFormula(element: HTMLElement): void {
  const displayMode = element.dataset.formula === 'block'
  katex.render(element.textContent, element, { displayMode, throwOnError: false, output: 'html', maxSize: 20 })
  element.classList.add('drawn')
}
