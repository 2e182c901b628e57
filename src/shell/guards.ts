import { computed, hasInjectionContext, onScopeDispose, provide, type Ref, ref, shallowRef, watch } from 'vue'
import { running } from './clock'
import { awaited } from './meant'
import { LEFT, useScreen } from './navigation'
import { type Answer, reasonOf } from './server'
import { inSight, type Message } from './speaking'
import { inSession } from './user'

/**
 * What is started by a tap runs once at a time: a second tap does nothing until the first one's work is done, the pause
 * after its success included (`await screen.wait(1000)`). `busy` tells the template.
 *
 * Leaving ends a tap as long as it has changed nothing: so what it asks the user or the servers is awaited by `screen.here`.
 * What it changes is not, and so runs to its end, however many requests that takes.
 *
 *     const order = useOnce(async () => {
 *       if (!(await screen.here(ask('确定下单？')))) return
 *       const payer = await screen.here(askPayer())
 *       if (screen.took(await createOrder(payer))) screen.open(…)
 *     })
 */
export function useOnce<Args extends unknown[]>(run: (...args: Args) => Promise<unknown>) {
  const screen = hasInjectionContext() ? useScreen() : undefined
  const busy = ref(false)
  /** What the last try has said in the banner: a new one takes it away. */
  let told: Message | undefined

  async function once(...args: Args): Promise<void> {
    if (busy.value) return
    busy.value = true
    screen?.unsay(told)
    const before = screen?.told
    try {
      await awaited(run(...args))
    } catch (error) {
      if (error !== LEFT) throw error
    } finally {
      busy.value = false
      told = screen?.told === before ? undefined : screen?.told
    }
  }
  return Object.defineProperty(once, 'busy', { get: () => busy.value }) as typeof once & { readonly busy: boolean }
}

/**
 * Only the latest of several loads counts. `await latest(work)` goes on with the answer, unless a newer load has started
 * or the screen has closed meanwhile: then what stands behind it never happens.
 */
export function useLatest() {
  const screen = useScreen()
  let turn = 0
  screen.on('close', () => (turn = NaN))
  return <T>(work: Promise<T>): Promise<T> => {
    const mine = ++turn
    return new Promise((done, fail) =>
      work.then(
        (value) => mine === turn && done(value),
        (error) => mine === turn && fail(error),
      ),
    )
  }
}

/** So long after a lost answer it is asked for again by itself, in milliseconds; then always after the last of them. */
export const PAUSES = [3_000, 6_000, 12_000, 24_000]

/**
 * What got `lost` is asked for `again` by itself as long as somebody looks, and at once when his network is back; who comes
 * back to the screen calls it himself. `found` ends that.
 */
export function useAgain(ask: () => unknown) {
  const screen = useScreen()
  let tries = 0
  let stop: (() => void) | undefined
  const again = () => void (stop && screen.state.shown && ask())
  /** Asks once more for what is being read. */
  let beside: (() => void) | undefined
  screen.on('online', () => {
    tries = 0
    if (beside) beside()
    else again()
  })
  return {
    again,
    lost(): void {
      stop?.()
      stop = screen.after(PAUSES[Math.min(tries++, PAUSES.length - 1)]!, again)
    },
    found(): void {
      stop?.()
      stop = undefined
      tries = 0
    },
    /** What is being read is asked for once more when the network returns; see `reading`. */
    read<T>(ask: () => Promise<T | undefined>): Promise<T | undefined> {
      const { answer, again } = reading(ask)
      beside = again
      return answer.finally(() => beside === again && (beside = undefined))
    },
  }
}

/**
 * A request can hang for its whole minute although the line has long been back. So when the network returns, what is still
 * being read is asked for `again`, beside the first, and whichever answers first counts. It must change nothing.
 */
export function reading<T>(ask: () => Promise<T | undefined>) {
  let again!: () => void
  const answer = new Promise<T | undefined>((done, fail) => {
    let last: Promise<T | undefined>
    again = () => {
      const asked = (last = inSession(ask, (answer) => (answer as Answer | undefined)?.res === 'f'))
      asked.then((answer) => (answer || asked === last) && done(answer), fail)
    }
    again()
  })
  return { answer, again }
}

/** What stands below the rows of a list, or in their place; `face.vue` draws it. */
export type ListState = 'loading' | 'empty' | 'failed' | 'more' | 'stuck' | 'end'

export interface PagesOptions<Row> {
  /**
   * For lists that grow at their top: what has come in since moves others to the next page, and none of them may be there
   * twice.
   */
  idOf?: (row: Row) => unknown
  /** Whether the list ends where the screen does: not in a sheet, and of two lists only the one that shows. */
  atBottom?: () => boolean
}

/**
 * A list that comes page by page: the next one when the user arrives at the bottom. `ask` gives the rows of a page, and
 * whether it is the last one; or else the answer that brought none, so that `face` tells why. A page that got lost is asked
 * for again by itself, and rows of an earlier load never join a later one.
 */
