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

/**
 * Copies the question and its settings at the moment of the tap. While the app checks the question, the user can
 * already write the next one or open another conversation.
 */
const snapshotQuestion = (text: string) => ({
  text,
  agent: chat.apiData,
  mode: chat.modeData.value,
  fileList: [...chat.fileList],
  quoteList: [...chat.quoteList],
  sessionId: chat.sessionId,
  conversation: currentConversation.value,
})
type Question = ReturnType<typeof snapshotQuestion>

/** Sends the question, if the user is signed in and has enough beans. Otherwise the text stays in the input field. */
export async function askQuestion(text: string): Promise<void> {
  if (!text.trim() || chat.isAsking) return
  chat.isAsking = true
  const question = snapshotQuestion(text)
  if (!question.agent.id) question.agent = await waitForAgent()
  if (question.agent.id && (await mayAsk(text))) await _aiAsk(question)
  chat.isAsking = false
}

/**
 * Waits for the list of agents, which may still be loading if the user asks right after the app start. Returns an empty
 * record if there are no agents; the screen shows a maintenance notice then.
 */
async function waitForAgent(): Promise<Partial<Agent>> {
  const isSettled = () => !!chat.apiData.id || chat.noAgents
  if (!isSettled()) await new Promise((done) => watch(isSettled, done, { once: true }))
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

/** Creates a conversation on the service and returns its id, as a UUID with hyphens; undefined if that fails. */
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
  if (!currentConversation.value) chat.currentChatId = id // otherwise the user has opened another conversation meanwhile
  return chat.historyDialogueData[0]
}

async function _aiAsk(question: Question): Promise<void> {
  const { text, agent, mode, fileList, quoteList } = question
  const conversation = question.conversation ?? (await newConversation(question))
  if (!conversation) return toast(NETWORK_ERROR)
  conversation.list.push({ ...newRun(text, agent.agent_id), fileList, quoteList, loading: true })
  const run = conversation.list.at(-1)!
  conversation.status = 'stream'
  moveToTopOfHistory(conversation)
  clearSentInput(question)
  if (conversation === currentConversation.value) chat.autoScroll = true

  const body = {
    messages: text,
    model: agent.id,
    files: fileList.map(({ id }) => ({ id })),
    reference_thread_ids: quoteList.map(({ id }) => id),
    reasoning_effort: mode,
  }
  const response = await sendQuestion(conversation, body, () => showConfirm(CONFIRM_RESEND))
  if (checkSuccess(response, { show: (reason) => (run.error_content = reason) }))
    return response.fromEarlierTry
      ? openEarlierAnswer(response.data!, conversation, run)
      : void aiStream2(conversation, run)
  run.status = conversation.status = 'error'
  run.loading = false
  // No response came: put the question back into the input field, so that one tap sends it again.
  if (!response && conversation === currentConversation.value && !chat.iptValue)
    Object.assign(chat, { iptValue: text, fileList, quoteList })
}

const CONFIRM_RESEND = '上次提问的结果未知，可能已经扣除Kalvo豆。是否重新提问？'

/**
 * Called when the user repeats a question after a lost response, but the service had received the first try. The second
 * one wasn't sent, so it is removed from the screen. Then the conversation with the first try (`id`) opens.
 */
async function openEarlierAnswer(id: string, conversation: Conversation, run: Run): Promise<void> {
  conversation.list = conversation.list.filter((one) => one !== run)
  conversation.status = 'running' // makes the conversation reload when it is next opened
  if (id !== conversation.id && !conversation.list.length)
    chat.historyDialogueData = chat.historyDialogueData.filter((one) => one !== conversation)
  toast('上次的提问已收到，本次没有重复提问')
  if (chat.currentChatId === conversation.id) await navChat({ id })
}

/** Removes the sent text, pictures and quotes from the input. What the user has changed or added since then stays. */
function clearSentInput({ text, fileList, quoteList, sessionId }: Question): void {
  if (chat.iptValue === text) Object.assign(chat, { iptValue: '', showFullScreen: false })
  if (chat.sessionId === sessionId) chat.sessionId = ''
  chat.fileList = chat.fileList.filter((file) => !fileList.includes(file))
  chat.quoteList = chat.quoteList.filter((quote) => !quoteList.includes(quote))
}

/** Moves a conversation to the top of the history. Removes the duplicate that a reload of the list may have added. */
export function moveToTopOfHistory(conversation: Conversation): void {
  const others = chat.historyDialogueData.filter(({ id }) => id !== conversation.id)
  chat.historyDialogueData = [conversation, ...others]
}

/** Asks the service to stop the answer on screen. The polling loop (`answer_polling.ts`) then receives its end. */
export async function cancelChat(): Promise<void> {
  const [conversation, run] = [currentConversation.value, lastRun.value]
  if (!conversation || !run) return
  const run_id = await waitForRunId(run, conversation)
  if (!run_id) return
  const response = await stopRun(conversation.id, run_id)
  if (!checkSuccess(response) || !response.data) return
  toast('对话已停止')
  run.status = 'interrupted'
  // Usually the next response to the polling loop reports the end of the answer. On a bad connection that can take a
  // minute, so this timer marks the answer as stopped after 3 seconds, or at once if no loop is polling.
  setTimeout(() => run.loading && markInterrupted(conversation, run), conversation.status === 'stream' ? 3_000 : 0)
}

/** Waits for the answer's id, which comes with its first piece. Returns undefined if the answer ends without an id. */
async function waitForRunId(run: Run, conversation: Conversation): Promise<string | undefined> {
  const isSettled = () => !!run.run_id || !run.loading || conversation.status !== 'stream'
  if (!isSettled()) await new Promise((done) => watch(isSettled, done, { once: true }))
  return run.run_id
}

/** Leaves the conversation and shows the welcome card. An answer that is still arriving continues in the background. */
export function clearData(): void {
  Object.assign(chat, { currentChatId: '', sessionId: '', fileList: [], quoteList: [], showFullScreen: false })
}
