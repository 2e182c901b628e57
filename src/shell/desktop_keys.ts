import { systemBack } from './navigation'

const STOPS = 'a[href], button:not(:disabled), input:not(:disabled), textarea:not(:disabled), [tabindex="0"]'
const FIELD = 'textarea, input:not([type=radio], [autofocus])'

/** In a desktop window Escape does what the system's back does, and Tab stays within what lies on top. */
export function handleDesktopKeys(): void {
  addEventListener(
    'keydown',
    (event) => {
      if (event.isComposing || document.querySelector('dialog[open]')) return
      if (event.key === 'Escape') {
        event.stopPropagation() // Vant's own dialogs listen too
        if (event.repeat) return // held a moment too long, it would go on to close the form
        const field = fieldInHand()
        if (!field) return void systemBack()
        event.preventDefault() // a search box would be emptied
        field.blur()
      } else if (event.key === 'Tab') stayWithin(event)
    },
    true,
  )
}

/**
 * Where somebody writes. A phone's back closes the keyboard there before anything else, and what he has written stays. A
 * sheet that is nothing but its field, such as the one for a code, has the focus by itself and closes with it.
 */
function fieldInHand(): HTMLElement | undefined {
  const field = document.activeElement as HTMLElement
  return field.matches(FIELD) && (topDialog() ?? document).contains(field) ? field : undefined
}

/** What was opened last lies highest. */
function topDialog(): HTMLElement | undefined {
  const open = [...document.querySelectorAll<HTMLElement>('[role=dialog]')].filter((dialog) => dialog.checkVisibility())
  const height = (dialog: HTMLElement) => Number(getComputedStyle(dialog).zIndex) || 0
  return open.sort((a, b) => height(a) - height(b)).at(-1)
}

function stayWithin(event: KeyboardEvent): void {
  const dialog = topDialog()
  if (!dialog) return
  const stops = [...dialog.querySelectorAll<HTMLElement>(STOPS)].filter((stop) => stop.checkVisibility())
  const at = stops.indexOf(document.activeElement as HTMLElement)
  const next = at + (event.shiftKey ? -1 : 1)
  // Within the dialog the browser moves on by itself.
  if (at >= 0 && stops[next]) return
  event.preventDefault()
  stops.at(event.shiftKey ? -1 : 0)?.focus()
}
