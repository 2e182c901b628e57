import { reactive } from 'vue'
import { dialogs } from './dialogs'

/**
 * The loading indicator is driven by one table of numbered slots: the text of the highest busy slot is its title. An
 * empty slot is idle, "notShow" is busy without an indicator, "null" has been released and hides it while it is highest.
 */
export const uloading: Record<string, string> = reactive({})
setSlots(1, 5)

function setSlots(from: number, to: number): void {
  for (let slot = from; slot <= to; slot++) uloading[`uloading${slot}`] = ''
}

/** Grows the table to `count` slots and empties those above the fifth. */
export function setUloadingNum(count: number): void {
  setSlots(6, count)
}

let hiding: ReturnType<typeof setTimeout> | undefined

export function setUloadingText(slot: string, text: string): void {
  uloading[slot] = text
  let title = ''
  for (let n = 1; n <= Object.keys(uloading).length; n++) {
    const busy = uloading[`uloading${n}`]
    if (busy && busy !== 'notShow') title = busy
  }
  clearTimeout(hiding)
  // A short wait, so that releasing one slot and taking another does not make the indicator flicker.
  if (title && title !== 'null') dialogs.loadingText = title
  else hiding = setTimeout(() => (dialogs.loadingText = ''), 100)
}

let running = 0

/** Shows the indicator until the work is done, whatever its outcome and whether or not the screen is still there. */
export async function showLoadingWhile<T>(title: string, work: Promise<T>): Promise<T> {
  setUloadingText('uloading1', title)
  running++
  try {
    return await work
  } finally {
    if (--running === 0) setUloadingText('uloading1', '')
  }
}
