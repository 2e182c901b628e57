import { reactive, watch } from 'vue'
import { storage } from '../../platform/storage'
import { during } from '../../shell/loading'
import { open } from '../../shell/navigation'
import { tell, toast } from '../../shell/over'
import { aiServer } from '../../shell/server'
import { store } from '../../shell/store'
import { renewSession } from '../../shell/user'
import { clearData, toTop } from './ask'
import { chat, current } from './chat'
import { getBalance, getUser, inner } from './client'
import { aiStream2, isListed } from './loop'
import type { Agent, Conversation, Question, Quote, Run, ServerRun, Status } from './records'
import { assemble, startPart } from './run'
import { startShare } from './sharing'

interface Listed {
  id: string
  title: string
  status: Status
}
const unopened = ({ id, title, status }: Listed): Conversation => ({ id, title, status, list: [], is_share: false })

const page_size = 20

/** How far the list of conversations has been loaded. */
export const paging = reactive({
  current_page: 0,
  totalLength: 0,
  /** A page is on its way. */
  loadingMore: false,
  /** The last one did not come. */
  failed: false,
  /** Stays for a second after it, so that the refresh mark is seen to turn. */
  isLoading: false,
})
let load = 0

/** Loads the next page of the list, or starts again from the first. Starting again ends whatever is being followed. */
export async function getHistoryDialogueList(again = false): Promise<void> {
  if (again) {
    Object.assign(paging, { current_page: 0, totalLength: 0 })
    chat.historyDialogueData = []
  }
  const mine = ++load
  paging.loadingMore = paging.isLoading = true
  const body = { current_page: paging.current_page + 1, page_size, is_pinned: -1 }
  const page = await inner<{ records?: Listed[]; total?: number }>('/agent/chat/list', body)
  if (mine !== load) return

  if (page) {
    paging.current_page++
    paging.totalLength = page.total ?? 0
    const known = new Set(chat.historyDialogueData.map(({ id }) => id))
    chat.historyDialogueData.push(...(page.records ?? []).filter(({ id }) => !known.has(id)).map(unopened))
  }
  paging.failed = !page
  paging.loadingMore = false
  setTimeout(() => mine === load && (paging.isLoading = false), 1_000)
}

/** The end of the list has been reached. */
export function scrolltolower(): void {
  const pages = Math.ceil(paging.totalLength / page_size)
  if (!paging.loadingMore && paging.current_page < pages) void getHistoryDialogueList()
}

export function onRefresh(): void {
  if (paging.isLoading) return
  clearData()
  void getHistoryDialogueList(true)
}

/** Opens a conversation of the list. What is being followed here, or was shared, is shown as it is. */
export async function itemClick(conversation: Conversation): Promise<void> {
  if (conversation === current.value && conversation.status !== 'running') return
  if (conversation.status !== 'stream' && !conversation.share_id) return getChatDetailData(conversation)
  leave()
  chat.currentChatId = conversation.id
}

/** What is being written belongs to the conversation on screen. */
function leave(): void {
  clearData()
  startShare.value = false
}

let opening = 0

async function getChatDetailData(conversation: Conversation): Promise<void> {
  const mine = ++opening
  const body = { session_id: conversation.id, process: 1 }
  const runs = await during('加载中', inner<ServerRun[]>('/agent/chat/session', body))
  if (mine !== opening || !isListed(conversation)) return
  if (!Array.isArray(runs)) return toast('获取对话详情失败！')
  if (!runs.length) return toast('对话详情无内容！')

  if (conversation !== current.value) leave()
  conversation.list = runs.map((run) => assemble(run))
  chat.currentChatId = conversation.id
  const last = conversation.list.at(-1)!
  conversation.status = last.status!
  if (last.status === 'running' || last.status === 'pending') await getCacheStreamApp(conversation, last)
}

/** Follows a run that was started elsewhere, or before the app was. */
async function getCacheStreamApp(conversation: Conversation, run: Run): Promise<void> {
  conversation.status = 'stream'
  run.loading = true
  startPart(run)
  const answer = await aiServer.post(`/agent/cache/app/${conversation.id}/${run.run_id}`)
  if (answer) void aiStream2(conversation, run)
  else conversation.status = 'running'
}

/** Goes on with a run that has asked back. `answer` is "reject", or the JSON text of the answers. */
export async function resumeApp(
  conversation: Conversation,
  run: Run,
  answer: string,
  questions: Question[],
): Promise<void> {
  const call = run.messageList.findLast(({ tool_calls }) => tool_calls[0]?.name === 'ask_clarification')?.tool_calls[0]
  if (call) Object.assign(call, { answer, questions })
  conversation.status = 'stream'
  run.status = 'running'
  run.loading = chat.autoScroll = true
  startPart(run)
  const { run_id, metadata } = run
  const body = { thread_id: conversation.id, run_id, agent_config_id: metadata?.agent_config_id, answer }
  if (await aiServer.post('/agent/resume/app', body)) return aiStream2(conversation, run)
  if (call) Object.assign(call, { answer: undefined, questions: undefined })
  run.status = conversation.status = 'waiting_for_input'
  run.loading = false
  toast('网络出错，请重试')
}

