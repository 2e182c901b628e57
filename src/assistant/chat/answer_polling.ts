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

/** Which loop follows a conversation. A later one takes the place of the one before. */
const loops = new WeakMap<Conversation, symbol>()

/**
 * Follows the answer of a run until the service ends it. It goes on whatever the screen shows, and writes only into
 * its own conversation; once that has left the list, nobody is waiting any more.
 */
export async function aiStream2(conversation: Conversation, run: Run): Promise<void> {
  const loop = Symbol()
  loops.set(toRaw(conversation), loop)
  const wanted = () => loops.get(toRaw(conversation)) === loop && isInHistory(conversation)

  run.loading = true
  run.status = undefined // known again with the final record
  conversation.status = 'stream'
  const answer = growing(run)
  let word = await poll(conversation, answer.add)
  while (wanted() && (word === 'WAIT' || word === 'SUCCESS')) {
    if (word === 'WAIT') await pause(2_000)
    if (wanted()) word = await poll(conversation, answer.add)
  }
  await answer.shown()
  if (!wanted()) return

  if (word !== 'FINISH') {
    // One answer was lost, and the run may still go on: opening the conversation follows it again.
    if (run.status === 'interrupted') markInterrupted(conversation, run)
    else conversation.status = 'running'
    return
  }
  run.loading = false
  await pause(1_000)
  if (isInHistory(conversation)) await getCurrentChatData(conversation, run)
  // Only now: what is offered under a conversation at rest must not jump when its last answer gets its buttons.
  if (conversation.status === 'stream' && run === conversation.list.at(-1)) conversation.status = 'success'
}

/** The user has stopped the run, and nobody is left who could tell how it ended. */
export function markInterrupted(conversation: Conversation, run: Run): void {
  run.loading = false
  conversation.status = 'interrupted'
}

/** A list that starts again drops what stood in it. */
export const isInHistory = (conversation: Conversation) => chat.historyDialogueData.includes(conversation)

/** Asks once for what is new, and gives the service's word for how things stand. */
async function poll({ id }: Conversation, add: (pieces: AnswerEvent[]) => void): Promise<string | undefined> {
  const response = await takeNewEvents(id)
  if (response?.res !== 's') return undefined
  if (response.msg === 'SUCCESS') add(listOf(response.data).flatMap(readPiece))
  return response.msg
}

/** Texts that are no answer event are passed over. */
function readPiece(text: string): AnswerEvent[] {
  try {
    return text.trimStart().startsWith('{') ? [normalizeEvent(JSON.parse(text))] : []
  } catch {
    return []
  }
}

/** Lets what has arrived appear in a run, evenly. */
function growing(run: Run) {
  const queue: AnswerEvent[] = []
  let flow: Promise<void> | undefined
  async function grow(): Promise<void> {
    let last = performance.now()
    for (let drawing = 0; queue.length;) {
      await pause(Math.max(32, 6 * drawing)) // a slow phone draws less often, and stays free to scroll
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

/** Asks for the final record of a run that has ended. */
async function getCurrentChatData(conversation: Conversation, run: Run): Promise<void> {
  if (!run.run_id) return
  const final = (await askRun(conversation.id, run.run_id))?.data
  if (!final) {
    // Opening the conversation loads it anew.
    if (run === conversation.list.at(-1)) conversation.status = 'running'
    const looks = conversation === currentConversation.value && screens.top()?.route.path === TABS.assistant
    return looks ? toast('获取对话数据失败！') : undefined
  }
  if (!applyFinalRecord(run, final)) return
  if (run === conversation.list.at(-1)) conversation.status = final.status
  if (run === conversation.list[0] && final.title) conversation.title = final.title
}
