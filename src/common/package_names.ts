import { reactive, ref } from 'vue'
import { useLatestOnly } from '../shell/latest_only'
import { useScreen } from '../shell/navigation'
import { errorTextOf } from '../shell/server'
import { askPackageNames } from './api'

/**
 * Searches component packages (housings such as SOT-23) by name, for the `package_field.vue`s of a form. These fields share
 * the list `names`, the results of the latest search. `always`: names that are listed before the results of every search.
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
