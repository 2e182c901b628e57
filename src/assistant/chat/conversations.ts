import { toast } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { NETWORK_ERROR } from '../../shell/screen_messages'
import { NOT_KNOWN } from '../../shell/signed_in_user'
import { aiStream2, isInHistory } from './answer_polling'
import { askConversationRecord, askRuns, askShared, type ConversationRecord, replayRun, resumeRun } from './api'
import { clearData } from './ask'
import { chat, currentConversation, startShare } from './chat'
import { onlyObjects } from './normalize'
import type { ClarifyingQuestion, Conversation, Quote, Run } from './records'
import { startNextAnswerPart, toRun } from './run'

/** Converts an entry of the service's list of conversations. Its questions are loaded when the user opens it. */
export const toUnopenedConversation = ({ id, title, status }: ConversationRecord): Conversation => ({
  id,
  title: title || '未命名对话',
  status,
  list: [],
  is_share: false,
})

/** Returns whether the service refused every question of a conversation. Such a conversation exists only in the app. */
export const hasOnlyRefusedQuestions = ({ list }: Conversation): boolean =>
  list.length > 0 &&
  list.every(({ run_id, error_content }) => !run_id && error_content && error_content !== NETWORK_ERROR)

/**
 * Opens a conversation of the history list. It is loaded from the service, unless its answer is arriving right now, it
 * was opened by a share link, or the service doesn't have it.
 */
export async function itemClick(conversation: Conversation): Promise<void> {
  if (conversation === currentConversation.value && conversation.status !== 'running') return
  const isLoaded = conversation.status === 'stream' || conversation.is_share || hasOnlyRefusedQuestions(conversation)
  if (isLoaded) show(conversation)
  else await getChatDetailData(conversation)
}

function show(conversation: Conversation): void {
  if (conversation !== currentConversation.value) leaveConversation()
  chat.currentChatId = conversation.id
}

/** Leaves the conversation on screen. Removes the pictures and quotes of an unsent question, but keeps its text. */
export function leaveConversation(): void {
  clearData()
  startShare.value = false
}

let openCount = 0

async function getChatDetailData(conversation: Conversation): Promise<void> {
  const openNumber = ++openCount
  const runs = (await showLoadingWhile('加载中', askRuns(conversation.id)))?.data
  if (openNumber !== openCount || !isInHistory(conversation)) return
  if (!Array.isArray(runs)) {
    toast('获取对话详情失败！')
    if (conversation.list.length) show(conversation) // shows the questions that an earlier request has loaded
    return
  }
  const list = onlyObjects(runs).map((run) => toRun(run))
  if (!list.length) return toast('对话详情无内容！')

  conversation.list = list
  show(conversation)
  const last = conversation.list.at(-1)!
  conversation.status = last.status!
  if (last.status === 'running' || last.status === 'pending') await getCacheStreamApp(conversation, last)
}

/** Reconnects to a running answer that this app isn't receiving, for example after an app restart. */
async function getCacheStreamApp(conversation: Conversation, run: Run): Promise<void> {
  conversation.status = 'stream'
  run.loading = true
  startNextAnswerPart(run)
  const response = run.run_id && (await replayRun(conversation.id, run.run_id))
  if (response) void aiStream2(conversation, run)
  else conversation.status = 'running'
}

/**
 * Sends the user's answers to clarifying questions, and then receives the rest of the assistant's answer. `answer` is
 * `ClarifyingAnswers` as JSON, or "reject" if the user skips the questions.
 */
export async function resumeApp(
  conversation: Conversation,
  run: Run,
  answer: string,
  questions: ClarifyingQuestion[],
): Promise<void> {
  const call = run.messageList.findLast(({ tool_calls }) => tool_calls[0]?.name === 'ask_clarification')?.tool_calls[0]
  if (call) Object.assign(call, { answer, questions })
  conversation.status = 'stream'
  run.status = 'running'
  run.loading = chat.autoScroll = true
  startNextAnswerPart(run)
  // After any response, also a refusal, polling finds out whether the assistant continues. Only after a lost response does
  // the code below show the clarifying questions again.
  if (await resumeRun(conversation.id, run, answer)) return aiStream2(conversation, run)
  if (call) Object.assign(call, { answer: undefined, questions: undefined })
  run.status = conversation.status = 'waiting_for_input'
  run.loading = false
  toast(NETWORK_ERROR)
}

/** Opens the conversation of a share link. Works without signing in. */
export async function getShareData(share_id: string): Promise<void> {
  const runs = (await showLoadingWhile('加载中', askShared(share_id)))?.data
  if (!Array.isArray(runs)) return toast('获取分享对话内容失败！')
  const list = onlyObjects(runs).map((run) => toRun(run, true))
  if (!list.length) return toast('分享对话无内容！')
  const status = list.at(-1)!.status!
  chat.historyDialogueData.unshift({ id: share_id, title: '分享对话', is_share: true, status, list })
  chat.currentChatId = share_id
}

/** Opens a conversation by its id. Looks it up on the service if the history list doesn't contain it yet. */
export async function navChat({ id }: Pick<Quote, 'id'>): Promise<void> {
  const listed = chat.historyDialogueData.find((conversation) => conversation.id === id)
  if (listed) return itemClick(listed)
  const record = await showLoadingWhile('加载中', askConversationRecord(id))
  if (record === NOT_KNOWN) return toast(NETWORK_ERROR)
  if (!record) return toast('对话不存在')
  chat.historyDialogueData.push(toUnopenedConversation(record))
  await itemClick(chat.historyDialogueData.at(-1)!)
}
