import { storage } from './storage'

/**
 * Stand-ins for services that need a vendor's account. On the sandbox they are visible: the user decides how the
 * service answers, and a notification appears on the screen instead of in the system's list.
 */
export type Outcome = 'ok' | 'cancel' | 'fail'

const phone = () => document.querySelector('.phone') ?? document.body

export async function chooseOutcome(what: string): Promise<Outcome> {
  const set = await fetch('/sandbox/wechat')
    .then((answer) => answer.json())
    .catch(() => undefined)
  if (set?.outcome) return set.outcome

  const box = document.createElement('dialog')
  box.className = 'dialog stand-in'
  box.setAttribute('aria-label', what)
  box.innerHTML = `<h2></h2><p>沙箱代替微信应答，请选择结果</p>
    <footer><button value="cancel">取消</button><button value="fail">失败</button><button value="ok">成功</button></footer>`
  box.querySelector('h2')!.textContent = what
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

const UNHEARD = 'unheard'
const unheard = (): string[] => storage.get(UNHEARD).split(' ').filter(Boolean)
const keep = (ids: string[]) => storage.set(UNHEARD, ids.join(' '))

/**
 * WeChat tells the servers itself that the money has come, until they have heard it, whatever becomes of the app. In a
 * browser nobody else tells the sandbox: the page does, and the next one goes on with it.
 */
export async function reportPaid(id: string): Promise<void> {
  keep([...new Set([...unheard(), id])])
  const heard = await fetch(`/sandbox/paid/${id}`, { method: 'POST', keepalive: true }).catch(() => undefined)
  if (heard?.ok) keep(unheard().filter((other) => other !== id))
  else setTimeout(() => reportPaid(id), 1_000)
}

export const resendPaidReports = () => unheard().forEach(reportPaid)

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
