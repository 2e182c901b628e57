import { shallowRef } from 'vue'
import { useScreen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'
import { KINDS } from './kinds'

/** What the servers call the services, read anew with the screen. Until then they have the names that are known. */
export function useServiceNames() {
  const screen = useScreen()
  const names = shallowRef(new Map<number, string>())
  async function read(): Promise<void> {
    const answer = await server.get<{ id_serv: number; name_serv: string }[]>('/serv/list', { group: 0, id: 0 })
    if (answer?.res === 's')
      names.value = new Map(listOf(answer.data).map(({ id_serv, name_serv }) => [Number(id_serv), name_serv]))
  }
  screen.on('show', read)
  screen.on('refresh', () => void read())
  return (id_serv: number): string => names.value.get(Number(id_serv)) ?? KINDS[id_serv]?.name ?? ''
}
