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
 * Who stands on the other side, and the way to ring him up. A store may have several numbers: `<Phones :party="party" />`
 * lets the buyer choose one of them. `whose` tells the company's id once it is known.
 */
export function useOtherSide(side: Side, whose: () => number | undefined) {
  const screen = useScreen()
  const company = useLoad(() => askOtherSide(whose()!), { dependsOn: whose, reportErrorTo: 'nobody' })
  const store = useLoad(() => askStoreOf(company.data!.id), {
    dependsOn: () => company.data?.id,
    reportErrorTo: 'nobody',
  })
  const phones = computed(() =>
    String(store.data?.tel ?? '')
      .split(',')
      .filter(Boolean),
  )
  /** What can be read of it; nothing where a store has several, or may have. */
  const phone = computed(() =>
    side === 'buyer' && (phones.value.length || store.placeholder.state === 'loading')
      ? ''
      : company.data?.phone || '-',
  )
  const choosing = ref(false)

  const contact_seller = useTapAction(async () => {
    const party = await screen.ifStillHere(company.requireData())
    if (party === undefined) return
    if (side === 'buyer' && phones.value.length) return (choosing.value = true)
    return party?.phone ? callPhone(party.phone) : toast(side === 'buyer' ? '该商家暂无联系方式' : '该买家暂无联系方式')
  })

  return { company: computed(() => company.data ?? undefined), phone, phones, choosing, contact_seller }
}
