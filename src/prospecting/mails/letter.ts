import { reactive } from 'vue'
import { useForm } from '../../common/form'
import { useScreen } from '../../shell/navigation'
import type { Id } from '../companies/company'
import { type Letter, letterOf } from './templates'

/**
 * Form for writing a mail or a mail template. `end` is the end of the error texts, such as an exclamation mark. `to` is
 * the error text for missing recipients. If `to` isn't set, the form can be submitted without recipients.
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
    /** Fills the form from a template or an earlier mail. `written` also returns the other fields of this record. */
    fillFrom(stored: Partial<Letter>): void {
      record = stored
      Object.assign(value, letterOf(stored))
    },
    /** Returns the mail with the current contents of the form. */
    written: (): Letter => ({ ...record, subject: value.subject, body: value.body }),
  }
}
export type LetterForm = ReturnType<typeof useLetter>
