import { during } from '../../shell/loading'
import { useScreen } from '../../shell/navigation'
import { ask } from '../../shell/over'
import { reasonOf } from '../../shell/server'
import { askRoles, unknown } from '../../shell/who'
import { askCompanyCoins, askOwnCoins } from '../../wallet/api'

/** The coins that pay somebody's mails, in 1/1,000 yuan: his company's, or his own while he has none. */
export function usePurse() {
  const screen = useScreen()
  let reading: ReturnType<typeof read>
  /** Whenever the user comes back, perhaps from a top-up. */
  const look = () => void (reading = read())
  screen.on('show', look)

  async function read() {
    const roles = await askRoles()
    if (roles === unknown) return
    const member = roles.includes('certified')
    const answer = await (member ? askCompanyCoins() : askOwnCoins())
    if (answer?.res === 'f' && !member) void screen.refuse(reasonOf(answer))
    if (answer?.res !== 's' || !answer.data) return
    /** Who isn't the administrator can only fill a purse of his own. */
    return { money: Number(answer.data.money), filledByOthers: member && !roles.includes('administrator') }
  }

  return {
    look,
    /**
     * Whether there is enough. If not, the user is led to where he gets more. What isn't known is the servers' to say. Within
     * `useOnce`.
     */
    async holds(cost: number): Promise<boolean> {
      const short = async () => {
        const purse = await screen.here(during('加载中', reading))
        return purse && purse.money < cost && purse
      }
      if (!(await short())) return true
      look() // a colleague may have topped it up
      const purse = await short()
      if (!purse) return true
      if (purse.filledByOthers) {
        // What he has already must be merged first: another top-up would help as little as the last one.
        const own = await screen.here(during('加载中', askOwnCoins()))
        if (!screen.took(own)) return false
        if (Number(own.data?.money) > 0) {
          const goes = await screen.here(ask({ text: '您个人Kalvo币余额待处理，点击查看', confirm: '查看' }))
          if (goes) screen.open('/moduleIC/pages/list/personal_balance')
          return false
        }
      }
      if (await screen.here(ask('您的余额不足，是否前往充值')))
        screen.open('/moduleIC/pages/list/balance_recharge', { balance: 1 })
      return false
    },
  }
}
