import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { askServiceNames } from '../api'
import { SERVICE_KINDS } from './kinds'

/** What the servers call the services, read anew with the screen. Until then they have the names that are known. */
export function useServiceNames() {
  const names = useLoad(askServiceNames, { reportErrorTo: 'nobody' })
  useScreen().on('refresh', () => void names.load())
  return (id: number): string =>
    names.data?.find(({ id_serv }) => Number(id_serv) === Number(id))?.name_serv ?? SERVICE_KINDS[id]?.name ?? ''
}
