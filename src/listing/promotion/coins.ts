import { computed, reactive } from 'vue'
import { useLoad } from '../../shell/load'
import { askCompanyCoins } from '../../wallet/api'

/**
 * What the company can pay promotions with, in 1/1,000 yuan. Undefined while nobody has told: that is shown as "-", and
 * is never too little. Read it again after each payment.
 */
export function useCoins(reportErrorTo: 'banner' | 'nobody' = 'nobody') {
  const coins = useLoad(askCompanyCoins, { reportErrorTo })
  return reactive({
    money: computed(() => (coins.data ? Number(coins.data.money) : undefined)),
    read: coins.load,
    /** Whether there is less than that, also when it has been read again: a colleague may have topped up. */
    async lack(cost: number): Promise<boolean> {
      const short = () => coins.data && Number(coins.data.money) < cost
      if (short()) await coins.load()
      return !coins.error && !!short()
    },
  })
}
export type Coins = ReturnType<typeof useCoins>
