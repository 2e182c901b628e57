import {
  type ComponentPublicInstance,
  hasInjectionContext,
  type MaybeRefOrGetter,
  nextTick,
  reactive,
  toValue,
  watch,
} from 'vue'
import { useScreen } from '../shell/navigation'
import { useTapAction } from '../shell/tap_action'

/** The rule for one form field, with its error texts. */
export interface Rule<Value = string> {
  /** The placeholder of the empty field. */
  hint?: string
  /** The error text of an empty field. A field without this text is optional. */
  missing?: string
  /** The pattern for valid values. The error text of other values is `wrong`, or `missing` if there is no `wrong`. */
  fits?: RegExp
  wrong?: string
  /** A further check, run last. Returns an error text if the value is invalid. */
  also?: (given: Value) => string | false | undefined
}

/** The rules of a form's fields. The fields are checked in the order of these keys. */
export type Rules<Values> = { [Name in keyof Values]?: Rule<Values[Name]> }

interface Options {
  /** Also checks a field when it loses the focus, not only when the form is submitted. */
  checkOnBlur?: boolean
  /** Clears an invalid text and shows its error as the placeholder. Otherwise the text stays, with its error below. */
  clearWrongText?: boolean
  /** Shows only the first error. Otherwise every invalid field shows its own. */
  stopAtFirstError?: boolean
  /** Shows the first error text outside the form as well, for example with `toast` or in the message banner. */
  showError?: (words: string) => unknown
}

/**
 * Checks the values of a form against its rules. Shows each error at its field and scrolls to the first one.
 *
 *     const value = reactive({ code: '', count: '' })
 *     const form = useForm(value, { code: { hint: '请输入型号', missing: '请输入型号' } }, { checkOnBlur: true })
 *     const publish = form.handleSubmit(async () => { … })
 *
 *     <Field label="型号" v-bind="form.field('code')" />
 *     <button :disabled="publish.busy" @click="publish">发布</button>
 *
 * If the rules depend on other values, pass a function that returns them.
 */
export function useForm<Values extends object>(
  value: Values,
  rules: MaybeRefOrGetter<Rules<NoInfer<Values>>>,
  { checkOnBlur, clearWrongText, stopAtFirstError, showError }: Options = {},
) {
  type Name = keyof Values & string
  const screen = hasInjectionContext() ? useScreen() : undefined

  /** The errors on display. `of`: the value that the field had when its error appeared. */
  const errors = reactive(new Map<Name, { words: string; of: unknown }>())
  /** Errors reported by the server, such as "phone number already registered". `of`: the value that the server refused. */
  const serverErrors = new Map<Name, { words: string; of: unknown }>()
  /**
   * Fields whose invalid text was cleared since the last check. They block the next submit: the same tap may have moved the
   * focus, cleared the text and pressed the submit button, so the user hasn't read the error yet.
   */
  const clearedFields = new Set<Name>()
  const parts = new Map<Name, Part>()

  function findError(name: Name): string {
    const { missing = '', fits, wrong = missing, also } = toValue(rules)[name] ?? {}
    const given = value[name]
    const serverError = serverErrors.get(name)
    if (serverError && serverError.of === given) return serverError.words
    if (isEmpty(given)) return missing
    if (fits && !fits.test(String(given))) return wrong
    return also?.(given) || ''
  }

  /** Checks a field, updates its error on display and returns the error text, or "" if the value is valid. */
  function validate(name: Name): string {
    const words = findError(name)
    if (words && clearWrongText && !isEmpty(value[name])) {
      value[name] = '' as Values[Name]
      clearedFields.add(name)
    }
    if (words) errors.set(name, { words, of: value[name] })
    else errors.delete(name)
    return words
  }

  // Any input removes the error of an empty field. The error of an invalid value stays until the value is valid. A value can
  // also become valid by a change to another field, for example if two passwords must match.
  watch(value, () => {
    for (const [name, { of }] of errors) if (isEmpty(of) ? !isEmpty(value[name]) : !findError(name)) errors.delete(name)
  })

  const errorOf = (name: Name): string => errors.get(name)?.words ?? ''

  /** Checks the named fields, or all fields if no names are given, and shows their errors. Returns whether all are valid. */
  function check(...names: Name[]): boolean {
    if (!names.length) names = Object.keys(toValue(rules)) as Name[]
    const isInvalid = (name: Name) => (clearedFields.has(name) && isEmpty(value[name])) || validate(name)
    const first = stopAtFirstError ? names.find(isInvalid) : names.filter(isInvalid)[0]
    clearedFields.clear()
    if (!first) return true
    showError?.(errorOf(first))
    void scrollToField(parts.get(first))
    return false
  }

  return {
    check,
    errorOf,
    /** Shows an error that the server has reported. The field is invalid as long as it has the value that was refused. */
    setError(name: Name, words: string): void {
      serverErrors.set(name, { words, of: value[name] })
      check(name)
    },
    /** Returns the props and listeners of a field's row: `<Field v-bind="form.field('code')" />`. */
    field: <N extends Name>(name: N) => ({
      modelValue: value[name],
      'onUpdate:modelValue': (given?: Values[N]) => void (value[name] = given!),
      placeholder: toValue(rules)[name]?.hint,
      wrong: errorOf(name),
      onLeft: () => void (checkOnBlur && validate(name)),
      ref: (part: Part) => void parts.set(name, part),
    }),
    /** Returns the submit button's click handler. It calls `run` if all fields are valid. Taps during `run` do nothing. */
    handleSubmit: (run: () => Promise<unknown>) =>
      useTapAction(async () => {
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur() // closes the keyboard
        if (!check()) return
        screen?.frame?.cmfToastHide() // the banner may still show an error of an earlier attempt
        const rows = [...parts.values()].map(elementOf).filter((row) => row instanceof HTMLElement)
        const lockRows = (inert: boolean) => rows.forEach((row) => (row.inert = inert))
        // Locks the fields during the request, so that the form keeps showing the values that were sent.
        lockRows(true)
        await run().finally(() => lockRows(false))
      }),
  }
}

/** The return value of `useForm`, as a prop type for components that render a form's fields. */
export type Form<Values extends object> = ReturnType<typeof useForm<Values>>

/** Returns whether a field has no value yet. The number 0 counts as empty: it stands for "nothing chosen". */
const isEmpty = (given: unknown) => !given || (Array.isArray(given) && !given.length)

function elementOf(part: Part): Element | null {
  if (!part) return null
  const node: Element | Text = '$el' in part ? part.$el : part
  // Fields such as ChoiceField have two root elements, a row and a sheet. `$el` is then an empty text node before the row.
  return node instanceof Element ? node : node.nextElementSibling
}

type Part = Element | ComponentPublicInstance | null | undefined
let scrollTarget: Part

/** Scrolls to an invalid field. If several forms are checked at once, only the first call has an effect. */
async function scrollToField(part: Part): Promise<void> {
  if (scrollTarget || !part) return
  scrollTarget = part
  await nextTick()
  elementOf(part)?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  scrollTarget = undefined
}
