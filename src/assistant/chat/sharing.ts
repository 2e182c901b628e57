import { toast } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { aiSiteUrl } from '../../shell/server'
import { copyContent } from './actions'
import { checkSuccess } from './ai_user'
import { shareRuns } from './api'
import { startShare } from './chat'
import type { Conversation, Run } from './records'

export function shareDialogue(run: Run): void {
  run.checked = true
  startShare.value = true
}

export function cancelShare({ list }: Conversation): void {
  startShare.value = false
  for (const run of list) run.checked = false
}

/** Creates a share link and copies it. Returns false if the service didn't create one. */
async function createAndCopyLink(...which: Parameters<typeof shareRuns>): Promise<boolean> {
  const response = await shareRuns(...which)
  const showFailure = () => toast('生成分享链接失败')
  if (!checkSuccess(response, { show: (message, way) => (way === 2 ? showFailure() : toast(message)) })) return false
  if (!response.data) {
    showFailure()
    return false
  }
  await copyContent(`${aiSiteUrl}?shareId=${response.data}`)
  return true
}

const selectedRuns = ({ list }: Conversation): Run[] => {
  const runs = list.filter(({ checked }) => checked)
  if (!runs.length) toast('请先勾选要分享的对话')
  return runs
}

export async function copyLink(conversation: Conversation): Promise<void> {
  const runs = selectedRuns(conversation)
  if (!runs.length) return
  const chat_run_ids = runs.flatMap(({ run_id }) => run_id ?? [])
  // The service gives no id to questions that it refuses, so they can't be shared.
  if (!chat_run_ids.length) toast('生成分享链接失败')
  else if (await createAndCopyLink(conversation.id, { chat_run_ids })) cancelShare(conversation)
}

export async function copyText(conversation: Conversation): Promise<void> {
  const runs = selectedRuns(conversation)
  if (!runs.length) return
  await copyContent(runs.map(({ content }) => `${content}\n\n`).join(''))
  cancelShare(conversation)
}

/** Creates and copies a share link to a whole conversation. */
export const copyShareLink = (session_id: string) =>
  showLoadingWhile('加载中', createAndCopyLink(session_id, { chat_run_ids: [], is_current_all: true }))
