import { reactive } from 'vue'
import { useForm } from '../../common/form'
import { useScreen } from '../../shell/navigation'
import type { Id } from '../companies/company'
import { type Letter, letterOf } from './templates'

/**
 * A mail, or the template of one, as it is being written. `end` closes what is said of an empty field; `to` is said where
 * contacts must be chosen and none is.
 */
export function useLetter({ end = '', to }: { end?: string; to?: string } = {}) {
  const screen = useScreen()
  const value = reactive({ subject: '', body: '', to: [] as Id[] })
  const form = useForm(
    value,
    {
      subject: { missing: `邮件标题不能为空${end}` },
      body: { missing: `邮件内容不能为空${end}` },
      to: { missing: to },
    },
    { stopAtFirstError: true, showError: (words) => screen.showBanner(words) },
  )
  let record = {}

  return {
    value,
    form,
    /** Goes on with a template, or with an earlier mail. The rest of that record stays with it. */
    fillFrom(stored: Partial<Letter>): void {
      record = stored
      Object.assign(value, letterOf(stored))
    },
    /** As it stands there now. */
    written: (): Letter => ({ ...record, subject: value.subject, body: value.body }),
  }
}
export type LetterForm = ReturnType<typeof useLetter>
