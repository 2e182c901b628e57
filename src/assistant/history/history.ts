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

/** How much of the history list (the user's conversations) has been loaded. */
export const paging = reactive({
  current_page: 0,
  totalLength: 0,
  loadingMore: false,
  /** Why the latest request for a page failed. */
  error: '',
  /** Like `loadingMore`, but stays true for another second, so that the user sees the refresh icon turn. */
  isLoading: false,
})
let loadCount = 0

/** Loads the next page of the history list. `fromStart` empties the list first, which also stops all answer polling. */
export async function getHistoryDialogueList(fromStart = false): Promise<void> {
  if (fromStart) {
    Object.assign(paging, { current_page: 0, totalLength: 0 })
    chat.historyDialogueData = []
  }
  const loadNumber = ++loadCount
  paging.loadingMore = paging.isLoading = true
  const answer = await askConversations({ current_page: paging.current_page + 1, page_size })
  if (loadNumber !== loadCount) return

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
  setTimeout(() => loadNumber === loadCount && (paging.isLoading = false), 1_000)
}

/** Loads the next page, if there is one, when the user has scrolled to the end of the list. */
export function scrolltolower(): void {
  const pages = Math.ceil(paging.totalLength / page_size)
  if (!paging.loadingMore && paging.current_page < pages) void getHistoryDialogueList()
}

export function onRefresh(): void {
  if (paging.isLoading) return
  clearData()
  void getHistoryDialogueList(true)
}

/** Loads the data of the history drawer. Returns false if the drawer can't open, because there is no signed-in user. */
export async function getUserInfo(): Promise<boolean> {
  const user = await askAiUserOrSignIn()
  if (user === NOT_KNOWN) void showAlert('服务繁忙，请稍后重试！', '')
  if (user === NOT_KNOWN || !user) return false
  chat.userInfo = user
  // If loading the first page has failed, it is loaded now. The list may have entries even then: conversations that the
  // user has started since.
  const none = !chat.historyDialogueData.length
  if (none || !paging.current_page) void getHistoryDialogueList(none)
  return true
}

/** Renames a conversation. The new title shows at once; if the request fails, the old title returns. */
export async function rename(conversation: Conversation, title: string): Promise<void> {
  const before = conversation.title
  if (title.trim() === before) return
  conversation.title = title.trim()
  if (!checkSuccess(await renameConversation(conversation.id, title))) {
    conversation.title = before
    return
  }
  // If the list was reloaded meanwhile, it has a new object for this conversation.
  const listed = chat.historyDialogueData.find(({ id }) => id === conversation.id)
  if (listed) moveToTopOfHistory(Object.assign(listed, { title: title.trim() }))
}

export async function delHistoryDialogue(conversation: Conversation): Promise<void> {
  const response = await showLoadingWhile('删除中...', deleteConversation(conversation.id))
  const isOnService = !hasOnlyRefusedQuestions(conversation)
  if (isOnService && !checkSuccess(response)) return
  // On the service, all conversations after the deleted one have moved up by one, so the next page would skip one of
  // them. Going back by one page makes the app load the last page again.
  if (isOnService && paging.totalLength > paging.current_page * page_size)
    paging.current_page = Math.max(0, paging.current_page - 1)
  toast('删除成功！', 2_000, 'good')
  if (conversation === currentConversation.value) clearData()
  chat.historyDialogueData = chat.historyDialogueData.filter(({ id }) => id !== conversation.id)
}
