import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { toast } from './dialogs'
import { useScreen } from './navigation'
import { type ListState } from './paged_list'
import { useRetryTimer } from './retry'
import { type BannerMessage } from './screen_messages'
import { type ApiResponse, errorTextOf } from './server'

interface Options<T> {
  /** Read until it is known, and not again: it never changes. */
  once?: true
  /** Read whenever this has changed, and not when the screen shows. As long as it is nothing, nothing is asked. */
  dependsOn?: () => unknown
  /** A refusal is told in the banner, in a toast, or to nobody: no face stands in the place of these data. */
  reportErrorTo?: 'banner' | 'toast' | 'nobody'
  /** Runs whenever the data have come. */
  onLoaded?: (data: NonNullable<T>) => unknown
}

/**
 * What a screen reads from the servers: the data, or why there are none. It is read when the screen opens, and again
 * whenever it comes back.
 *
 *     const order = useLoad(() => askOrder('buyer', id))
 *
 *     <Goods v-if="order.data" :order="order.data" />
 *     <Placeholder v-else v-bind="order.placeholder" />
 *
 * Not known is `undefined`, and there being none is `null`. No answer is not a no: what stands on the screen stays there,
 * and it is asked for again by itself; a refusal is told above it.
 */
export function useLoad<T>(
  ask: () => Promise<ApiResponse<T> | undefined>,
  { once, dependsOn, reportErrorTo, onLoaded }: Options<T> = {},
) {
  const screen = useScreen()
  const data = shallowRef<T | null>()
  const error = ref('')

  let latest: Promise<void> | undefined
  /** Only the latest of several counts. Who waits for an earlier one waits for that. */
  function load(): Promise<void> {
    error.value = ''
    cancelRetry()
    return read()
  }
  const {
    retryNow,
    scheduleRetry,
    cancelRetry,
    loadOrRefetch: answered,
  } = useRetryTimer(() => (!dependsOn || dependsOn()) && read())
  function read(): Promise<void> {
    const asked = Promise.resolve().then(() => answered(ask)) // in a moment: what it needs may stand below it on the screen
    const mine: Promise<void> = asked.then((response) => (mine === latest ? judge(response) : latest))
    return (latest = mine)
  }
  screen.on('close', () => (latest = undefined))

  let told: BannerMessage | undefined
  async function judge(response: ApiResponse<T> | undefined): Promise<void> {
    if (response?.res === 's') {
      error.value = ''
      cancelRetry()
      screen.clearMessage(told)
      // One that brings nothing at all takes nothing away.
      if (response.data !== undefined || data.value === undefined) data.value = response.data ?? null
      if (response.data) await onLoaded?.(response.data)
      return
    }
    error.value = errorTextOf(response)
    if (response) cancelRetry()
    else scheduleRetry()
    if (!response || reportErrorTo === 'nobody' || (!reportErrorTo && data.value === undefined)) return
    if (reportErrorTo === 'toast') return void (screen.state.shown && toast(error.value))
    told = await screen.showLoadError(error.value)
  }

  /** For a tap that can't do without the data: they are asked for once more, and it says so when they don't come. */
  async function requireData(): Promise<T | null | undefined> {
    if (data.value === undefined) await load()
    if (data.value === undefined) screen.showBanner(error.value, 3)
    return data.value
  }

  /** For a tap that must go by what is true now: waits for what is on its way, and asks again when that has failed. */
  async function ensureFresh(): Promise<boolean> {
    await latest
    if (error.value) await load()
    if (error.value) screen.showBanner(error.value, 3)
    return !error.value
  }

  if (dependsOn) {
    let last: unknown
    const renewed = (known: unknown) => {
      if (!known) return
      if (known !== last && typeof known !== 'object') data.value = undefined // it was another record's
      last = known
      void load()
    }
    watch(dependsOn, renewed, { immediate: true })
    screen.on('show', retryNow)
  } else {
    // At once, while the screen is still being built; but a tab that is built ahead waits until somebody comes.
    let begun = !screen.built && !screen.route.isTab
    if (begun || screen.built) void load()
    screen.on('show', () => {
      if (!begun && !(once && data.value !== undefined)) void load()
      begun = false
    })
  }

  /** `placeholder.vue` with this stands in the place of the data. */
  const placeholder = computed(() => ({ state: stateOf(data.value, error.value), error: error.value, onAgain: load }))
  return reactive({ data, error, load, requireData, ensureFresh, placeholder })
}

/** What `useLoad` gives, for parts of a screen that draw it. */
export type LoadedData<T> = ReturnType<typeof useLoad<T>>

/** A face that is drawn although the data are there has found nothing in them. */
const stateOf = (data: unknown, why: string): ListState => (data !== undefined ? 'empty' : why ? 'failed' : 'loading')
