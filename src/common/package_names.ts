import { reactive, ref } from 'vue'
import { useLatestOnly } from '../shell/latest_only'
import { useScreen } from '../shell/navigation'
import { errorTextOf } from '../shell/server'
import { askPackageNames } from './api'

/**
 * Searches component packages by name for the `package_field.vue`s of a form. All fields share the list `names`, which
 * holds the results of the latest search. `always`: names that precede the results.
 */
export function usePackageNames(...always: string[]) {
  const screen = useScreen()
  const latest = useLatestOnly()
  const names = ref<string[]>([])

  async function search(pack: string): Promise<void> {
    const response = await latest(askPackageNames(pack))
    if (response?.res === 's') names.value = [...always, ...response.data!]
    else if (response) void screen.showLoadError(errorTextOf(response))
  }
  void search('')

  return reactive({ names, search })
}
