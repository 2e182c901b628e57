import { reactive } from 'vue'
import { showAlert, toast } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { errorTextOf } from '../../shell/server'
import { NOT_KNOWN } from '../../shell/signed_in_user'
import { askAiUserOrSignIn, checkSuccess } from '../chat/ai_user'
import { askConversations, deleteConversation, renameConversation } from '../chat/api'
import { clearData, moveToTopOfHistory } from '../chat/ask'
import { chat, currentConversation } from '../chat/chat'
import { hasOnlyRefusedQuestions, toUnopenedConversation } from '../chat/conversations'
import { onlyObjects } from '../chat/normalize'
import type { Conversation } from '../chat/records'

const page_size = 20

/** How far the list of conversations has been loaded. */
export const paging = reactive({
  current_page: 0,
  totalLength: 0,
  /** A page is on its way. */
  loadingMore: false,
  /** Why the last one did not come. */
  error: '',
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
  const answer = await askConversations({ current_page: paging.current_page + 1, page_size })
  if (mine !== load) return

  const page = answer?.data
  if (page) {
    paging.current_page++
    paging.totalLength = page.total ?? 0
    const known = new Set(chat.historyDialogueData.map(({ id }) => id))
    chat.historyDialogueData.push(
      ...onlyObjects(page.records)
        .filter(({ id }) => !known.has(id))
        .map(toUnopenedConversation),
    )
  }
  paging.error = page ? '' : errorTextOf(answer)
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

/** Before the list of conversations opens. Whether it may. */
export async function getUserInfo(): Promise<boolean> {
  const user = await askAiUserOrSignIn()
  if (user === NOT_KNOWN) void showAlert('服务繁忙，请稍后重试！', '')
  if (user === NOT_KNOWN || !user) return false
  chat.userInfo = user
  // A question may have been asked although the first page never came.
  const none = !chat.historyDialogueData.length
  if (none || !paging.current_page) void getHistoryDialogueList(none)
  return true
}

/** Shows the new title at once, and the old one again when the service refuses it. */
export async function rename(conversation: Conversation, title: string): Promise<void> {
  const before = conversation.title
  if (title.trim() === before) return
  conversation.title = title.trim()
  if (!checkSuccess(await renameConversation(conversation.id, title))) {
    conversation.title = before
    return
  }
  // The list may have been loaded anew meanwhile.
  const listed = chat.historyDialogueData.find(({ id }) => id === conversation.id)
  if (listed) moveToTopOfHistory(Object.assign(listed, { title: title.trim() }))
}

export async function delHistoryDialogue(conversation: Conversation): Promise<void> {
  const response = await showLoadingWhile('删除中...', deleteConversation(conversation.id))
  const isKept = !hasOnlyRefusedQuestions(conversation)
  if (isKept && !checkSuccess(response)) return
  // What stands on the next page moves up by one. The last one is asked again, or the first of them would never be seen.
  if (isKept && paging.totalLength > paging.current_page * page_size) paging.current_page--
  toast('删除成功！', 2_000, 'good')
  if (conversation === currentConversation.value) clearData()
  chat.historyDialogueData = chat.historyDialogueData.filter(({ id }) => id !== conversation.id)
}
