import { reactive } from 'vue'

export interface Question {
  title?: string
  text: string
  /** The words of the two buttons; `cancel: false` leaves only one. */
  confirm?: string
  cancel?: string | false
  /** What the second button does where that is more than a no. The system's back only closes the question. */
  away?: () => void
  /** The system's back doesn't end it: its only button leads to where nobody wanted to go back. */
  stays?: true
  /** Watches from then on, and ends it by itself, like a no, once what it tells no longer holds. */
  until?: () => Promise<unknown>
  /** The app asks it, and no screen: it outlives them. */
  ofApp?: true
  /** Words of the text that lead away from the question, and so end it like a no. */
  links?: Record<string, () => void>
}

/** What lies over every screen. `over.vue` draws it, and is loaded when there is something to draw. */
export const over = reactive({
  /** Questions wait for each other: only the first is on screen. */
  questions: [] as (Question & { id: number; answer: (yes: boolean) => void })[],
  toast: '',
  /** Drawn above the toast: it went well, or it did not. */
  mark: undefined as 'good' | 'bad' | undefined,
  /** Title of the loading indicator, which blocks the input below it; see `loading.ts`. */
  busy: '',
})

let count = 0

/** Asks in a dialog and waits for the answer: whether the user confirmed. */
export function ask(question: Question | string): Promise<boolean> {
  const whole = typeof question === 'string' ? { text: question } : question
  // A second quick tap asks what is being asked already: that is no answer of the user's.
  if (over.questions.some(({ text }) => text === whole.text)) return Promise.resolve(false)
  const id = ++count
  void whole.until?.().then(() => {
    const place = over.questions.findIndex((one) => one.id === id)
    if (place >= 0) over.questions.splice(place, 1)[0]!.answer(false)
  })
  return new Promise((answer) => over.questions.push({ ...whole, id, answer }))
}

/** Tells something in a dialog that can only be confirmed. */
export const tell = (text: string, title?: string): Promise<boolean> => ask({ text, title, cancel: false })

/** Ends the question on screen. */
export function settle(yes: boolean): void {
  over.questions.shift()?.answer(yes)
}

/** Ends as a no what can be declined, for it belongs to a screen that goes; whether there was anything. */
export function decline(): boolean {
  const before = over.questions.length
  while (over.questions.length && over.questions[0]!.cancel !== false && !over.questions[0]!.ofApp) settle(false)
  return over.questions.length < before
}

let hiding: ReturnType<typeof setTimeout> | undefined

/** A few words in passing. */
export function toast(text: string, ms = 2_000, mark?: 'good' | 'bad'): void {
  over.toast = text
  over.mark = mark
  clearTimeout(hiding)
  hiding = setTimeout(() => (over.toast = ''), ms)
}
