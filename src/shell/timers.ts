import { ref } from 'vue'
import { monotonicNow } from './monotonic_clock'
import { useScreen } from './navigation'

/** Seconds that run down to 0, and end with the screen; also while the app sleeps, and whatever the phone's clock says. */
export function useCountdown() {
  const screen = useScreen()
  const left = ref(0)
  let stop = () => {}
  return {
    left,
    start(seconds: number): void {
      const end = monotonicNow() + seconds * 1_000
      stop()
      left.value = Math.max(0, Math.ceil(seconds))
      stop = screen.every(1_000, () => {
        left.value = Math.max(0, Math.round((end - monotonicNow()) / 1_000))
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
