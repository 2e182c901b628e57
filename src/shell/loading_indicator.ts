import { reactive } from 'vue'
import { dialogs } from './dialogs'

/**
 * Texts for the loading indicator, in numbered slots (`uloading1` …). The indicator shows the text of the highest slot
 * that isn't empty. Two texts are special: "notShow" counts as empty, and "null" hides the indicator.
 */
export const uloading: Record<string, string> = reactive({})
setSlots(1, 5)

function setSlots(from: number, to: number): void {
  for (let slot = from; slot <= to; slot++) uloading[`uloading${slot}`] = ''
}

/** Makes sure that there are at least `count` slots. The slots from the sixth to this number become empty. */
export function setUloadingNum(count: number): void {
  setSlots(6, count)
}

let hiding: ReturnType<typeof setTimeout> | undefined

export function setUloadingText(slot: string, text: string): void {
  uloading[slot] = text
  let title = ''
  for (let n = 1; n <= Object.keys(uloading).length; n++) {
    const slotText = uloading[`uloading${n}`]
    if (slotText && slotText !== 'notShow') title = slotText
  }
  clearTimeout(hiding)
  // The indicator hides after a short delay, so that it doesn't flicker between two steps.
  if (title && title !== 'null') dialogs.loadingText = title
  else hiding = setTimeout(() => (dialogs.loadingText = ''), 100)
}

let runningCount = 0

/** Shows the loading indicator until `work` ends, even if it fails or the screen has closed. */
export async function showLoadingWhile<T>(title: string, work: Promise<T>): Promise<T> {
  setUloadingText('uloading1', title)
  runningCount++
  try {
    return await work
  } finally {
    if (--runningCount === 0) setUloadingText('uloading1', '')
  }
}
