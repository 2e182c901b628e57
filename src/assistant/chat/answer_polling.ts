import { nextTick, toRaw } from 'vue'
import { toast } from '../../shell/dialogs'
import { screens } from '../../shell/navigation'
import { TABS } from '../../shell/route_registry'
import { listOf } from '../../shell/server'
import { askRun, takeNewEvents } from './api'
import { chat, currentConversation } from './chat'
import { normalizeEvent } from './normalize'
import type { AnswerEvent, Conversation, Run } from './records'
import { applyFinalRecord, getStreamDataApp } from './run'
import { takeDuePieces } from './text_pacing'

const pause = (ms: number) => new Promise<void>((done) => setTimeout(done, ms))

/** The current polling loop of each conversation. A new loop replaces the earlier one, which then stops. */
const loops = new WeakMap<Conversation, symbol>()

/**
 * Polls the answer to a question until the service reports its end. Polling continues while the user looks at other
 * screens or conversations, and stops when the conversation is removed from the history list.
 */
export async function aiStream2(conversation: Conversation, run: Run): Promise<void> {
  const loop = Symbol()
  loops.set(toRaw(conversation), loop)
  const isWanted = () => loops.get(toRaw(conversation)) === loop && isInHistory(conversation)

  run.loading = true
  run.status = undefined // the final record of the answer will contain the new status
  conversation.status = 'stream'
  const answer = createPacedWriter(run)
  let state = await poll(conversation, answer.add)
  while (isWanted() && (state === 'WAIT' || state === 'SUCCESS')) {
    if (state === 'WAIT') await pause(2_000)
    if (isWanted()) state = await poll(conversation, answer.add)
  }
  await answer.shown()
  if (!isWanted()) return

  if (state !== 'FINISH') {
    // Polling failed, for example because of a lost response, but the service may still be writing the answer. With the
    // status "running", the app loads the conversation again when the user next opens it.
    if (run.status === 'interrupted') markInterrupted(conversation, run)
    else conversation.status = 'running'
    return
  }
  run.loading = false
  await pause(1_000)
  if (isInHistory(conversation)) await getCurrentChatData(conversation, run)
  // The status "success" shows the button for a new conversation below the answer. It is set last, because the final
  // record adds content to the answer, which would push that button down.
  if (conversation.status === 'stream' && run === conversation.list.at(-1)) conversation.status = 'success'
}

/** Marks an answer as stopped by the user. Needed if the service doesn't report the end of the answer. */
export function markInterrupted(conversation: Conversation, run: Run): void {
  run.loading = false
  conversation.status = 'interrupted'
}

/** Returns whether this object is still in the history list. Reloading the list creates new objects for all entries. */
export const isInHistory = (conversation: Conversation) => chat.historyDialogueData.includes(conversation)

/** Loads the new pieces of the answer. Returns the answer's state, such as "WAIT"; undefined if the request fails. */
async function poll({ id }: Conversation, add: (pieces: AnswerEvent[]) => void): Promise<string | undefined> {
  const response = await takeNewEvents(id)
  if (response?.res !== 's') return undefined
  if (response.msg === 'SUCCESS') add(listOf(response.data).flatMap(readPiece))
  return response.msg
}

/** Parses a piece of an answer. Returns an empty list for texts that aren't answer events, such as heartbeats. */
function readPiece(text: string): AnswerEvent[] {
  try {
    return text.trimStart().startsWith('{') ? [normalizeEvent(JSON.parse(text))] : []
  } catch {
    return []
  }
}

/** Returns a writer that adds the pieces of an answer to `run` at an even pace, although they arrive in bursts. */
function createPacedWriter(run: Run) {
  const queue: AnswerEvent[] = []
  let flow: Promise<void> | undefined
  async function grow(): Promise<void> {
    let last = performance.now()
    for (let drawing = 0; queue.length;) {
      await pause(Math.max(32, 6 * drawing)) // slow phones render less often, so that scrolling stays smooth
      const now = performance.now()
      getStreamDataApp(run, takeDuePieces(queue, now - last))
      last = now
      await nextTick()
      drawing = performance.now() - now
    }
    flow = undefined
  }
  return {
    add(pieces: AnswerEvent[]): void {
      queue.push(...pieces)
      flow ??= grow()
    },
    shown: async (): Promise<void> => flow,
  }
}

/** Loads the final record of an answer that has ended. Only this record has the references, products and status. */
async function getCurrentChatData(conversation: Conversation, run: Run): Promise<void> {
  if (!run.run_id) return
  const final = (await askRun(conversation.id, run.run_id))?.data
  if (!final) {
    // The status "running" makes the app load the conversation again when it is next opened.
    if (run === conversation.list.at(-1)) conversation.status = 'running'
    const isOnScreen = conversation === currentConversation.value && screens.top()?.route.path === TABS.assistant
    return isOnScreen ? toast('获取对话数据失败！') : undefined
  }
  if (!applyFinalRecord(run, final)) return
  if (run === conversation.list.at(-1)) conversation.status = final.status
  if (run === conversation.list[0] && final.title) conversation.title = final.title
}
