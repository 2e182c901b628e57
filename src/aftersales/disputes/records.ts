import { computed, reactive, watch } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useOrderPictures } from '../../trade/order/pictures'
import type { Dispute } from '../../trade/order/record'
import { askDisputes } from '../api'

/** Everything that was disputed in an order, in its sequence, with the photos. */
export function useDisputeRecords(id_order: string) {
  const screen = useScreen()
  const pictures = useOrderPictures(id_order, 'anew') // the platform may have answered with some of its own
  /** Photos that come later push apart what is being read, so they are waited for, but not for long. */
  const seen = Promise.race([new Promise((done) => watch(() => pictures.all, done)), screen.wait(1_500)])
  const records = useLoad(async () => {
    const [response] = await Promise.all([askDisputes(id_order), seen])
    return response
  })
  screen.on('news', records.load) // the platform has perhaps decided

  const photosOf = (group: number): string[] => pictures.inGroup(group).map(({ url_pic }) => url_pic)
  return reactive({
    records,
    /** The kind of dispute that counts now: a later stage of the order comes before an earlier one. */
    current_dis_type: computed(() => Math.max(0, ...(records.data ?? []).map(({ type }) => Number(type) || 0))),
    /** They belong to the kind: two disputes of one kind show the same. */
    proofOf: ({ type }: Dispute): string[] => photosOf(19 + Number(type)),
    photosOf,
  })
}
