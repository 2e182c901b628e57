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

/** One of the list, before anybody has looked into it. */
export const toUnopenedConversation = ({ id, title, status }: ConversationRecord): Conversation => ({
  id,
  title: title || '未命名对话',
  status,
  list: [],
  is_share: false,
})

/** The service has refused its only question, and knows nothing of it. */
export const hasOnlyRefusedQuestions = ({ list }: Conversation): boolean =>
  list.length > 0 &&
  list.every(({ run_id, error_content }) => !run_id && error_content && error_content !== NETWORK_ERROR)

/** Opens a conversation of the list. What only this device has, or follows, is shown as it is. */
export async function itemClick(conversation: Conversation): Promise<void> {
  if (conversation === currentConversation.value && conversation.status !== 'running') return
  const here = conversation.status === 'stream' || conversation.is_share || hasOnlyRefusedQuestions(conversation)
  if (here) show(conversation)
  else await getChatDetailData(conversation)
}

function show(conversation: Conversation): void {
  if (conversation !== currentConversation.value) leaveConversation()
  chat.currentChatId = conversation.id
}

/** What is being written belongs to the conversation on screen. */
export function leaveConversation(): void {
  clearData()
  startShare.value = false
}

let opening = 0

async function getChatDetailData(conversation: Conversation): Promise<void> {
  const mine = ++opening
  const runs = (await showLoadingWhile('加载中', askRuns(conversation.id)))?.data
  if (mine !== opening || !isInHistory(conversation)) return
  if (!Array.isArray(runs)) {
    toast('获取对话详情失败！')
    if (conversation.list.length) show(conversation) // as it was when it was last open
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

/** Follows a run that was started elsewhere, or before the app was. */
async function getCacheStreamApp(conversation: Conversation, run: Run): Promise<void> {
  conversation.status = 'stream'
  run.loading = true
  startNextAnswerPart(run)
  const response = run.run_id && (await replayRun(conversation.id, run.run_id))
  if (response) void aiStream2(conversation, run)
  else conversation.status = 'running'
}

/** Goes on with a run that has asked back. `answer` is "reject", or the JSON text of the answers. */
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
  // Whatever the service says: how the run stands now is told by its loop.
  if (await resumeRun(conversation.id, run, answer)) return aiStream2(conversation, run)
  if (call) Object.assign(call, { answer: undefined, questions: undefined })
  run.status = conversation.status = 'waiting_for_input'
  run.loading = false
  toast(NETWORK_ERROR)
}

/** Opens a conversation that somebody has shared; nobody needs to be signed in for that. */
export async function getShareData(share_id: string): Promise<void> {
  const runs = (await showLoadingWhile('加载中', askShared(share_id)))?.data
  if (!Array.isArray(runs)) return toast('获取分享对话内容失败！')
  const list = onlyObjects(runs).map((run) => toRun(run, true))
  if (!list.length) return toast('分享对话无内容！')
  const status = list.at(-1)!.status!
  chat.historyDialogueData.unshift({ id: share_id, title: '分享对话', is_share: true, status, list })
  chat.currentChatId = share_id
}

/** Opens a conversation that was quoted in a question. */
export async function navChat({ id }: Pick<Quote, 'id'>): Promise<void> {
  const here = chat.historyDialogueData.find((conversation) => conversation.id === id)
  if (here) return itemClick(here)
  const record = await showLoadingWhile('加载中', askConversationRecord(id))
  if (record === NOT_KNOWN) return toast(NETWORK_ERROR)
  if (!record) return toast('对话不存在')
  chat.historyDialogueData.push(toUnopenedConversation(record))
  await itemClick(chat.historyDialogueData.at(-1)!)
}
