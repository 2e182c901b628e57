import { computed, reactive } from 'vue'
import { useLoad } from '../../shell/load'
import { askCompanyCoins } from '../../wallet/api'

/**
 * Loads how many coins the company has. Coins are the currency for promotions. `money`: their value in 1/1,000 yuan,
 * undefined until loaded. `read` loads the coins again: call it after each payment.
 */
export function useCoins(reportErrorTo: 'banner' | 'nobody' = 'nobody') {
  const coins = useLoad(askCompanyCoins, { reportErrorTo })
  return reactive({
    money: computed(() => (coins.data ? Number(coins.data.money) : undefined)),
    read: coins.load,
    /**
     * Returns whether the company has too few coins for a price. If it seems so, first loads the coins again, because a
     * colleague may have bought some. Returns false if loading fails, because the server checks each payment anyway.
     */
    async lack(cost: number): Promise<boolean> {
      const short = () => coins.data && Number(coins.data.money) < cost
      if (short()) await coins.load()
      return !coins.error && !!short()
    },
  })
}
export type Coins = ReturnType<typeof useCoins>
