import { showConfirm } from '../../shell/dialogs'
import { showLoadingWhile } from '../../shell/loading_indicator'
import { useScreen } from '../../shell/navigation'
import { errorTextOf } from '../../shell/server'
import { askRoles, NOT_KNOWN } from '../../shell/signed_in_user'
import { askCompanyCoins, askOwnCoins } from '../../wallet/api'

/**
 * Checks whether the user has enough coins for a mail. Members of a certified company pay with the company's coins,
 * others with their own. Amounts are in 1/1,000 yuan.
 */
export function useMailCoins() {
  const screen = useScreen()
  let loading: ReturnType<typeof load>
  /** Reloads the balance. Also runs when the user returns to the screen, for example after a top-up. */
  const reload = () => void (loading = load())
  screen.on('show', reload)

  async function load() {
    const roles = await askRoles()
    if (roles === NOT_KNOWN) return
    const member = roles.includes('certified')
    const response = await (member ? askCompanyCoins() : askOwnCoins())
    if (response?.res === 'f' && !member) void screen.showLoadError(errorTextOf(response))
    if (response?.res !== 's' || !response.data) return
    // Only an administrator can top up the company's coins. Coins that another member buys are the member's own.
    return { money: Number(response.data.money), filledByOthers: member && !roles.includes('administrator') }
  }

  return {
    reload,
    /**
     * Returns whether the user has enough coins for the cost. If not, offers a top-up. If the balance isn't known,
     * returns true, because the server checks it anyway. Call this within `useTapAction`.
     */
    async ensureEnough(cost: number): Promise<boolean> {
      const loadIfTooLow = async () => {
        const purse = await screen.ifStillHere(showLoadingWhile('加载中', loading))
        return purse && purse.money < cost && purse
      }
      if (!(await loadIfTooLow())) return true
      reload() // a colleague may have topped up the company's coins
      const purse = await loadIfTooLow()
      if (!purse) return true
      if (purse.filledByOthers) {
        // The member's own coins must be moved to the company before they can pay for mails. Buying more wouldn't help.
        const own = await screen.ifStillHere(showLoadingWhile('加载中', askOwnCoins()))
        if (!screen.checkSuccess(own)) return false
        if (Number(own.data?.money) > 0) {
          const confirmed = await screen.ifStillHere(
            showConfirm({ text: '您个人Kalvo币余额待处理，点击查看', confirm: '查看' }),
          )
          if (confirmed) screen.open('/moduleIC/pages/list/personal_balance')
          return false
        }
      }
      if (await screen.ifStillHere(showConfirm('您的余额不足，是否前往充值')))
        screen.open('/moduleIC/pages/list/balance_recharge', { balance: 1 })
      return false
    },
  }
}
