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

/** Copies the address under which others can read what is shared. Whether there is one. */
async function copyAddress(...which: Parameters<typeof shareRuns>): Promise<boolean> {
  const response = await shareRuns(...which)
  const refused = () => toast('生成分享链接失败')
  if (!checkSuccess(response, { show: (why, way) => (way === 2 ? refused() : toast(why)) })) return false
  if (!response.data) {
    refused()
    return false
  }
  await copyContent(`${aiSiteUrl}?shareId=${response.data}`)
  return true
}

const chosen = ({ list }: Conversation): Run[] => {
  const runs = list.filter(({ checked }) => checked)
  if (!runs.length) toast('请先勾选要分享的对话')
  return runs
}

export async function copyLink(conversation: Conversation): Promise<void> {
  const runs = chosen(conversation)
  if (!runs.length) return
  const chat_run_ids = runs.flatMap(({ run_id }) => run_id ?? [])
  // The service knows nothing of a question that it has refused.
  if (!chat_run_ids.length) toast('生成分享链接失败')
  else if (await copyAddress(conversation.id, { chat_run_ids })) cancelShare(conversation)
}

export async function copyText(conversation: Conversation): Promise<void> {
  const runs = chosen(conversation)
  if (!runs.length) return
  await copyContent(runs.map(({ content }) => `${content}\n\n`).join(''))
  cancelShare(conversation)
}

/** The address of a whole conversation. */
export const copyShareLink = (session_id: string) =>
  showLoadingWhile('加载中', copyAddress(session_id, { chat_run_ids: [], is_current_all: true }))
