import { reactive } from 'vue'

/** A field that says in its own empty box what it wants, and what was wrong with the text it had. */
export interface FieldRule {
  reg: RegExp
  must?: boolean
  /** Asked for. */
  t0: string
  /** Said once a wrong text has been emptied. */
  t2: string
}

/** 0 good, 1 missing, 2 wrong. */
export type FieldState = 0 | 1 | 2

/** Checks the texts of a form: when a field is left, and all of them before anything is sent. */
export function useForm<Name extends string>(rules: Record<Name, FieldRule>, value: Record<NoInfer<Name>, string>) {
  const names = Object.keys(rules) as Name[]
  const type = reactive(Object.fromEntries(names.map((name) => [name, 0]))) as Record<Name, FieldState>

  /** Fields whose text has just gone. The tap that leaves a field may be the one that sends the form. */
  const emptied = new Set<Name>()

  function check(name: Name): boolean {
    emptied.delete(name)
    const { reg, must } = rules[name]
    if (!value[name]) type[name] = must ? 1 : 0
    else if (reg.test(value[name])) type[name] = 0
    else {
      value[name] = ''
      type[name] = 2
      emptied.add(name)
    }
    return type[name] === 0
  }

  return {
    check,
    /** Every field, so that each one shows its state. What has been emptied stays wrong for once. */
    checkAll: (): boolean =>
      names.map((name) => (emptied.delete(name) && !value[name] ? false : check(name))).every(Boolean),
    bad: (name: Name): boolean => type[name] !== 0,
    hint: (name: Name): string => (type[name] === 2 ? rules[name].t2 : rules[name].t0),
  }
}
