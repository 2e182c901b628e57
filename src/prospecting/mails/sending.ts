import type { Ref } from 'vue'
import { storage } from '../../platform/storage'
import { useOnce } from '../../shell/guards'
import { during } from '../../shell/loading'
import { useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { server } from '../../shell/server'
import { MAIL_PRICE } from '../companies/hand_over'
import { sends } from '../mail_centre/sent_mails'
import { usePurse } from './purse'
import type { Letter } from './templates'

/** Whom a mail goes to, as it stands when it is sent. */
interface Recipients {
  /** How many mails that makes, each of which is paid. */
  mails: number | undefined
  path: `/epcmail/send/mail/${'1' | '2' | 'random'}`
  /** What the servers want to know of them. */
  to: object
}

/**
 * Under this key stands somebody's latest mail while he doesn't know whether it went out. It outlives the screen, and the
 * app: whoever leaves with a mail on its way, and writes anew, must not pay twice without knowing.
 */
const unanswered = () => `mail_unanswered_${storage.get('userId')}`
const PERHAPS = '未收到发送结果，邮件可能已经发出'
const AGAIN = {
  text: '上一封邮件未收到发送结果，可能已经发出并扣费。继续发送可能重复扣费，是否继续？',
  confirm: '继续发送',
}

/** Sends a paid mail, once. Then the user is taken to the mail centre, where he sees what comes of it. */
export function useSending(letter: Ref<Letter>, recipients: () => Recipients) {
  const screen = useScreen()
  const purse = usePurse()

  return useOnce(async () => {
    const { subject, body } = letter.value
    if (!subject) return screen.banner('邮件标题不能为空')
    if (!body) return screen.banner('邮件内容不能为空')
    const { mails, path, to } = recipients()
    if (mails === undefined) return
    if (!mails) return screen.banner('请选择收件人')
    if (!(await purse.holds(mails * MAIL_PRICE))) return

    const key = unanswered()
    if (storage.get(key) && !(await screen.ask(AGAIN))) return
    if (!screen.state.shown) return // who has left before it went out doesn't want it
    const mine = String(Date.now())
    storage.set(key, mine)
    const answer = await during('正在发送...', server.post(path, { subject, body, ...to }))
    const known = !!(answer?.res || answer?.response_status)
    if (known && storage.get(key) === mine) storage.remove(key) // a later one still waits for its own answer

    const sent = screen.took(known ? answer : undefined, { lost: PERHAPS })
    if (sent || !known) sends.value++
    if (!screen.state.shown) toast(sent ? '邮件已发送' : known ? '邮件未发送' : PERHAPS)
    if (!sent) return purse.look()
    // Not the screen's own pause: the indicator must end also when it closes meanwhile.
    await during('发送成功...', new Promise((done) => setTimeout(done, 1_000)))
    screen.replace('/subPages/views/ai_personal/mail_center')
  })
}
