import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { toast } from './dialogs'
import { useScreen } from './navigation'
import { type ListState } from './paged_list'
import { useRetryTimer } from './retry'
import { type BannerMessage } from './screen_messages'
import { type ApiResponse, errorTextOf } from './server'

interface Options<T> {
  /** For data that never change: once loaded, they aren't loaded again when the user returns to the screen. */
  once?: true
  /**
   * Returns a value, such as an id. The data are loaded whenever this value changes, not when the screen is shown.
   * While the value is empty, nothing is loaded.
   */
  dependsOn?: () => unknown
  /** Where to show why the server refused a load. By default in the placeholder, or in the banner if data are shown. */
  reportErrorTo?: 'banner' | 'toast' | 'nobody'
  /** Runs after each successful load that returned data. */
  onLoaded?: (data: NonNullable<T>) => unknown
}

/**
 * Loads data for a screen when it opens, and again whenever the user returns to it.
 *
 *     const order = useLoad(() => askOrder('buyer', id))
 *
 *     <Goods v-if="order.data" :order="order.data" />
 *     <Placeholder v-else v-bind="order.placeholder" />
 *
 * `data` is undefined until it is loaded, and null if the server has none. If a response is lost, the screen keeps its
 * data and the request is repeated automatically. If a reload is refused, the banner shows why.
 */
export function useLoad<T>(
  ask: () => Promise<ApiResponse<T> | undefined>,
  { once, dependsOn, reportErrorTo, onLoaded }: Options<T> = {},
) {
  const screen = useScreen()
  const data = shallowRef<T | null>()
  const error = ref('')

  let latest: Promise<void> | undefined
  /** Loads the data. If this is called again meanwhile, only the newest response counts, and all calls wait for it. */
  function load(): Promise<void> {
    error.value = ''
    cancelRetry()
    return startLoad()
  }
  const { retryNow, scheduleRetry, cancelRetry, loadOrRefetch } = useRetryTimer(
    () => (!dependsOn || dependsOn()) && startLoad(),
  )
  function startLoad(): Promise<void> {
    // `ask` runs a moment later, because it may use variables that the screen's setup declares after this call.
    const request = Promise.resolve().then(() => loadOrRefetch(ask))
    const thisLoad: Promise<void> = request.then((response) => (thisLoad === latest ? handle(response) : latest))
    return (latest = thisLoad)
  }
  screen.on('close', () => (latest = undefined))

  let shownError: BannerMessage | undefined
  async function handle(response: ApiResponse<T> | undefined): Promise<void> {
    if (response?.res === 's') {
      error.value = ''
      cancelRetry()
      screen.clearMessage(shownError)
      // A successful response without `data` doesn't remove data that are already shown.
      if (response.data !== undefined || data.value === undefined) data.value = response.data ?? null
      if (response.data) await onLoaded?.(response.data)
      return
    }
    error.value = errorTextOf(response)
    if (response) cancelRetry()
    else scheduleRetry()
    if (!response || reportErrorTo === 'nobody' || (!reportErrorTo && data.value === undefined)) return
    if (reportErrorTo === 'toast') return void (screen.state.shown && toast(error.value))
    shownError = await screen.showLoadError(error.value)
  }

  /** Returns the data for a tap that needs them. If they are missing, loads them, and shows an error if that fails. */
  async function requireData(): Promise<T | null | undefined> {
    if (data.value === undefined) await load()
    if (data.value === undefined) screen.showBanner(error.value, 3)
    return data.value
  }

  /** Waits for up-to-date data, and repeats a failed load once. If that fails too, shows an error and returns false. */
  async function ensureFresh(): Promise<boolean> {
    await latest
    if (error.value) await load()
    if (error.value) screen.showBanner(error.value, 3)
    return !error.value
  }

  if (dependsOn) {
    let last: unknown
    const onDependency = (value: unknown) => {
      if (!value) return
      if (value !== last && typeof value !== 'object') data.value = undefined // the old data belong to another record
      last = value
      void load()
    }
    watch(dependsOn, onDependency, { immediate: true })
    screen.on('show', retryNow)
  } else {
    // To save time, loading starts while the screen is still being built. Tabs are built long before the user opens
    // them, so they load when they are shown.
    let startedEarly = !screen.built && !screen.route.isTab
    if (startedEarly || screen.built) void load()
    screen.on('show', () => {
      if (!startedEarly && !(once && data.value !== undefined)) void load()
      startedEarly = false
    })
  }

  /** Props of `placeholder.vue`, which the screen shows instead of missing data. */
  const placeholder = computed(() => ({ state: stateOf(data.value, error.value), error: error.value, onAgain: load }))
  return reactive({ data, error, load, requireData, ensureFresh, placeholder })
}

/** Type of a prop that receives the result of `useLoad`. */
export type LoadedData<T> = ReturnType<typeof useLoad<T>>

/**
 * Returns the placeholder's state. After a successful load, screens show the placeholder only if the data are empty.
 */
const stateOf = (data: unknown, why: string): ListState => (data !== undefined ? 'empty' : why ? 'failed' : 'loading')
