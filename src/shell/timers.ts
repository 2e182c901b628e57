import { ref } from 'vue'
import { monotonicNow } from './monotonic_clock'
import { useScreen } from './navigation'

/** Counts down seconds to 0 or until the screen closes, even while the phone sleeps or its clock is changed. */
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

/** Calls `ask` again and again, `ms` after each response, until it returns true or the screen closes. */
export function usePoll(ms: number, ask: () => Promise<boolean>) {
  const screen = useScreen()
  let currentRun = 0
  async function next(run: number): Promise<void> {
    const isOver = await ask()
    if (!isOver && run === currentRun) screen.after(ms, () => run === currentRun && next(run))
  }
  return {
    /** Starts polling. If it is running already, it starts anew. */
    start: () => void next(++currentRun),
    stop: () => void currentRun++,
  }
}
