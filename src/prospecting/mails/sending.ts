import { during } from '../../shell/loading'
import { useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import type { Answer } from '../../shell/server'
import type { Paid } from '../api'
import { MAIL_PRICE } from '../companies/hand_over'
import { sends } from '../mail_centre/sent_mails'
import type { Writing } from './letter'
import { usePurse } from './purse'

/** Whom a mail goes to, as it stands when it is sent. */
interface Recipients {
  /** How many mails that makes, each of which is paid. */
  mails: number | undefined
  send: (mail: Paid) => Promise<Answer | undefined>
}

const PERHAPS = '未收到发送结果，邮件可能已经发出'
const AGAIN = {
  text: '上一封邮件未收到发送结果，可能已经发出并扣费。继续发送可能重复扣费，是否继续？',
  confirm: '继续发送',
}

/** Sends a paid mail, once. Then the user is taken to the mail centre, where he sees what comes of it. */
export function useSending(letter: Writing, recipients: () => Recipients) {
  const screen = useScreen()
  const purse = usePurse()
  const anew = () => screen.ask(AGAIN)

  return letter.form.send(async () => {
    const [written, { mails, send }] = [letter.written(), recipients()]
    if (mails === undefined) return
    if (!mails) return screen.banner('请选择收件人')
    if (!(await purse.holds(mails * MAIL_PRICE))) return

    const answer = await during('正在发送...', send({ letter: written, anew }))
    const sent = screen.took(answer, { lost: PERHAPS })
    if (sent || !answer) sends.value++
    if (sent && answer.earlier) toast('上一封邮件已经发出，本次没有重复发送')
    else if (!screen.state.shown) toast(sent ? '邮件已发送' : answer ? '邮件未发送' : PERHAPS)
    if (!sent) return purse.look()
    screen.state.done = true
    // Not the screen's own pause: the indicator must end also when it closes meanwhile.
    if (screen.state.shown) await during('发送成功...', new Promise((done) => setTimeout(done, 1_000)))
    screen.replace('/subPages/views/ai_personal/mail_center')
  })
}
