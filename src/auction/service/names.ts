import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { askServiceNames } from '../api'
import { SERVICE_KINDS } from './kinds'

/** Returns a function that returns a service's name. Uses built-in names until the server's names are loaded. */
export function useServiceNames() {
  const names = useLoad(askServiceNames, { reportErrorTo: 'nobody' })
  useScreen().on('refresh', () => void names.load())
  return (id: number): string =>
    names.data?.find(({ id_serv }) => Number(id_serv) === Number(id))?.name_serv ?? SERVICE_KINDS[id]?.name ?? ''
}
