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

/** What a field must hold, and what the user reads when it doesn't. */
export interface Rule<Value = string> {
  /** Stands in the empty box. */
  hint?: string
  /** Said when nothing was given. Without these words the field may stay empty. */
  missing?: string
  /** What was given must fit, or `wrong` is said. */
  fits?: RegExp
  wrong?: string
  /** Says whatever else is wrong with what was given. */
  also?: (given: Value) => string | false | undefined
}

/** In the order in which they are checked. */
export type Rules<Values> = { [Name in keyof Values]?: Rule<Values[Name]> }

interface Options {
  /** Fields are checked when they are left, not on sending alone. */
  checkOnBlur?: boolean
  /** Wrong text is taken out, and what is said of it stands in the empty box. Otherwise it stands under the text. */
  clearWrongText?: boolean
  /** The check ends at the first fault. Otherwise all are marked. */
  stopAtFirstError?: boolean
  /** Tells the first fault elsewhere too, on sending: `toast`, `showError`, `(words) => screen.showBanner(words)`. */
  showError?: (words: string) => unknown
}

/**
 * Values under their rules. What is wrong is marked at its field, and the first of it comes into view.
 *
 *     const value = reactive({ code: '', count: '' })
 *     const form = useForm(value, { code: { hint: '请输入型号', missing: '请输入型号' } }, { checkOnBlur: true })
 *     const publish = form.handleSubmit(async () => { … })
 *
 *     <Field label="型号" v-bind="form.field('code')" />
 *     <button :disabled="publish.loadingText" @click="publish">发布</button>
 *
 * Rules that change with what was chosen or loaded come from a function.
 */
export function useForm<Values extends object>(
  value: Values,
  rules: MaybeRefOrGetter<Rules<NoInfer<Values>>>,
  { checkOnBlur, clearWrongText, stopAtFirstError, showError }: Options = {},
) {
  type Name = keyof Values & string
  const screen = hasInjectionContext() ? useScreen() : undefined

  /** The marked fields: what is said, and of what. */
  const marks = reactive(new Map<Name, { words: string; of: unknown }>())
  /** What no rule can know, such as that a number is taken. */
  const known = new Map<Name, { words: string; of: unknown }>()
  /** Emptied as they were left, perhaps by the very tap that sends the form: nobody has read it yet. */
  const emptied = new Set<Name>()
  const parts = new Map<Name, Part>()

  function judge(name: Name): string {
    const { missing = '', fits, wrong = missing, also } = toValue(rules)[name] ?? {}
    const given = value[name]
    const fact = known.get(name)
    if (fact && fact.of === given) return fact.words
    if (isEmpty(given)) return missing
    if (fits && !fits.test(String(given))) return wrong
    return also?.(given) || ''
  }

  /** Checks a field and marks it: what is wrong with it. */
  function mark(name: Name): string {
    const words = judge(name)
    if (words && clearWrongText && !isEmpty(value[name])) {
      value[name] = '' as Values[Name]
      emptied.add(name)
    }
    if (words) marks.set(name, { words, of: value[name] })
    else marks.delete(name)
    return words
  }

  // An empty box is answered by anything, a wrong text by a right one; that can be the other of two passwords.
  watch(value, () => {
    for (const [name, { of }] of marks) if (isEmpty(of) ? !isEmpty(value[name]) : !judge(name)) marks.delete(name)
  })

  const errorOf = (name: Name): string => marks.get(name)?.words ?? ''

  /** Whether all fields, or those named, are right. */
  function check(...names: Name[]): boolean {
    if (!names.length) names = Object.keys(toValue(rules)) as Name[]
    const faulty = (name: Name) => (emptied.has(name) && isEmpty(value[name])) || mark(name)
    const first = stopAtFirstError ? names.find(faulty) : names.filter(faulty)[0]
    emptied.clear()
    if (!first) return true
    showError?.(errorOf(first))
    void reveal(parts.get(first))
    return false
  }

  return {
    check,
    errorOf,
    /** Says of what a field holds now what no rule can know. */
    setError(name: Name, words: string): void {
      known.set(name, { words, of: value[name] })
      check(name)
    },
    /** What the row of a field needs. */
    field: <N extends Name>(name: N) => ({
      modelValue: value[name],
      'onUpdate:modelValue': (given?: Values[N]) => void (value[name] = given!),
      placeholder: toValue(rules)[name]?.hint,
      wrong: errorOf(name),
      onLeft: () => void (checkOnBlur && mark(name)),
      ref: (part: Part) => void parts.set(name, part),
    }),
    /** What the form's button does: once at a time, and only when all is right. */
    handleSubmit: (run: () => Promise<unknown>) =>
      useTapAction(async () => {
        if (document.activeElement instanceof HTMLElement) document.activeElement.blur() // the keyboard gives way
        if (!check()) return
        screen?.frame?.cmfToastHide() // what was wrong before is no longer
        const rows = [...parts.values()].map(elementOf).filter((row) => row instanceof HTMLElement)
        const rest = (inert: boolean) => rows.forEach((row) => (row.inert = inert))
        // What is sent is what stands there: it takes no changes meanwhile.
        rest(true)
        await run().finally(() => rest(false))
      }),
  }
}

/** What `useForm` gives, for parts of a screen that draw its fields. */
export type Form<Values extends object> = ReturnType<typeof useForm<Values>>

/** 0 is a choice that hasn't been made. */
const isEmpty = (given: unknown) => !given || (Array.isArray(given) && !given.length)

function elementOf(part: Part): Element | null {
  if (!part) return null
  const node: Element | Text = '$el' in part ? part.$el : part
  return node instanceof Element ? node : node.nextElementSibling // a row with its sheet beside it
}

type Part = Element | ComponentPublicInstance | null | undefined
let sought: Part

/** Of several forms that are checked together, the first one's fault. */
async function reveal(part: Part): Promise<void> {
  if (sought || !part) return
  sought = part
  await nextTick()
  elementOf(part)?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  sought = undefined
}
