import type { Ref } from 'vue'
import { useOnce } from '../../shell/guards'
import { during } from '../../shell/loading'
import { useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import type { Answer } from '../../shell/server'
import { store } from '../../shell/store'
import { MAIL_PRICE } from '../companies/hand_over'
import { usePurse } from './purse'
import type { Letter } from './templates'

/**
 * Mails that may have gone out, though nobody has said so: by who sends them, and to whom. They outlive the screen:
 * whoever leaves it while one is on its way, and writes anew, must not pay twice without knowing.
 */
const unanswered = new Set<string>()

/** Whom a mail goes to. */
interface Recipients {
  /** How many mails that makes, each of which is paid. Nothing is sent while it is not known. */
  mails: () => number | undefined
  /** The same for the same recipients. */
  whom: () => string
  post: (letter: Pick<Letter, 'subject' | 'body'>) => Promise<Answer | undefined>
}

/** Sends a paid mail, once. It takes the user to the mail centre, where he sees what comes of it. */
export function useSending(letter: Ref<Letter>, { mails, whom, post }: Recipients) {
  const screen = useScreen()
  const purse = usePurse()

  return useOnce(async () => {
    const { subject, body } = letter.value
    if (!subject) return screen.banner('邮件标题不能为空')
    if (!body) return screen.banner('邮件内容不能为空')
    const count = mails()
    if (count === undefined) return
    if (!count) return screen.banner('请选择收件人')
    if (!(await purse.holds(count * MAIL_PRICE))) return

    const key = `${store.head.userkey} ${whom()}`
    if (unanswered.has(key) && !(await screen.ask(AGAIN))) return
    unanswered.add(key)
    const answer = await during('正在发送...', post({ subject, body }))
    if (answer?.res || answer?.response_status) unanswered.delete(key)
    if (!screen.took(unanswered.has(key) ? undefined : answer, { lost: '未收到发送结果，邮件可能已经发出' })) return

    if (!screen.state.shown) toast('邮件已发送') // to who didn't wait for it
    // The screen can close meanwhile, the indicator must end all the same.
    await during('发送成功...', new Promise((done) => setTimeout(done, 1_000)))
    screen.replace('/subPages/views/ai_personal/mail_center')
  })
}

const AGAIN = {
  text: '上次发送未收到结果，邮件可能已经发出并扣费。再次发送会重复扣费，是否继续？',
  confirm: '再次发送',
}
