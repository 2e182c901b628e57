import { watch } from 'vue'
import { storage } from '../../platform/storage'
import { renewSession } from '../../shell/session'
import { store } from '../../shell/store'
import { askBeans, askMaxFreeQuestions } from '../api'
import { getHistoryDialogueList } from '../history/history'
import { askCurrentAiUser } from './ai_user'
import { askAgentList } from './api'
import { chat, currentConversation } from './chat'
import { getShareData, itemClick, leaveConversation } from './conversations'

const MOMENT = 3_000
const AGAIN = 10_000
let again: ReturnType<typeof setTimeout> | undefined

async function getAgents(): Promise<void> {
  clearTimeout(again)
  const late = setTimeout(() => (chat.noAgents = !chat.apiList.length), MOMENT)
  const list = await askAgentList()
  clearTimeout(late)
  if (chat.apiList.length) return // an earlier try hung, and a later one has brought them
  chat.apiList = list
  chat.apiData = chat.apiList[0] ?? {}
  chat.noAgents = !chat.apiList.length
  // Nothing can be asked without them, and one lost answer must not be the end of it.
  if (chat.noAgents) again = setTimeout(getAgents, AGAIN)
}

/** Once, when the tab has been painted. */
export async function onLoad(shareId: string | null): Promise<void> {
  if (shareId) void getShareData(shareId)
  if ((await askCurrentAiUser()) !== null) return
  // A session that has run out is renewed while the app starts.
  if (store.head.userkey && (await renewSession()) && (await askCurrentAiUser()) !== null) {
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
  () => currentConversation.value?.status,
  (status, before) => {
    if (before !== 'stream' || status !== 'running' || Date.now() > backAt + 5_000) return
    backAt = 0 // once: it may still be without a network
    void itemClick(currentConversation.value!)
  },
)

/** The tab has come to the front. Whoever uses it now finds nothing of the user before. */
export function onShow(): void {
  backAt = currentConversation.value?.status === 'stream' ? Date.now() : 0
  if (!chat.apiList.length) void getAgents()
  const now = storage.get('Cookie') && storage.get('userId') // a sign-out leaves the id, but no session
  if (now !== userId) {
    leaveConversation()
    Object.assign(chat, { historyDialogueData: [], userInfo: undefined, balance: undefined, freeTimes: 0 })
    if (userId) chat.iptValue = '' // who has just signed in goes on with his question
    userId = now
    if (!now) return
    if (chat.popup === 'signIn') chat.popup = ''
    void getUserData()
    void getHistoryDialogueList(true)
  } else if (currentConversation.value?.status === 'running') void itemClick(currentConversation.value)
}

async function getUserData(): Promise<void> {
  if ((await askCurrentAiUser()) === null) return
  await askBeans()
  const most = await askMaxFreeQuestions()
  if (chat.freeTimes && chat.freeTimes === most) chat.popup = 'freeTrial'
}
