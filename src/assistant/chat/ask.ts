import { watch } from 'vue'
import { toUUID } from '../../common/text'
import { showConfirm, toast } from '../../shell/dialogs'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { errorTextOf } from '../../shell/server'
import { askBeans } from '../api'
import { checkSuccess, requireSignIn } from './ai_user'
import { aiStream2, markInterrupted } from './answer_polling'
import { openConversation, sendQuestion, stopRun } from './api'
import { beansPerQuestion, chat, currentConversation, lastRun, maxLength } from './chat'
import { navChat } from './conversations'
import type { Agent, Conversation, Run } from './records'
import { newRun } from './run'

/** What is asked is what stood there at the tap: while it is tested, the user may write on or open another conversation. */
const question = (text: string) => ({
  text,
  agent: chat.apiData,
  mode: chat.modeData.value,
  fileList: [...chat.fileList],
  quoteList: [...chat.quoteList],
  sessionId: chat.sessionId,
  conversation: currentConversation.value,
})
type Question = ReturnType<typeof question>

/** Sends the question that has been written, unless something speaks against it; then it stays where it is. */
export async function askQuestion(text: string): Promise<void> {
  if (!text.trim() || chat.isAsking) return
  chat.isAsking = true
  const asked = question(text)
  if (!asked.agent.id) asked.agent = await firstAgent()
  if (asked.agent.id && (await mayAsk(text))) await _aiAsk(asked)
  chat.isAsking = false
}

/** Who answers is still being asked for when somebody is quick after the start. Whether nobody does, the page tells. */
async function firstAgent(): Promise<Partial<Agent>> {
  const known = () => !!chat.apiData.id || chat.noAgents
  if (!known()) await new Promise((done) => watch(known, done, { once: true }))
  return chat.apiData
}

async function mayAsk(text: string): Promise<boolean> {
  if (!(await requireSignIn())) return false
  if (text.length > maxLength) {
    toast(`请输入不超过${maxLength}个字符的提问！`)
    return false
  }
  const beans = await askBeans()
  if (!beans?.data) {
    toast(beans ? errorTextOf(beans) : NETWORK_ERROR)
    return false
  }
  const { balance, freeTimes } = beans.data
  if (freeTimes >= 1 || balance >= beansPerQuestion.value) return true
  chat.popup = balance || freeTimes ? 'shortage' : 'firstTopUp'
  return false
}

/** A new conversation's id in the form that is used everywhere. */
export async function createNewSession(): Promise<string | undefined> {
  const response = await openConversation()
  try {
    return response?.res === 's' ? toUUID(response.data ?? '') : undefined
  } catch {
    return undefined
  }
}

async function newConversation({ text: title, sessionId }: Question): Promise<Conversation | undefined> {
  const id = sessionId || (await createNewSession())
  if (!id) return undefined
  const conversation: Conversation = { id, title, status: 'stream', list: [], is_share: false }
  chat.historyDialogueData.unshift(conversation)
  chat.currentChatId ||= id
  return chat.historyDialogueData[0]
}

async function _aiAsk(asked: Question): Promise<void> {
  const { text, agent, mode, fileList, quoteList } = asked
  const conversation = asked.conversation ?? (await newConversation(asked))
  if (!conversation) return toast(NETWORK_ERROR)
  conversation.list.push({ ...newRun(text, agent.agent_id), fileList, quoteList, loading: true })
  const run = conversation.list.at(-1)!
  conversation.status = 'stream'
  moveToTopOfHistory(conversation)
  clear(asked)
  if (conversation === currentConversation.value) chat.autoScroll = true

  const sent = {
    messages: text,
    model: agent.id,
    files: fileList.map(({ id }) => ({ id })),
    reference_thread_ids: quoteList.map(({ id }) => id),
    reasoning_effort: mode,
  }
  const response = await sendQuestion(conversation, sent, () => showConfirm(AGAIN))
  if (checkSuccess(response, { show: (why) => (run.error_content = why) }))
    return response.fromEarlierTry ? openEarlier(response.data!, conversation, run) : void aiStream2(conversation, run)
  run.status = conversation.status = 'error'
  run.loading = false
  // Nobody has it: one tap asks it again.
  if (!response && conversation === currentConversation.value && !chat.iptValue)
    Object.assign(chat, { iptValue: text, fileList, quoteList })
}

const AGAIN = '上次提问的结果未知，可能已经扣除Kalvo豆。是否重新提问？'

/** The question has been there since an earlier try: its answer is opened, which may lie in another conversation. */
async function openEarlier(id: string, conversation: Conversation, run: Run): Promise<void> {
  conversation.list = conversation.list.filter((one) => one !== run)
  conversation.status = 'running' // as far as is known here: it is read anew when somebody opens it
  if (id !== conversation.id && !conversation.list.length)
    chat.historyDialogueData = chat.historyDialogueData.filter((one) => one !== conversation)
  toast('上次的提问已收到，本次没有重复提问')
  if (chat.currentChatId === conversation.id) await navChat({ id })
}

/** Takes what has been sent out of the entry. What has been changed or added since then stays. */
function clear({ text, fileList, quoteList, sessionId }: Question): void {
  if (chat.iptValue === text) Object.assign(chat, { iptValue: '', showFullScreen: false })
  if (chat.sessionId === sessionId) chat.sessionId = ''
  chat.fileList = chat.fileList.filter((file) => !fileList.includes(file))
  chat.quoteList = chat.quoteList.filter((quote) => !quoteList.includes(quote))
}

/** Puts a conversation first. A list that has been loaded anew may hold it a second time. */
export function moveToTopOfHistory(conversation: Conversation): void {
  const others = chat.historyDialogueData.filter(({ id }) => id !== conversation.id)
  chat.historyDialogueData = [conversation, ...others]
}

/** Asks the service to stop the answer on screen. It ends through its loop, as every answer does. */
export async function cancelChat(): Promise<void> {
  const [conversation, run] = [currentConversation.value, lastRun.value]
  if (!conversation || !run) return
  const run_id = await nameOf(run, conversation)
  if (!run_id) return
  const response = await stopRun(conversation.id, run_id)
  if (!checkSuccess(response) || !response.data) return
  toast('对话已停止')
  run.status = 'interrupted'
  // Its loop ends with the service's last word, which a dying connection can keep back for a minute.
  setTimeout(() => run.loading && markInterrupted(conversation, run), conversation.status === 'stream' ? 3_000 : 0)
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
