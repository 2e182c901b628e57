import { ref } from 'vue'
import { useScreen } from '../../shell/navigation'
import { ws } from '../../shell/server'

const ALIVE = 59_000
const PROBE = 15_000
/** How long an answer to a probe, or a new connection, may take before the line counts as dead. */
const PATIENCE = 6_000
/** A line that breaks sooner than this is no better than none: it may not call for the next one at once. */
const STEADY = 3_000
/** Before each further attempt. The first one comes at once, and nobody has to know. */
const PAUSES = [0, 1_000, 2_000, 4_000]

interface Hearing {
  hear: (text: string) => unknown
  /** The line is open, perhaps after a gap. `again`: the user had been told that it was lost. */
  opened: (again: boolean) => unknown
  /** Asks the server by another way; nothing when that gets no answer either. */
  probe: () => Promise<unknown>
}

/** A WebSocket that comes back by itself until it is closed. `lost` tells when that takes longer than a moment. */
export function useSocket(path: string, { hear, opened, probe }: Hearing) {
  const screen = useScreen()
  const lost = ref(false)
  let line: WebSocket | undefined
  const timers: (() => void)[] = []
  let failures = 0

  function drop(): void {
    const old = line
    line = undefined
    for (const stop of timers.splice(0)) stop()
    old?.close()
  }

  function open(): void {
    drop()
    const mine = (line = new WebSocket(`${ws}${path}`))
    const giveUp = screen.after(PATIENCE, () => mine === line && again())
    timers.push(giveUp)
    mine.onopen = () => {
      if (mine !== line) return
      giveUp()
      opened(lost.value)
      lost.value = false
      timers.push(
        screen.after(STEADY, () => (failures = 0)),
        screen.every(ALIVE, () => send('java.nio.HeapByteBuffer')),
        screen.every(PROBE, test),
      )
    }
    mine.onmessage = ({ data }) => mine === line && hear(String(data))
    mine.onclose = () => mine === line && again()
  }

  function again(): void {
    drop()
    if (failures) lost.value = true
    timers.push(screen.after(PAUSES[Math.min(failures++, PAUSES.length - 1)]!, open))
  }

  function send(text: string): boolean {
    if (line?.readyState !== WebSocket.OPEN) return false
    line.send(text)
    return true
  }

  /** A dead line can look open for minutes. */
  async function test(): Promise<void> {
    const mine = line
    send('断没？')
    const late = screen.after(PATIENCE, () => mine === line && again())
    timers.push(late)
    const answer = await probe()
    late()
    if (!answer && mine === line) again()
  }

  const offline = () => {
    if (!line) return
    failures ||= 1
    again()
  }
  addEventListener('offline', offline)
  screen.on('online', () => timers.length && open())
  screen.on('close', () => {
    removeEventListener('offline', offline)
    drop()
  })

  return {
    lost,
    send,
    /** Nothing happens when it is open already, or on its way. */
    open: () => {
      if (!line && !timers.length) open()
    },
    /** In place of one that may be dead. */
    renew: open,
    close: () => {
      drop()
      failures = 0
      lost.value = false
    },
  }
}
