import { computed, reactive, watch } from 'vue'
import { useLoad } from '../../shell/load'
import { useScreen } from '../../shell/navigation'
import { useOrderPictures } from '../../trade/order/pictures'
import type { Dispute } from '../../trade/order/record'
import { askDisputes } from '../api'

/** Loads all disputes about an order, oldest first, with their photos. */
export function useDisputeRecords(id_order: string) {
  const screen = useScreen()
  // 'anew' reloads the photos whenever the screen is shown, because the platform may have added some to its decision.
  const pictures = useOrderPictures(id_order, 'anew')
  /**
   * Resolves when the photos are loaded, or after 1.5 s. The disputes aren't shown before, because photos that arrive
   * later would push their text down.
   */
  const photosLoaded = Promise.race([new Promise((done) => watch(() => pictures.all, done)), screen.wait(1_500)])
  const records = useLoad(async () => {
    const [response] = await Promise.all([askDisputes(id_order), photosLoaded])
    return response
  })
  screen.on('news', records.load) // a push message can mean that the platform has decided

  const photosOf = (group: number): string[] => pictures.inGroup(group).map(({ url_pic }) => url_pic)
  return reactive({
    records,
    /**
     * `type` of the latest dispute, or 0 if there is none. Disputes at later stages of a trade have higher types, so
     * the highest type belongs to the latest dispute.
     */
    current_dis_type: computed(() => Math.max(0, ...(records.data ?? []).map(({ type }) => Number(type) || 0))),
    /**
     * Returns the photos of a dispute. They are in picture group 20, 21 or 22 for `type` 1, 2 or 3, so two disputes of
     * the same type show the same photos.
     */
    proofOf: ({ type }: Dispute): string[] => photosOf(19 + Number(type)),
    photosOf,
  })
}
