import { watch } from 'vue'
import { toUUID } from '../../common/text'
import { toast } from '../../shell/over'
import { aiServer } from '../../shell/server'
import { chat, cost, current, lastRun, maxLength } from './chat'
import { getBalance, signedIn } from './client'
import { aiStream2 } from './loop'
import type { Conversation, Run } from './records'
import { newRun } from './run'

/** Sends the question that has been written, unless something speaks against it; then it stays where it is. */
export async function askQuestion(text: string): Promise<void> {
  if (!text.trim() || !chat.apiData.id || chat.isAsking) return
  chat.isAsking = true
  const asked = current.value // the user may open another one while the tests run
  if (await mayAsk(text)) {
    const conversation = asked ?? (await newConversation(text))
    if (conversation) await _aiAsk(conversation, text)
  }
  chat.isAsking = false
}

async function mayAsk(text: string): Promise<boolean> {
  if (!(await signedIn())) return false
  if (text.length > maxLength) {
    toast(`请输入不超过${maxLength}个字符的提问！`)
    return false
  }
  const beans = await getBalance()
  if (!beans) return false
  const [balance, freeTimes] = [Number(beans.balance) || 0, Number(beans.freeTimes) || 0]
  Object.assign(chat, { balance, freeTimes })
  if (freeTimes >= 1 || balance >= cost.value) return true
  chat.popup = balance || freeTimes ? 'shortage' : 'firstTopUp'
  return false
}

/** A new conversation's id in the form that is used everywhere. */
export async function createNewSession(): Promise<string | undefined> {
  const answer = await aiServer.post<string>('/agent/new/session')
  try {
    return answer?.res === 's' ? toUUID(answer.data ?? '') : undefined
  } catch {
    return undefined
  }
}

async function newConversation(title: string): Promise<Conversation | undefined> {
  const id = chat.sessionId || (await createNewSession())
  if (!id) return undefined
  chat.historyDialogueData.unshift({ id, title, status: 'stream', list: [], is_share: false })
  chat.currentChatId = id
  return current.value
}

async function _aiAsk(conversation: Conversation, text: string): Promise<void> {
  const { apiData, modeData, fileList, quoteList } = chat
  conversation.list.push({ ...newRun(text, apiData.agent_id), fileList, quoteList, loading: true })
  const run = conversation.list.at(-1)!
  conversation.status = 'stream'
  toTop(conversation)
  Object.assign(chat, {
    iptValue: '',
    fileList: [],
    quoteList: [],
    sessionId: '',
    showFullScreen: false,
    autoScroll: true,
  })

  const answer = await aiServer.post('/agent/app/ask', {
    messages: text,
    session_id: conversation.id,
    model: apiData.id,
    chat_source: 'APP',
    files: fileList.map(({ id }) => ({ id })),
    reference_thread_ids: quoteList.map(({ id }) => id),
    reasoning_effort: modeData.value,
    disable_clarification: 0,
  })
  if (answer?.res === 's') return void aiStream2(conversation, run)
  run.error_content = answer?.msg ?? ''
  run.status = conversation.status = 'error'
  run.loading = false
}

export function toTop(conversation: Conversation): void {
  chat.historyDialogueData = [conversation, ...chat.historyDialogueData.filter((other) => other !== conversation)]
}

/** Asks the service to stop the answer on screen. It ends through its loop, as every answer does. */
export async function cancelChat(): Promise<void> {
  const [conversation, run] = [current.value, lastRun.value]
  if (!conversation || !run) return
  const run_id = await nameOf(run, conversation)
  if (!run_id) return
  const answer = await aiServer.post(`/agent/cancel/${conversation.id}/${run_id}`)
  if (answer?.res === 's' && answer.data) toast('对话已停止')
}

/** A run's id comes with its first event, which may still be on the way: until the answer is no longer followed. */
async function nameOf(run: Run, conversation: Conversation): Promise<string | undefined> {
  const known = () => !!run.run_id || !run.loading || conversation.status !== 'stream'
  if (!known()) await new Promise((done) => watch(known, done, { once: true }))
  return run.run_id
}

/** Shows the welcome card. An answer that is still arriving goes on in the conversation left behind. */
export function clearData(): void {
  Object.assign(chat, { currentChatId: '', sessionId: '', fileList: [], quoteList: [], showFullScreen: false })
}
