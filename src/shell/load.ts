import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { type ListState, PAUSES, reading, useAgain } from './guards'
import { useScreen } from './navigation'
import { toast } from './over'
import { type Answer, reasonOf } from './server'
import type { Message } from './speaking'

interface Options<T> {
  /** Read until it is known, and not again: it never changes. */
  once?: true
  /** Read whenever this has changed, and not when the screen shows. As long as it is nothing, nothing is asked. */
  by?: () => unknown
  /** A refusal is told in the banner, in a toast, or to nobody: no face stands in the place of these data. */
  tell?: 'banner' | 'toast' | 'nobody'
  /** Runs whenever the data have come. */
  came?: (data: NonNullable<T>) => unknown
}

/**
 * What a screen reads from the servers: the data, or why there are none. It is read when the screen opens, and again
 * whenever it comes back.
 *
 *     const order = useLoad(() => askOrder('buyer', id))
 *
 *     <Goods v-if="order.data" :order="order.data" />
 *     <Face v-else v-bind="order.face" />
 *
 * Not known is `undefined`, and there being none is `null`. No answer is not a no: what stands on the screen stays there,
 * and it is asked for again by itself; a refusal is told above it.
 */
export function useLoad<T>(ask: () => Promise<Answer<T> | undefined>, { once, by, tell, came }: Options<T> = {}) {
  const screen = useScreen()
  const data = shallowRef<T | null>()
  const why = ref('')

  let latest: Promise<void> | undefined
  /** Only the latest of several counts. Who waits for an earlier one waits for that. */
  function load(): Promise<void> {
    why.value = ''
    found()
    return read()
  }
  const { again, lost, found, read: answered } = useAgain(() => (!by || by()) && read())
  function read(): Promise<void> {
    const asked = Promise.resolve().then(() => answered(ask)) // in a moment: what it needs may stand below it on the screen
    const mine: Promise<void> = asked.then((answer) => (mine === latest ? judge(answer) : latest))
    return (latest = mine)
  }
  screen.on('close', () => (latest = undefined))

  let told: Message | undefined
  async function judge(answer: Answer<T> | undefined): Promise<void> {
    if (answer?.res === 's') {
      why.value = ''
      found()
      screen.unsay(told)
      // One that brings nothing at all takes nothing away.
      if (answer.data !== undefined || data.value === undefined) data.value = answer.data ?? null
      if (answer.data) await came?.(answer.data)
      return
    }
    why.value = reasonOf(answer)
    if (answer) found()
    else lost()
    if (!answer || tell === 'nobody' || (!tell && data.value === undefined)) return
    if (tell === 'toast') return void (screen.state.shown && toast(why.value))
    told = await screen.refuse(why.value)
  }

  /** For a tap that can't do without the data: they are asked for once more, and it says so when they don't come. */
  async function need(): Promise<T | null | undefined> {
    if (data.value === undefined) await load()
    if (data.value === undefined) screen.banner(why.value, 3)
    return data.value
  }

  /** For a tap that must go by what is true now: waits for what is on its way, and asks again when that has failed. */
  async function sure(): Promise<boolean> {
    await latest
    if (why.value) await load()
    if (why.value) screen.banner(why.value, 3)
    return !why.value
  }

  if (by) {
    let last: unknown
    const renewed = (known: unknown) => {
      if (!known) return
      if (known !== last && typeof known !== 'object') data.value = undefined // it was another record's
      last = known
      void load()
    }
    watch(by, renewed, { immediate: true })
    screen.on('show', again)
  } else {
    // At once, while the screen is still being built; but a tab that is built ahead waits until somebody comes.
    let begun = !screen.built && !screen.route.tab
    if (begun || screen.built) void load()
    screen.on('show', () => {
      if (!begun && !(once && data.value !== undefined)) void load()
      begun = false
    })
  }

  /** `face.vue` with this stands in the place of the data. */
  const face = computed(() => ({ state: stateOf(data.value, why.value), why: why.value, onAgain: load }))
  return reactive({ data, why, load, need, sure, face })
}

/** What `useLoad` gives, for parts of a screen that draw it. */
export type Loaded<T> = ReturnType<typeof useLoad<T>>

/** A face that is drawn although the data are there has found nothing in them. */
const stateOf = (data: unknown, why: string): ListState => (data !== undefined ? 'empty' : why ? 'failed' : 'loading')

/**
 * For what is looked up for the rows of a list: where an answer got lost it is asked for again by itself, as long as somebody
 * looks, and what hangs is asked for beside it when the network returns. Nothing comes of it once the screen has closed. A
 * refusal is told only `aloud`.
 */
export function useLookUp(how?: 'aloud') {
  const screen = useScreen()
  function read<T>(ask: () => Promise<Answer<T> | undefined>): Promise<Answer<T> | undefined> {
    const { answer, again } = reading(ask)
    return answer.finally(screen.on('online', again))
  }
  return async <T>(ask: () => Promise<Answer<T> | undefined>): Promise<Answer<T> | undefined> => {
    let answer = await read(ask)
    for (const pause of PAUSES) {
      if (answer) break
      do await screen.wait(pause)
      while (!screen.state.shown || navigator.onLine === false)
      answer = await read(ask)
    }
    if (how && answer && answer.res !== 's') await screen.refuse(reasonOf(answer))
    return answer
  }
}
export type LookUp = ReturnType<typeof useLookUp>
