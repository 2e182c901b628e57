import { clipboard } from '../../platform/clipboard'
import { toast } from '../../shell/dialogs'
import { checkSuccess } from './ai_user'
import { voteRun } from './api'
import type { Run } from './records'

/** Copies a text. If it is empty, for example because a document isn't loaded yet, the clipboard stays as it is. */
export async function copyContent(text: string): Promise<void> {
  toast(text && (await clipboard.write(text)) ? '复制成功' : '复制失败')
}

/** Likes (0) or dislikes (1) an answer. The vote shows at once, and disappears again if the request fails. */
export async function answerVote(
  session_id: string,
  run: Run,
  vote_status: 0 | 1,
  vote_reason: string | null = null,
  vote_other_content = '',
): Promise<void> {
  const before = run.vote_status
  run.vote_status = vote_status
  if (!run.run_id) return
  if (!checkSuccess(await voteRun(session_id, run.run_id, vote_status, vote_reason, vote_other_content)))
    run.vote_status = before
}
