import { ref } from 'vue'
import { askCompanyCoins } from '../../wallet/api'

/**
 * What the company can pay promotions with, in 1/1,000 yuan. Undefined while nobody has told: that is shown as "-", and
 * is never too little. Read it whenever the screen shows, and after each payment.
 */
export function useCoins() {
  const money = ref<number>()
  return {
    money,
    async read() {
      const answer = await askCompanyCoins()
      if (answer?.res === 's' && answer.data) money.value = Number(answer.data.money)
      return answer
    },
  }
}