/** Opens a conversation that somebody has shared; nobody needs to be signed in for that. */
export async function getShareData(share_id: string): Promise<void> {
  const path = `/anon/agent/share/${encodeURIComponent(share_id)}?process=1`
  const runs = await during('加载中', inner<ServerRun[]>(path))
  if (!Array.isArray(runs)) return toast('获取分享对话内容失败！')
  if (!runs.length) return toast('分享对话无内容！')
  const list = runs.map((run) => assemble(run, true))
  const status = list.at(-1)!.status!
  chat.historyDialogueData.unshift({ id: share_id, share_id, title: '分享对话', is_share: true, status, list })
  chat.currentChatId = share_id
}

/** Opens a conversation that was quoted in a question. */
export async function navChat({ id }: Quote): Promise<void> {
  const known = chat.historyDialogueData.find((conversation) => conversation.id === id)
  if (known) return itemClick(known)
  const body = { current_page: 1, page_size: 10, is_pinned: -1, session_id: id }
  const [record] = (await inner<{ records?: Listed[] }>('/agent/chat/list', body))?.records ?? []
  if (!record) return
  chat.historyDialogueData.push(unopened(record))
  await itemClick(chat.historyDialogueData.at(-1)!)
}

let again: ReturnType<typeof setTimeout> | undefined

async function getAgents(): Promise<void> {
  clearTimeout(again)
  const answer = await aiServer.get<{ data?: Agent[] }>('/api/agent/list')
  chat.apiList = (answer?.res === 's' && answer.data?.data) || []
  chat.apiData = chat.apiList[0] ?? {}
  chat.isListed = true
  // Nothing can be asked without them, and one lost answer must not be the end of it.
  if (!chat.apiList.length) again = setTimeout(getAgents, 10_000)
}

/** Once, when the tab has been painted. */
export async function onLoad(shareId: string | null): Promise<void> {
  if (shareId) void getShareData(shareId)
  if ((await getUser()) !== null) return
  // A session that has run out is renewed while the app starts.
  if (store.head.userkey && (await renewSession()) && (await getUser())) {
    void getUserData()
    return getHistoryDialogueList()
  }
  chat.popup = 'signIn'
}

let userId = ''
/** The tab came back to an answer at this time. */
let backAt = 0

// A phone that has slept during an answer finds its connection dead, but only a moment after it has woken.
watch(
  () => current.value?.status,
  (status, before) => {
    if (before !== 'stream' || status !== 'running' || Date.now() > backAt + 5_000) return
    backAt = 0 // once: it may still be without a network
    void itemClick(current.value!)
  },
)

/** The tab has come to the front. Whoever uses it now finds nothing of the user before. */
export function onShow(): void {
  backAt = current.value?.status === 'stream' ? Date.now() : 0
  if (!chat.apiList.length) void getAgents()
  const now = storage.get('Cookie') && storage.get('userId') // a sign-out leaves the id, but no session
  if (now !== userId) {
    leave()
    Object.assign(chat, { historyDialogueData: [], userInfo: undefined, balance: 0, freeTimes: 0 })
    if (userId) chat.iptValue = '' // who has just signed in goes on with his question
    userId = now
    if (!now) return
    if (chat.popup === 'signIn') chat.popup = ''
    void getUserData()
    void getHistoryDialogueList(true)
  } else if (current.value?.status === 'running') void itemClick(current.value)
}

/** Before the list of conversations opens. Whether it may. */
export async function getUserInfo(): Promise<boolean> {
  const user = await getUser()
  if (user === undefined) void tell('服务繁忙，请稍后重试！', '')
  if (user === null) open('/pages/personal/login')
  if (!user) return false
  chat.userInfo = user
  void getUserBalance()
  // A question may have been asked although the first page never came.
  const none = !chat.historyDialogueData.length
  if (none || !paging.current_page) void getHistoryDialogueList(none)
  return true
}

export const maskPhone = (phone = ''): string => (phone.length === 11 ? phone.replace(/^(...).{4}/, '$1****') : phone)

/** Shows the new title at once, and the old one again when the service refuses it. */
export async function rename(conversation: Conversation, title: string): Promise<void> {
  const before = conversation.title
  if (title.trim() === before) return
  conversation.title = title.trim()
  const answer = await aiServer.post('/agent/chat/update', { session_id: conversation.id, title })
  if (answer?.res === 's') return toTop(conversation)
  conversation.title = before
  if (answer?.msg) toast(answer.msg)
}

export async function delHistoryDialogue(conversation: Conversation): Promise<void> {
  const answer = await aiServer.post('/agent/chat/del', { session_id: conversation.id })
  if (answer?.res !== 's') return answer?.msg ? toast(answer.msg) : undefined
  toast('删除成功！', 2_000, 'good')
  if (conversation === current.value) clearData()
  chat.historyDialogueData = chat.historyDialogueData.filter((other) => other !== conversation)
}

export async function getUserBalance(): Promise<void> {
  const beans = await getBalance()
  if (beans) Object.assign(chat, { balance: beans.balance ?? 0, freeTimes: beans.freeTimes ?? 0 })
}

async function getUserData(): Promise<void> {
  if (!(await getUser())) return
  await getUserBalance()
  const most = (await aiServer.get('/balance/free/max')) as number | undefined
  if (chat.freeTimes && chat.freeTimes === most) chat.popup = 'freeTrial'
}
