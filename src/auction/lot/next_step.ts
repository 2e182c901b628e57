import type { Phase, UserType } from './phase'
import { isUnsold } from './states'

/**
 * The data that decide which reminder and button a lot's screen shows. Unknown values are undefined: then the screen
 * neither asks for a deposit nor says that the user can't bid.
 */
export interface NextStepContext {
  phase: Phase
  user_type?: UserType
  /** Whether the user's deposit is registered. */
  deposit?: boolean
  won: boolean
  state_goods?: number
}

/** Returns the reminder for the user on a lot's screen. If `link` is true, the screen adds a link to the sign-in. */
export function reminderFor({ phase, user_type, deposit }: NextStepContext): { text: string; link?: true } | undefined {
  if (phase < 0 || user_type === undefined) return undefined
  if (phase === 3) return { text: `本场竞买已结束，${user_type === 2 ? '您是卖家' : '期待您的下次参与'}` }
  if (user_type === 2) return { text: ['', '竞买即将开始，', '竞买开始，'][phase]! + '您是卖家' }
  if (user_type === 0) {
    const words = ['先缴纳保证金再出价。如果您已经缴纳保证金', '竞买即将开始，', '竞买开始，']
    return { text: words[phase]!, link: true }
  }
  if (deposit === undefined) return undefined
  if (phase === 0) return { text: '先缴纳保证金再出价' }
  if (phase === 1)
    return {
      text: `竞买即将开始，${deposit ? '您已具备竞买资格，请密切关注' : '已停止缴纳保证金，期待您下次参与'}`,
    }
  return { text: deposit ? '竞买开始，您已具备竞买资格' : '竞买已开始，您不具备竞买资格，期待您下次参与' }
}

/**
 * The main button at the bottom of a lot's screen. `to`: what a tap opens; without it, the button is disabled. `done`:
 * the user has already paid his deposit, so the screen shows `text` instead of a button.
 */
export interface Step {
  text: string
  to?: 'deposit' | 'offer' | 'order'
  done?: true
}

export function stepFor({ phase, user_type, deposit, won, state_goods }: NextStepContext): Step | undefined {
  const open = <To extends Step['to']>(to: To, may: boolean) => (may ? to : undefined)
  if (phase === 3) {
    if (user_type === 2) return { text: '查看订单', to: open('order', !isUnsold(state_goods)) }
    return won ? { text: '查看订单', to: 'order' } : { text: '期待下次参与' }
  }
  if (phase === 2) return { text: '点击报价', to: open('offer', user_type !== 2 && (!user_type || deposit !== false)) }
  if (user_type === 2) return { text: '缴纳保证金' }
  // No button is shown until the user and his deposit are loaded. For signed-out users (`user_type` 0), the deposit
  // needn't be loaded: they have none, and the servers may refuse the request.
  if (user_type === undefined || (user_type && deposit === undefined)) return undefined
  if (deposit) return user_type ? { text: '已缴保证金', done: true } : undefined
  return { text: '缴纳保证金', to: open('deposit', phase === 0) }
}
