import { reactive, ref } from 'vue'
import { useLatest } from '../shell/guards'
import { useScreen } from '../shell/navigation'
import { reasonOf } from '../shell/server'
import { askPackages } from './api'

/**
 * The names of packages that hold what has been typed, for the `pack_field.vue`s of a form: the last one that asked fills
 * the list. `always` stand before them.
 */
export function usePackages(...always: string[]) {
  const screen = useScreen()
  const latest = useLatest()
  const names = ref<string[]>([])

  async function seek(pack: string): Promise<void> {
    const answer = await latest(askPackages(pack))
    if (answer?.res === 's') names.value = [...always, ...answer.data!]
    else if (answer) void screen.refuse(reasonOf(answer))
  }
  void seek('')

  return reactive({ names, seek })
}
