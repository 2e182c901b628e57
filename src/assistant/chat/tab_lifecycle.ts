import { watch } from 'vue'
import { storage } from '../../platform/storage'
import { renewSession } from '../../shell/session'
import { store } from '../../shell/store'
import { askBeans, askMaxFreeQuestions } from '../api'
import { getHistoryDialogueList } from '../history/history'
import { openedPopup } from '../popups/popups'
import { askCurrentAiUser } from './ai_user'
import { askAgentList } from './api'
import { chat, currentConversation } from './chat'
import { getShareData, itemClick, leaveConversation } from './conversations'

const PATIENCE = 3_000
const RETRY_DELAY = 10_000
let retryTimer: ReturnType<typeof setTimeout> | undefined

async function getAgents(): Promise<void> {
  clearTimeout(retryTimer)
  const patienceTimer = setTimeout(() => (chat.noAgents = !chat.apiList.length), PATIENCE)
  const list = await askAgentList()
  clearTimeout(patienceTimer)
  if (chat.apiList.length) return // this request was slow, and a later one has already loaded the agents
  chat.apiList = list
  chat.apiData = chat.apiList[0] ?? {}
  chat.noAgents = !chat.apiList.length
  // Without agents the user can't ask anything, so the app keeps trying.
  if (chat.noAgents) retryTimer = setTimeout(getAgents, RETRY_DELAY)
}

/** Runs once, after the first paint. Opens the conversation of a share link, and asks a signed-out user to sign in. */
export async function onLoad(shareId: string | null): Promise<void> {
  if (shareId) void getShareData(shareId)
  if ((await askCurrentAiUser()) !== null) return
  // Perhaps the session has only expired. Then it is renewed, and the user needn't sign in.
  if (store.head.userkey && (await renewSession()) && (await askCurrentAiUser()) !== null) {
    void getUserData()
    return getHistoryDialogueList()
  }
  chat.popup = 'signIn'
}

let userId = ''
/** The time at which the user last returned to the tab; 0 if no answer was arriving then. */
let returnedAt = 0

// Reconnects to an answer whose connection was lost while the phone was asleep. `onShow` is too early for this: the app
// notices the loss only a moment after the phone has woken up.
watch(
  () => currentConversation.value?.status,
  (status, before) => {
    if (before !== 'stream' || status !== 'running' || Date.now() > returnedAt + 5_000) return
    returnedAt = 0 // reconnects only once, because the phone may still be offline
    void itemClick(currentConversation.value!)
  },
)

/** Runs whenever the tab becomes visible. After a sign-in or sign-out, replaces the data of the former user. */
export function onShow(): void {
  returnedAt = currentConversation.value?.status === 'stream' ? Date.now() : 0
  if (!chat.apiList.length) void getAgents()
  const now = storage.get('Cookie') && storage.get('userId') // signing out deletes only `Cookie`, the session
  if (now !== userId) {
    leaveConversation()
    Object.assign(openedPopup, { popup: '', run: undefined }) // also discards the former user's unsent feedback
    Object.assign(chat, { historyDialogueData: [], userInfo: undefined, balance: undefined, freeTimes: 0 })
    if (userId) chat.iptValue = '' // without a former user, the text stays: the user has signed in to send it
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
