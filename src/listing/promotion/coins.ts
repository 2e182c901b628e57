import { computed, reactive } from 'vue'
import { useLoad } from '../../shell/load'
import { askCompanyCoins } from '../../wallet/api'

/**
 * Loads the company's coins, which pay for promotions. `money` is in 1/1,000 yuan, and undefined until it is loaded. Call
 * `read` after each payment.
 */
export function useCoins(reportErrorTo: 'banner' | 'nobody' = 'nobody') {
  const coins = useLoad(askCompanyCoins, { reportErrorTo })
  return reactive({
    money: computed(() => (coins.data ? Number(coins.data.money) : undefined)),
    read: coins.load,
    /**
     * Returns whether the company has too few coins for a price. Before it returns true, it loads the coins again,
     * because a colleague may have topped up. If that request fails, it returns false: the server checks the payment
     * anyway.
     */
    async lack(cost: number): Promise<boolean> {
      const short = () => coins.data && Number(coins.data.money) < cost
      if (short()) await coins.load()
      return !coins.error && !!short()
    },
  })
}
export type Coins = ReturnType<typeof useCoins>
