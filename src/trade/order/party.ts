import { ref, shallowRef } from 'vue'
import { call } from '../../common/call'
import { useOnce } from '../../shell/guards'
import { LOST, useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { askParty, type Party } from './api'
import type { Side } from './state'
import { askStoreOf } from '../store/api'

/**
 * Who stands on the other side, and the way to ring him up. A store may have several numbers: `<Phones :party="party" />`
 * lets the buyer choose one of them. `whose` tells the company's id once it is known.
 */
export function useParty(side: Side, whose: () => number | undefined) {
  const screen = useScreen()
  const company = shallowRef<Party>()
  const phones = shallowRef<string[]>([])
  const choosing = ref(false)

  async function load(): Promise<void> {
    const id = whose()
    const answer = id ? await askParty(id) : undefined
    if (answer?.res !== 's' || !answer.data) return
    company.value = answer.data
    const store = await askStoreOf(answer.data.id)
    if (store?.res === 's')
      phones.value = String(store.data?.tel ?? '')
        .split(',')
        .filter(Boolean)
  }

  const contact_seller = useOnce(async () => {
    if (!company.value) await load()
    if (!company.value) return screen.banner(LOST, 3)
    if (side === 'buyer' && phones.value.length) return (choosing.value = true)
    return company.value.phone
      ? call(company.value.phone)
      : toast(side === 'buyer' ? '该商家暂无联系方式' : '该买家暂无联系方式')
  })

  return { company, phones, choosing, load, contact_seller }
}
