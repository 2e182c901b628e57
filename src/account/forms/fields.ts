import { reactive } from 'vue'
import { check, type Rule } from '../../common/rules'

/** The entries of a form under their rules, each with the line that says what is wrong with it. */
export function useFields<Name extends string>(rules: Record<Name, Rule>) {
  const empty = () => Object.fromEntries(Object.keys(rules).map((name) => [name, ''])) as Record<Name, string>
  const value = reactive(empty()) as Record<Name, string>
  const field = reactive(empty()) as Record<Name, string>
  return {
    value,
    field,
    /** Checks an entry, as is done when it is left: whether it passes. */
    passes(name: Name): boolean {
      field[name] = check(value[name], rules[name])
      return !field[name]
    },
  }
}