export function usePages<Row>(
  ask: (page: number) => Promise<{ rows: Row[]; last: boolean } | Answer | undefined>,
  { idOf, atBottom = () => true }: PagesOptions<Row> = {},
) {
  const screen = useScreen()
  const latest = useLatest()
  const rows: Ref<Row[]> = shallowRef([])
  const state = ref<ListState>('loading')
  const why = ref('')
  let next = 1
  let asking = false
  let refused = false
  const { again, lost, found, read } = useAgain(() => asking || load(next))
  screen.on('show', again)

  async function load(page: number): Promise<void> {
    next = page
    asking = true
    // An answer that made no sense to the screen is none.
    const answer = await latest(read(() => ask(page).catch((error) => void console.error(error))))
    asking = false
    why.value = ''
    refused = !!answer && !('rows' in answer)
    if (!answer || !('rows' in answer)) {
      why.value = reasonOf(answer)
      if (answer && rows.value.length) await screen.refuse(why.value)
      state.value = page === 1 && !rows.value.length ? 'failed' : 'stuck'
      if (answer) found()
      else lost()
      return
    }
    found()
    const before = page === 1 ? [] : rows.value
    const there = new Set(idOf && before.map(idOf))
    const fresh = idOf ? answer.rows.filter((row) => !there.has(idOf(row))) : answer.rows
    next = page + 1
    if (answer.rows.length && !fresh.length && !answer.last) return load(next)
    rows.value = [...before, ...fresh]
    state.value = !rows.value.length ? 'empty' : answer.last ? 'end' : 'more'
    if (state.value === 'more' && answer.rows.length) void screen.grown()
  }

  /** The next page, unless it is on its way or there is none. */
  async function more(): Promise<void> {
    if (asking || !['more', 'stuck', 'failed'].includes(state.value)) return
    state.value = rows.value.length ? 'more' : 'loading'
    await load(next)
  }
  // The banner that tells a refusal moves the bottom, as it comes and as it goes: that would ask again and again.
  screen.on('bottom', () => atBottom() && !refused && more())

  return {
    rows,
    state,
    /** `face.vue` with this stands below the rows, or in their place. */
    face: computed(() => ({
      key: rows.value.length, // it doesn't move below new rows, but stands there anew
      state: state.value,
      why: why.value,
      onAgain: more,
    })),
    more,
    /** From the first page. `keep` leaves the rows on screen until the new ones are there. */
    async reload(keep = false): Promise<void> {
      if (!keep || !rows.value.length) {
        rows.value = []
        state.value = 'loading'
      }
      await load(1)
    },
  }
}

/** Seconds that run down to 0, and end with the screen; also while the app sleeps, and whatever the phone's clock says. */
export function useCountdown() {
  const screen = useScreen()
  const left = ref(0)
  let stop = () => {}
  return {
    left,
    start(seconds: number): void {
      const end = running() + seconds * 1_000
      stop()
      left.value = Math.max(0, Math.ceil(seconds))
      stop = screen.every(1_000, () => {
        left.value = Math.max(0, Math.round((end - running()) / 1_000))
        if (!left.value) stop()
      })
    },
  }
}

/** Asks again and again, `ms` after each answer, until `ask` says that it is over or the screen closes. */
export function usePoll(ms: number, ask: () => Promise<boolean>) {
  const screen = useScreen()
  let turn = 0
  async function next(mine: number): Promise<void> {
    const over = await ask()
    if (!over && mine === turn) screen.after(ms, () => mine === turn && next(mine))
  }
  return {
    /** Starts anew; an earlier run ends. */
    start: () => void next(++turn),
    stop: () => void turn++,
  }
}

/**
 * For everything that opens over a screen: sheets, menus, pickers, panels, drawers. They join one order as they open, and
 * the system's back closes the last one, before the screen itself: `useBack(show, false)`.
 */
export function useBack<T>(shown: Ref<T>, closed: T): void {
  const screen = useScreen()
  let leave = () => {}
  const join = () => {
    leave = screen.on('back', () => {
      shown.value = closed
      return true
    })
  }
  // At once: two that open in the same moment lie on each other too.
  watch(
    () => shown.value !== closed,
    (open) => (open ? join() : leave()),
    { immediate: true, flush: 'sync' },
  )
  onScopeDispose(() => leave())
}

/** The same for a component that dims the page: as long as it is open, the screen's messages stand above it. */
export function usePopup<T>(shown: Ref<T>, closed: T): void {
  useBack(shown, closed)
  provide(inSight, () => false)
  const { state } = useScreen()
  let open = false
  const count = (now: boolean) => {
    if (now !== open) state.popups += now ? 1 : -1
    open = now
  }
  watch(() => shown.value !== closed, count, { immediate: true })
  onScopeDispose(() => count(false))
}
