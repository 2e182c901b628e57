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
 * Loads the company on the other side of a trade, and lets the user phone it. `getId` returns the user id of that buyer
 * or seller, once the order is loaded. If the seller's store lists phone numbers, `choosing` opens `phone_sheet.vue`,
 * where the buyer picks one.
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
  /** The number shown on the screen. Empty for a buyer if the store has numbers to choose from, or is still loading. */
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
