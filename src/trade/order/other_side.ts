import { computed, ref } from 'vue'
import { callPhone } from '../../common/call_phone'
import { toast } from '../../shell/dialogs'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useTapAction } from '../../shell/tap_action'
import { askStoreOf } from '../store/api'
import { askOtherSide } from './api'
import type { Side } from './state'

/**
 * Loads the company on the other side of a trade, and lets the user phone that company. `side` is the user's own side;
 * `getId` returns the other side's user id, or undefined until the order is loaded. If the seller's store lists phone
 * numbers, a buyer who wants to call picks one of them in `phone_sheet.vue`, which is open while `choosing` is true.
 */
export function useOtherSide(side: Side, getId: () => number | undefined) {
  const screen = useScreen()
  const company = useLoad(() => askOtherSide(getId()!), { dependsOn: getId, reportErrorTo: 'nobody' })
  const store = useLoad(() => askStoreOf(company.data!.id), {
    dependsOn: () => company.data?.id,
    reportErrorTo: 'nobody',
  })
  const phones = computed(() =>
    String(store.data?.tel ?? '')
      .split(',')
      .filter(Boolean),
  )
  /**
   * The phone number shown on the screen. A buyer sees none if the seller's store lists phone numbers, because he picks one
   * of them when he calls. It is also empty while the store is loading.
   */
  const phone = computed(() =>
    side === 'buyer' && (phones.value.length || store.placeholder.state === 'loading')
      ? ''
      : company.data?.phone || '-',
  )
  const choosing = ref(false)

  const contact_seller = useTapAction(async () => {
    const otherSide = await screen.ifStillHere(company.requireData())
    if (otherSide === undefined) return
    if (side === 'buyer' && phones.value.length) return (choosing.value = true)
    return otherSide?.phone
      ? callPhone(otherSide.phone)
      : toast(side === 'buyer' ? '该商家暂无联系方式' : '该买家暂无联系方式')
  })

  return { company: computed(() => company.data ?? undefined), phone, phones, choosing, contact_seller }
}
