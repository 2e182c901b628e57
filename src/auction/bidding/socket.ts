import { ref } from 'vue'
import { useScreen } from '../../shell/navigation'
import { ws } from '../../shell/server'

const KEEP_ALIVE_MS = 59_000
const PROBE_MS = 15_000
/** If opening a socket or checking its connection takes longer than this, a new socket replaces it. */
const TIMEOUT_MS = 6_000
/** A connection counts as stable after this time. If it breaks earlier, the delay before the next attempt grows. */
const STABLE_MS = 3_000
/** Delays before the attempts to reconnect, in ms. The first attempt is immediate, and the user isn't told about it. */
const RETRY_DELAYS = [0, 1_000, 2_000, 4_000]

interface Options {
  /** Called with the text of each message from the server. */
  hear: (text: string) => unknown
  /** Called whenever the socket has opened. `wasLost`: the user had been told that the connection was lost. */
  opened: (wasLost: boolean) => unknown
  /** Sends an HTTP request to find out whether the server can be reached. Resolves to a falsy value if it can't. */
  probe: () => Promise<unknown>
}

/**
 * Creates a WebSocket that reconnects automatically until it is closed. `lost` becomes true if the first attempt to
 * reconnect fails, or if the phone goes offline.
 */
export function useSocket(path: string, { hear, opened, probe }: Options) {
  const screen = useScreen()
  const lost = ref(false)
  let socket: WebSocket | undefined
  const timers: (() => void)[] = []
  let failures = 0

  function drop(): void {
    const former = socket
    socket = undefined
    for (const stop of timers.splice(0)) stop()
    former?.close()
  }

  function open(): void {
    drop()
    const created = (socket = new WebSocket(`${ws}${path}`))
    const cancelTimeout = screen.after(TIMEOUT_MS, () => created === socket && reconnect())
    timers.push(cancelTimeout)
    created.onopen = () => {
      if (created !== socket) return
      cancelTimeout()
      opened(lost.value)
      lost.value = false
      timers.push(
        screen.after(STABLE_MS, () => (failures = 0)),
        screen.every(KEEP_ALIVE_MS, () => send('java.nio.HeapByteBuffer')),
        screen.every(PROBE_MS, checkConnection),
      )
    }
    created.onmessage = ({ data }) => created === socket && hear(String(data))
    created.onclose = () => created === socket && reconnect()
  }

  function reconnect(): void {
    drop()
    if (failures) lost.value = true
    timers.push(screen.after(RETRY_DELAYS[Math.min(failures++, RETRY_DELAYS.length - 1)]!, open))
  }

  function send(text: string): boolean {
    if (socket?.readyState !== WebSocket.OPEN) return false
    socket.send(text)
    return true
  }

  /** Sends a message and an HTTP request to test the connection, because a dead socket can look open for minutes. */
  async function checkConnection(): Promise<void> {
    const checked = socket
    send('断没？')
    const cancelTimeout = screen.after(TIMEOUT_MS, () => checked === socket && reconnect())
    timers.push(cancelTimeout)
    const response = await probe()
    cancelTimeout()
    if (!response && checked === socket) reconnect()
  }

  const offline = () => {
    if (!socket) return
    failures ||= 1
    reconnect()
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
    /** Opens the socket. Does nothing if it is open, is being opened, or waits for the next attempt to reconnect. */
    open: () => {
      if (!socket && !timers.length) open()
    },
    /** Replaces the socket by a new one. For cases where the socket may be dead although it looks open. */
    renew: open,
    close: () => {
      drop()
      failures = 0
      lost.value = false
    },
  }
}
