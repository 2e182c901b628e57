import { reactive } from 'vue'
import { useForm } from '../../common/form'
import { useScreen } from '../../shell/navigation'
import type { Id } from '../companies/company'
import { type Letter, letterOf } from './templates'

/**
 * Form for writing a mail or a mail template. `end` is appended to the error texts for an empty subject or text. `to`
 * is the error text for missing recipients; forms without `to` need no recipients.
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
    /** Fills the form from a template or an earlier mail, and keeps the record's other fields for `written`. */
    fillFrom(stored: Partial<Letter>): void {
      record = stored
      Object.assign(value, letterOf(stored))
    },
    /** Returns the mail with the current contents of the form. */
    written: (): Letter => ({ ...record, subject: value.subject, body: value.body }),
  }
}
export type LetterForm = ReturnType<typeof useLetter>
