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

/** After this time in ms, the screen shows the to-dos that have been loaded so far, instead of waiting for all. */
const MAX_WAIT = 2_500

export interface CertificationState {
  certified: boolean
  /**
   * State of the company's application for certification, such as 2 (in review) or -1 (refused). The codes are those of
   * `TransferApplication.identify_state`. Undefined if the company hasn't applied.
   */
  applicationState?: number
  /** The screen where the user can continue the certification. */
  way: PathWithoutQuery
}
/**
 * Converts the state of an application at the partner bank to an `applicationState`: 20 (in review) becomes 2, and 40
 * (refused) becomes -1. All other states become -2, which the app shows as a draft.
 */
const STATES: Record<string, number> = { 20: 2, 40: -1 }

/**
 * Loads whether the user's company is certified. If not, loads the state of its application. Companies apply
 * either for certification by bank transfer or for certification through the partner bank.
 */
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
  return { certified: false, applicationState: STATES[String(file.status)] ?? -2, way: `${cert_apply}_process_company` }
}

/** Loads the user's to-dos whenever the screen is shown. If a response is lost, the old to-dos stay visible. */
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
      screen.open(TABS.personal) // this tab opens the sign-in screen
    }
    return true
  }

  async function readCertified(): Promise<boolean> {
    const [roles, cert] = await Promise.all([askRoles(), askCertification()])
    if (roles === NOT_KNOWN || cert === NOT_KNOWN) return false
    known.cert = cert
    const isAllowed = (counter: TodoCounter) =>
      cert.certified && (!counter.roles || counter.roles.some((role) => roles.includes(role)))
    const certified = TODO_COUNTERS.filter((counter) => counter.certified)
    for (const counter of certified) if (!isAllowed(counter)) known.counts.delete(counter)
    return allTrue(certified.filter(isAllowed).map(readCount))
  }

  async function readCount(counter: TodoCounter): Promise<boolean> {
    const response = await counter.count()
    if (response?.res === 's') known.counts.set(counter, response.data!)
    else if (response && counter.certified) void screen.showLoadError(errorTextOf(response))
    return !!response
  }

  /** Loads all to-dos. After a lost response, loads them again automatically, as long as the screen is shown. */
  async function load(): Promise<void> {
    if (state.value === 'stuck') state.value = 'more'
    const all = async () =>
      (await allTrue([
        readUser(),
        readCertified(),
        ...TODO_COUNTERS.filter((counter) => !counter.certified).map(readCount),
      ])) || undefined
    void screen.wait(MAX_WAIT).then(() => state.value === 'loading' && (state.value = 'more'))
    state.value = (await latest(loadOrRefetch(all))) ? 'end' : 'stuck'
    if (state.value === 'stuck') scheduleRetry()
    else cancelRetry()
  }
  const { scheduleRetry, cancelRetry, loadOrRefetch } = useRetryTimer(load)
  screen.on('show', load)

  const nonZeroCounters = computed(() => TODO_COUNTERS.filter((counter) => known.counts.get(counter)))
  return { known, nonZeroCounters, state, load }
}

const allTrue = async (asked: Promise<boolean>[]) => (await Promise.all(asked)).every(Boolean)
