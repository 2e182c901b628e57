import { computed, reactive, watch } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useOrderPictures } from '../../trade/order/pictures'
import type { Dispute } from '../../trade/order/record'
import { askDisputes } from '../api'

/** Loads all disputes about an order, oldest first, with their photos. */
export function useDisputeRecords(id_order: string) {
  const screen = useScreen()
  const pictures = useOrderPictures(id_order, 'anew') // the platform may have added photos to its decision
  /** Resolves when the photos are loaded, or after 1.5 s. The disputes wait for it: late photos would move the text. */
  const photosLoaded = Promise.race([new Promise((done) => watch(() => pictures.all, done)), screen.wait(1_500)])
  const records = useLoad(async () => {
    const [response] = await Promise.all([askDisputes(id_order), photosLoaded])
    return response
  })
  screen.on('news', records.load) // the platform may have decided

  const photosOf = (group: number): string[] => pictures.inGroup(group).map(({ url_pic }) => url_pic)
  return reactive({
    records,
    /** Type of the current dispute, or 0. Later stages of the trade have higher types, so the highest type counts. */
    current_dis_type: computed(() => Math.max(0, ...(records.data ?? []).map(({ type }) => Number(type) || 0))),
    /** Returns the photos of a dispute. They are stored by type, so two disputes of one type show the same photos. */
    proofOf: ({ type }: Dispute): string[] => photosOf(19 + Number(type)),
    photosOf,
  })
}
