import { computed, reactive } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { usePictures } from '../../trade/order/pictures'
import type { Dispute } from '../../trade/order/record'
import { askDisputes } from '../api'

/** Everything that was disputed in an order, in its sequence, with the photos. Neither waits for the other. */
export function useRecords(id_order: string) {
  const pictures = usePictures(id_order, 'anew') // the platform may have answered with some of its own
  const records = useLoad(() => askDisputes(id_order))
  useScreen().on('news', records.load) // the platform has perhaps decided

  const photosOf = (group: number): string[] => pictures.of(group).map(({ url_pic }) => url_pic)
  return reactive({
    records,
    /** The kind of dispute that counts now: a later stage of the order comes before an earlier one. */
    current_dis_type: computed(() => Math.max(0, ...(records.data ?? []).map(({ type }) => Number(type) || 0))),
    /** They belong to the kind: two disputes of one kind show the same. */
    proofOf: ({ type }: Dispute): string[] => photosOf(19 + Number(type)),
    photosOf,
  })
}
