import { showConfirm } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { useScreen } from '../../shell/navigation'
import { errorTextOf } from '../../shell/server'
import { askRoles, NOT_KNOWN } from '../../shell/signed_in_user'
import { askCompanyCoins, askOwnCoins } from '../../wallet/api'

/** The coins that pay somebody's mails, in 1/1,000 yuan: his company's, or his own while he has none. */
export function useMailCoins() {
  const screen = useScreen()
  let reading: ReturnType<typeof read>
  /** Whenever the user comes back, perhaps from a top-up. */
  const reload = () => void (reading = read())
  screen.on('show', reload)

  async function read() {
    const roles = await askRoles()
    if (roles === NOT_KNOWN) return
    const member = roles.includes('certified')
    const response = await (member ? askCompanyCoins() : askOwnCoins())
    if (response?.res === 'f' && !member) void screen.showLoadError(errorTextOf(response))
    if (response?.res !== 's' || !response.data) return
    /** Who isn't the administrator can only fill a purse of his own. */
    return { money: Number(response.data.money), filledByOthers: member && !roles.includes('administrator') }
  }

  return {
    reload,
    /**
     * Whether there is enough. If not, the user is led to where he gets more. What isn't known is the servers' to say. Within
     * `useTapAction`.
     */
    async ensureEnough(cost: number): Promise<boolean> {
      const short = async () => {
        const purse = await screen.ifStillHere(showLoadingWhile('加载中', reading))
        return purse && purse.money < cost && purse
      }
      if (!(await short())) return true
      reload() // a colleague may have topped it up
      const purse = await short()
      if (!purse) return true
      if (purse.filledByOthers) {
        // What he has already must be merged first: another top-up would help as little as the last one.
        const own = await screen.ifStillHere(showLoadingWhile('加载中', askOwnCoins()))
        if (!screen.checkSuccess(own)) return false
        if (Number(own.data?.money) > 0) {
          const goes = await screen.ifStillHere(
            showConfirm({ text: '您个人Kalvo币余额待处理，点击查看', confirm: '查看' }),
          )
          if (goes) screen.open('/moduleIC/pages/list/personal_balance')
          return false
        }
      }
      if (await screen.ifStillHere(showConfirm('您的余额不足，是否前往充值')))
        screen.open('/moduleIC/pages/list/balance_recharge', { balance: 1 })
      return false
    },
  }
}
