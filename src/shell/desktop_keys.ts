import { systemBack } from './navigation'

const FOCUSABLE = 'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'
const FIELD = 'textarea, input:not([type=radio], [autofocus])'

/** Handles keys on a desktop: Escape goes back, and Tab moves the focus only within the topmost dialog. */
export function handleDesktopKeys(): void {
  addEventListener(
    'keydown',
    (event) => {
      if (event.isComposing || document.querySelector('dialog[open]')) return
      if (event.key === 'Escape') {
        event.stopPropagation() // Vant's own dialogs listen for Escape too
        if (event.repeat) return // holding the key down counts as one press
        const field = focusedField()
        if (!field) return void systemBack()
        event.preventDefault() // otherwise, Escape would also clear a search field
        field.blur()
      } else if (event.key === 'Tab') keepFocusInDialog(event)
    },
    true,
  )
}

/**
 * Returns the field in which the user is typing. The first Escape only leaves this field, just as the back key of a
 * phone first closes the keyboard. Fields with `autofocus` don't count: they are the only field of their sheet, for
 * example for a verification code, and Escape closes the whole sheet.
 */
function focusedField(): HTMLElement | undefined {
  const field = document.activeElement as HTMLElement
  return field.matches(FIELD) && (topDialog() ?? document).contains(field) ? field : undefined
}

/** Returns the topmost dialog: the one opened last has the highest `z-index`. */
function topDialog(): HTMLElement | undefined {
  const open = [...document.querySelectorAll<HTMLElement>('[role=dialog]')].filter((dialog) => dialog.checkVisibility())
  const height = (dialog: HTMLElement) => Number(getComputedStyle(dialog).zIndex) || 0
  return open.sort((a, b) => height(a) - height(b)).at(-1)
}

function keepFocusInDialog(event: KeyboardEvent): void {
  const dialog = topDialog()
  if (!dialog) return
  const controls = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter((control) => control.checkVisibility())
  const at = controls.indexOf(document.activeElement as HTMLElement)
  const next = at + (event.shiftKey ? -1 : 1)
  // The browser itself moves the focus to the next control. If the focus would leave the dialog, it goes to the first
  // control instead, or with Shift to the last.
  if (at >= 0 && controls[next]) return
  event.preventDefault()
  controls.at(event.shiftKey ? -1 : 0)?.focus()
}
