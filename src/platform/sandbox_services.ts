import { storage } from './storage'

/**
 * Result of a simulated WeChat sign-in, payment or share. The real WeChat needs a vendor account, so in a browser, the
 * user chooses the result in a dialog.
 */
export type Outcome = 'ok' | 'cancel' | 'fail'

const phone = () => document.querySelector('.phone') ?? document.body

/** Returns the outcome that a test has preset on the sandbox, or lets the user choose one in a dialog. */
export async function chooseOutcome(service: string): Promise<Outcome> {
  const preset = await fetch('/sandbox/wechat')
    .then((answer) => answer.json())
    .catch(() => undefined)
  if (preset?.outcome) return preset.outcome

  const box = document.createElement('dialog')
  box.className = 'dialog stand-in'
  box.setAttribute('aria-label', service)
  box.innerHTML = `<h2></h2><p>沙箱代替微信应答，请选择结果</p>
    <footer><button value="cancel">取消</button><button value="fail">失败</button><button value="ok">成功</button></footer>`
  box.querySelector('h2')!.textContent = service
  phone().append(box)
  box.showModal()
  return new Promise((done) => {
    const end = (outcome: Outcome) => {
      box.remove()
      done(outcome)
    }
    box.addEventListener('cancel', () => end('cancel'))
    box.addEventListener('click', ({ target }) => {
      if (target instanceof HTMLButtonElement) end(target.value as Outcome)
    })
  })
}

const UNREPORTED = 'unheard'
const unreported = (): string[] => storage.get(UNREPORTED).split(' ').filter(Boolean)
const saveUnreported = (ids: string[]) => storage.set(UNREPORTED, ids.join(' '))

/**
 * Tells the sandbox that a payment was made, and retries until that worked. (The real servers are told by WeChat
 * itself.) The ids of unreported payments are stored, so that a reload of the page can't lose them.
 */
export async function reportPaid(id: string): Promise<void> {
  saveUnreported([...new Set([...unreported(), id])])
  const response = await fetch(`/sandbox/paid/${id}`, { method: 'POST', keepalive: true }).catch(() => undefined)
  if (response?.ok) saveUnreported(unreported().filter((other) => other !== id))
  else setTimeout(() => reportPaid(id), 1_000)
}

export const resendPaidReports = () => unreported().forEach(reportPaid)

/** Shows a notification on the page, in place of a system notification. */
export function showNotice(title: string, content: string, tapped: () => void): void {
  const notice = document.createElement('button')
  notice.className = 'notice'
  notice.innerHTML = '<b></b><span></span>'
  notice.querySelector('b')!.textContent = title
  notice.querySelector('span')!.textContent = content
  notice.onclick = () => {
    notice.remove()
    tapped()
  }
  phone().append(notice)
  setTimeout(() => notice.remove(), 4_000)
}
