import { computed, reactive, ref } from 'vue'
import { askCertRecord, askCertState } from '../../certification/api'
import { useLatestOnly } from '../../shell/latest_only'
import { useScreen } from '../../shell/navigation'
import { type ListState } from '../../shell/paged_list'
import { useRetryTimer } from '../../shell/retry'
import { TABS } from '../../shell/route_registry'
import type { PathWithoutQuery } from '../../shell/routes'
import { errorTextOf } from '../../shell/server'
import { askRoles, askSignedInUser, NOT_KNOWN, type OrNotKnown, type SignedInUser } from '../../shell/signed_in_user'
import { store } from '../../shell/store'
import { TODO_COUNTERS, type TodoCounter } from './counters'

/** How long the answers may take until those that have come show without the others. */
const PATIENCE = 2_500

export interface CertificationState {
  certified: boolean
  /** Where an application stands, in the older road's numbers; nothing: there is none. */
  applicationState?: number
  /** Where he can go on with it. */
  way: PathWithoutQuery
}
/** The partner bank's files in the same numbers. All others are drafts. */
const FILES: Record<string, number> = { 20: 2, 40: -1 }

/** Whether his company is certified, or how far that is, on either road. */
async function askCertification(): Promise<OrNotKnown<CertificationState>> {
  const state = await askCertState()
  if (state?.res !== 's') return NOT_KNOWN
  const { company, cert } = state.data ?? {}
  const cert_apply = '/moduleAuction/pages/cert/cert_apply'
  if (company || cert)
    return { certified: !!company, applicationState: cert?.identify_state, way: `${cert_apply}_process` }
  const file = await askCertRecord()
  if (file === NOT_KNOWN) return NOT_KNOWN
  if (!file) return { certified: false, way: `${cert_apply}_new` }
  return { certified: false, applicationState: FILES[String(file.status)] ?? -2, way: `${cert_apply}_process_company` }
}

/** What waits for the user, asked for whenever the screen is shown. What could not be asked stays as it was. */
export function useTodoCounts() {
  const screen = useScreen()
  const latest = useLatestOnly()
  const known = reactive({
    user: undefined as SignedInUser | undefined,
    cert: undefined as CertificationState | undefined,
    counts: new Map<TodoCounter, number>(),
  })
  const state = ref<ListState>('loading')

  async function readUser(): Promise<boolean> {
    const user = await askSignedInUser()
    if (user === NOT_KNOWN) return false
    if (user) known.user = user
    else if (screen.state.shown) {
      store.tologin = true
      screen.open(TABS.personal) // which asks for the sign-in
    }
    return true
  }

  async function readCertified(): Promise<boolean> {
    const [roles, cert] = await Promise.all([askRoles(), askCertification()])
    if (roles === NOT_KNOWN || cert === NOT_KNOWN) return false
    known.cert = cert
    const may = (one: TodoCounter) => cert.certified && (!one.roles || one.roles.some((role) => roles.includes(role)))
    const certified = TODO_COUNTERS.filter((one) => one.certified)
    for (const one of certified) if (!may(one)) known.counts.delete(one)
    return everyOne(certified.filter(may).map(readCount))
  }

  async function readCount(one: TodoCounter): Promise<boolean> {
    const response = await one.count()
    if (response?.res === 's') known.counts.set(one, response.data!)
    else if (response && one.certified) void screen.showLoadError(errorTextOf(response))
    return !!response
  }

  /** What got lost is asked for again by itself, as long as somebody looks. */
  async function load(): Promise<void> {
    if (state.value === 'stuck') state.value = 'more'
    const all = async () =>
      (await everyOne([
        readUser(),
        readCertified(),
        ...TODO_COUNTERS.filter((one) => !one.certified).map(readCount),
      ])) || undefined
    void screen.wait(PATIENCE).then(() => state.value === 'loading' && (state.value = 'more'))
    state.value = (await latest(loadOrRefetch(all))) ? 'end' : 'stuck'
    if (state.value === 'stuck') scheduleRetry()
    else cancelRetry()
  }
  const { scheduleRetry, cancelRetry, loadOrRefetch } = useRetryTimer(load)
  screen.on('show', load)

  const nonZeroCounters = computed(() => TODO_COUNTERS.filter((one) => known.counts.get(one)))
  return { known, nonZeroCounters, state, load }
}

const everyOne = async (asked: Promise<boolean>[]) => (await Promise.all(asked)).every(Boolean)
