import { toast } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { useScreen } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import type { PaidMail } from '../api'
import { MAIL_PRICE } from '../companies/mail_recipients'
import { sentMailCount } from '../mail_centre/sent_mails'
import type { LetterForm } from './letter'
import { useMailCoins } from './mail_coins'

/** The function that sends the mail to the selected recipients, and the number of mails that this takes. */
interface Recipients {
  /** Number of mails to pay for; undefined if it isn't known yet. */
  mails: number | undefined
  send: (mail: PaidMail) => Promise<ApiResponse | undefined>
}

const MAYBE_SENT = '未收到发送结果，邮件可能已经发出'
const RESEND_QUESTION = {
  text: '上一封邮件未收到发送结果，可能已经发出并扣费。继续发送可能重复扣费，是否继续？',
  confirm: '继续发送',
}

/** Returns the action of the send button: checks the coins, sends the mail, and then opens the mail centre. */
export function useSending(letter: LetterForm, recipients: () => Recipients) {
  const screen = useScreen()
  const purse = useMailCoins()
  const confirmResend = () => screen.showConfirm(RESEND_QUESTION)

  return letter.form.handleSubmit(async () => {
    const [written, { mails, send }] = [letter.written(), recipients()]
    if (mails === undefined) return
    if (!mails) return screen.showBanner('请选择收件人')
    if (!(await purse.ensureEnough(mails * MAIL_PRICE))) return

    const response = await showLoadingWhile('正在发送...', send({ letter: written, confirmResend }))
    const sent = screen.checkSuccess(response, { textIfLost: MAYBE_SENT })
    if (sent || !response) sentMailCount.value++
    if (sent && response.fromEarlierTry) toast('上一封邮件已经发出，本次没有重复发送')
    else if (!screen.state.shown) toast(sent ? '邮件已发送' : response ? '邮件未发送' : MAYBE_SENT)
    if (!sent) return purse.reload()
    screen.state.done = true
    // Not `screen.wait`, which never resolves if the screen closes meanwhile: the loading indicator would stay.
    if (screen.state.shown) await showLoadingWhile('发送成功...', new Promise((done) => setTimeout(done, 1_000)))
    screen.replace('/subPages/views/ai_personal/mail_center')
  })
}
