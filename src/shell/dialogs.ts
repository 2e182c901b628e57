import { reactive } from 'vue'

export interface DialogOptions {
  title?: string
  text: string
  /** The words of the two buttons; `cancel: false` leaves only one. */
  confirm?: string
  cancel?: string | false
  /** What the second button does where that is more than a no. The system's back only closes the question. */
  onCancelTap?: () => void
  /** The system's back doesn't end it: its only button leads to where nobody wanted to go back. */
  ignoresBack?: true
  /** Watches from then on, and ends it by itself, like a no, once what it tells no longer holds. */
  closeWhen?: () => Promise<unknown>
  /** The app asks it, and no screen: it outlives them. */
  outlivesScreen?: true
  /** Words of the text that lead away from the question, and so end it like a no. */
  links?: Record<string, () => void>
}

/** What lies over every screen. `dialogs.vue` draws it, and is loaded when there is something to draw. */
export const dialogs = reactive({
  /** Questions wait for each other: only the first is on screen. */
  questions: [] as (DialogOptions & { id: number; answer: (yes: boolean) => void })[],
  toast: '',
  /** Drawn above the toast: it went well, or it did not. */
  mark: undefined as 'good' | 'bad' | undefined,
  /** Title of the loading indicator, which blocks the input below it; see `loading_indicator.ts`. */
  loadingText: '',
})

let count = 0

/** Asks in a dialog and waits for the answer: whether the user confirmed. */
export function showConfirm(question: DialogOptions | string): Promise<boolean> {
  const whole = typeof question === 'string' ? { text: question } : question
  // A second quick tap asks what is being asked already: that is no answer of the user's.
  if (dialogs.questions.some(({ text }) => text === whole.text)) return Promise.resolve(false)
  const id = ++count
  void whole.closeWhen?.().then(() => {
    const place = dialogs.questions.findIndex((one) => one.id === id)
    if (place >= 0) dialogs.questions.splice(place, 1)[0]!.answer(false)
  })
  return new Promise((answer) => dialogs.questions.push({ ...whole, id, answer }))
}

/** Tells something in a dialog that can only be confirmed. */
export const showAlert = (text: string, title?: string): Promise<boolean> => showConfirm({ text, title, cancel: false })

/** Ends the question on screen. */
export function answerDialog(yes: boolean): void {
  dialogs.questions.shift()?.answer(yes)
}

/** Ends as a no what can be declined, for it belongs to a screen that goes; whether there was anything. */
export function cancelDialogs(): boolean {
  const before = dialogs.questions.length
  while (dialogs.questions.length && dialogs.questions[0]!.cancel !== false && !dialogs.questions[0]!.outlivesScreen)
    answerDialog(false)
  return dialogs.questions.length < before
}

let hiding: ReturnType<typeof setTimeout> | undefined

/** A few words in passing. */
export function toast(text: string, ms = 2_000, mark?: 'good' | 'bad'): void {
  dialogs.toast = text
  dialogs.mark = mark
  clearTimeout(hiding)
  hiding = setTimeout(() => (dialogs.toast = ''), ms)
}
