import { reactive } from 'vue'

export interface DialogOptions {
  title?: string
  text: string
  /** Texts of the two buttons. `cancel: false` shows only the confirm button. */
  confirm?: string
  cancel?: string | false
  /** Runs when the user taps the cancel button, but not when the phone's back button closes the dialog. */
  onCancelTap?: () => void
  /**
   * The phone's back button doesn't close this dialog. Needed if the dialog's only button opens another screen, because
   * the back button would otherwise press it.
   */
  ignoresBack?: true
  /** Called when the dialog opens. When the returned promise resolves, the dialog closes as if declined. */
  closeWhen?: () => Promise<unknown>
  /** The question comes from the app, not from a screen, so `cancelDialogs` leaves the dialog open. */
  outlivesScreen?: true
  /** Links in the text, keyed by the linked words. A tap on a link runs its function and declines the question. */
  links?: Record<string, () => void>
}

/** The dialogs, toast and loading indicator above all screens. `dialogs.vue`, loaded after the start, draws them. */
export const dialogs = reactive({
  /** The open dialogs. Only the first is visible; the others wait. */
  questions: [] as (DialogOptions & { id: number; answer: (yes: boolean) => void })[],
  toast: '',
  /** Icon above the toast's text, for success or failure. */
  mark: undefined as 'good' | 'bad' | undefined,
  /** Text of the loading indicator, which blocks taps while it is shown; empty hides it. See `loading_indicator.ts`. */
  loadingText: '',
})

let count = 0

/** Asks the user in a dialog. Returns whether the user confirmed. */
export function showConfirm(question: DialogOptions | string): Promise<boolean> {
  const options = typeof question === 'string' ? { text: question } : question
  // If this dialog is already open, e.g. after a double tap, the second call returns false at once.
  if (dialogs.questions.some(({ text }) => text === options.text)) return Promise.resolve(false)
  const id = ++count
  void options.closeWhen?.().then(() => {
    const place = dialogs.questions.findIndex((dialog) => dialog.id === id)
    if (place >= 0) dialogs.questions.splice(place, 1)[0]!.answer(false)
  })
  return new Promise((answer) => dialogs.questions.push({ ...options, id, answer }))
}

/** Shows a text in a dialog that has only a confirm button. */
export const showAlert = (text: string, title?: string): Promise<boolean> => showConfirm({ text, title, cancel: false })

/** Closes the visible dialog. `yes`: as if the user had confirmed it. */
export function answerDialog(yes: boolean): void {
  dialogs.questions.shift()?.answer(yes)
}

/**
 * Declines the open dialogs, e.g. before another screen opens. Stops at the first dialog that has no cancel button or
 * has `outlivesScreen`. Returns whether any dialog was declined.
 */
export function cancelDialogs(): boolean {
  const before = dialogs.questions.length
  while (dialogs.questions.length && dialogs.questions[0]!.cancel !== false && !dialogs.questions[0]!.outlivesScreen)
    answerDialog(false)
  return dialogs.questions.length < before
}

let hideTimer: ReturnType<typeof setTimeout> | undefined

/** Shows a short note for `ms`, with an icon for success or failure if `mark` is set. */
export function toast(text: string, ms = 2_000, mark?: 'good' | 'bad'): void {
  dialogs.toast = text
  dialogs.mark = mark
  clearTimeout(hideTimer)
  hideTimer = setTimeout(() => (dialogs.toast = ''), ms)
}
