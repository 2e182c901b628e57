import { computed, reactive, ref } from 'vue'
import { askCertState, askFile } from '../../certification/api'
import { type ListState, useAgain, useLatest } from '../../shell/guards'
import { useScreen } from '../../shell/navigation'
import { TABS } from '../../shell/registry'
import type { Plain } from '../../shell/routes'
import { reasonOf } from '../../shell/server'
import { store } from '../../shell/store'
import { askRoles, askUser, type Known, type Person, unknown } from '../../shell/who'
import { COUNTED, type Counted } from './counted'

/** How long the answers may take until those that have come show without the others. */
const PATIENCE = 2_500

export interface Certification {
  certified: boolean
  /** Where an application stands, in the older road's numbers; nothing: there is none. */
  stands?: number
  /** Where he can go on with it. */
  way: Plain
}
/** The partner bank's files in the same numbers. All others are drafts. */
const FILES: Record<string, number> = { 20: 2, 40: -1 }

/** Whether his company is certified, or how far that is, on either road. */
async function askCertification(): Promise<Known<Certification>> {
  const state = await askCertState()
  if (state?.res !== 's') return unknown
  const { company, cert } = state.data ?? {}
  const cert_apply = '/moduleAuction/pages/cert/cert_apply'
  if (company || cert) return { certified: !!company, stands: cert?.identify_state, way: `${cert_apply}_process` }
  const file = await askFile()
  if (file === unknown) return unknown
  if (!file) return { certified: false, way: `${cert_apply}_new` }
  return { certified: false, stands: FILES[String(file.status)] ?? -2, way: `${cert_apply}_process_company` }
}

/** What waits for the user, asked for whenever the screen is shown. What could not be asked stays as it was. */
export function useWaiting() {
  const screen = useScreen()
  const latest = useLatest()
  const known = reactive({
    user: undefined as Person | undefined,
    cert: undefined as Certification | undefined,
    counts: new Map<Counted, number>(),
  })
  const state = ref<ListState>('loading')

  async function readUser(): Promise<boolean> {
    const user = await askUser()
    if (user === unknown) return false
    if (user) known.user = user
    else if (screen.state.shown) {
      store.tologin = true
      screen.open(TABS.personal) // which asks for the sign-in
    }
    return true
  }

  async function readCertified(): Promise<boolean> {
    const [roles, cert] = await Promise.all([askRoles(), askCertification()])
    if (roles === unknown || cert === unknown) return false
    known.cert = cert
    const may = (one: Counted) => cert.certified && (!one.roles || one.roles.some((role) => roles.includes(role)))
    const certified = COUNTED.filter((one) => one.certified)
    for (const one of certified) if (!may(one)) known.counts.delete(one)
    return everyOne(certified.filter(may).map(readCount))
  }

  async function readCount(one: Counted): Promise<boolean> {
    const answer = await one.count()
    if (answer?.res === 's') known.counts.set(one, answer.data!)
    else if (answer && one.certified) void screen.refuse(reasonOf(answer))
    return !!answer
  }

  /** What got lost is asked for again by itself, as long as somebody looks. */
  async function load(): Promise<void> {
    if (state.value === 'stuck') state.value = 'more'
    const all = async () =>
      (await everyOne([readUser(), readCertified(), ...COUNTED.filter((one) => !one.certified).map(readCount)])) ||
      undefined
    void screen.wait(PATIENCE).then(() => state.value === 'loading' && (state.value = 'more'))
    state.value = (await latest(read(all))) ? 'end' : 'stuck'
    if (state.value === 'stuck') lost()
    else found()
  }
  const { lost, found, read } = useAgain(load)
  screen.on('show', load)

  const counted = computed(() => COUNTED.filter((one) => known.counts.get(one)))
  return { known, counted, state, load }
}

const everyOne = async (asked: Promise<boolean>[]) => (await Promise.all(asked)).every(Boolean)
