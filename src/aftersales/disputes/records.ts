import { computed, ref, shallowRef } from 'vue'
import { usePictures } from '../../trade/order/pictures'
import type { Dispute } from '../../trade/order/record'
import { LOST, useScreen } from '../../shell/navigation'
import { listOf, server } from '../../shell/server'

/** Everything that was disputed in an order, in its sequence, with the photos. Neither waits for the other. */
export function useRecords(id_order: string) {
  const screen = useScreen()
  const pictures = usePictures(id_order)
  /** Nothing until they have been read. */
  const records = shallowRef<Dispute[]>()
  /** Why they could not be. */
  const failed = ref('')

  async function load(): Promise<void> {
    failed.value = ''
    const answer = await server.get<Dispute[] | null>(`/icorder/dispute/list/${id_order}`)
    if (answer?.res === 's') records.value = listOf(answer.data)
    // What stands on the screen stays there.
    else if (!records.value) failed.value = answer?.msg || LOST
  }
  void load()
  // The platform may have decided, or the other side have answered, while the user was elsewhere.
  screen.on('show', () => {
    if (!records.value && !failed.value) return
    void load()
    void pictures.load()
  })

  const photosOf = (group: number): string[] => pictures.of(group).map(({ url_pic }) => url_pic)
  return {
    records,
    failed,
    load,
    /** The kind of dispute that counts now: a later stage of the order comes before an earlier one. */
    current_dis_type: computed(() => Math.max(0, ...(records.value ?? []).map(({ type }) => Number(type) || 0))),
    /** They belong to the kind: two disputes of one kind show the same. */
    proofOf: ({ type }: Dispute): string[] => photosOf(19 + Number(type)),
    photosOf,
  }
}
