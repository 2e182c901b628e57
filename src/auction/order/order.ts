import { computed, proxyRefs, ref, watch } from 'vue'
import { money_unit } from '../../common/money'
import { s_time } from '../../common/time'
import { useLoad } from '../../shell/load'
import type { Screen } from '../../shell/navigation'
import { type ApiResponse, errorTextOf } from '../../shell/server'
import { askAuctionOrder, askBids, askLot, askPictures, askTerms, ORDER_REQUEST_OPTIONS } from '../api'
import { syncClock } from '../lot/server_clock'
import { useSignedInUser } from '../lot/signed_in_user'
import { type Side, sideOf, STATES } from './states'

export type AuctionTrade = ReturnType<typeof useAuctionOrder>

/**
 * The order that a screen is about, from `id` in its query, with its lot. `side` is whom the screen serves; who is here
 * may be the other one. It is read whenever the screen shows, after each step, and once when a deadline passes.
 */
export function useAuctionOrder(screen: Screen<{ id: string }>, side: Side) {
  const { id } = screen.query
  const order = useLoad(async () => {
    const response = id ? await syncClock(askAuctionOrder(id)) : { res: 's' as const }
    return response?.res === 's' && !response.data ? { res: 'f', msg: '订单不存在' } : response
  })
  const person = useSignedInUser()
  /** On which side the user's company really stands. */
  const own = computed(() => order.data && person.data && sideOf(order.data, person.data.id_company))

  // ---- Its lot: without an answer, a price would have no currency ----

  const ofLot = <T>(ask: (lot: number | string) => Promise<ApiResponse<T> | undefined>) =>
    useLoad(() => ask(order.data!.id_goods_revision), {
      dependsOn: () => order.data?.id_goods_revision,
      reportErrorTo: 'banner',
    })
  const lot = ofLot((lot) => askLot(lot, ORDER_REQUEST_OPTIONS))
  const pictures = ofLot((lot) => askPictures(lot, ORDER_REQUEST_OPTIONS))
  /** Nothing when they are kept from the user: then the order's own currency holds. */
  const terms = ofLot(async (lot) => {
    const response = await askTerms(lot, ORDER_REQUEST_OPTIONS)
    if (response?.res !== 'f') return response
    void screen.showLoadError(errorTextOf(response))
    return { res: 's' as const, data: null }
  })
  const bids = ofLot(async (lot) => {
    const response = await askBids(lot, ORDER_REQUEST_OPTIONS)
    return (
      response && { ...response, data: response.data && { all: response.data, own: String(response.id_auction ?? '') } }
    )
  })

  // ---- Until when ----

  const timeLeft = ref(0)
  let stop = () => {}
  watch(
    () => [order.data, own.value] as const,
    ([now, whose]) => {
      stop()
      if (!now) return
      const { ltm_expired_at, state_flow } = now
      let ahead = ltm_expired_at > s_time()
      const tick = () => {
        timeLeft.value = Math.max(0, ltm_expired_at - s_time())
        if (timeLeft.value || !ahead) return
        ahead = false
        void order.load()
      }
      tick()
      if (STATES[state_flow]?.turn && whose) stop = screen.every(1_000, tick)
    },
  )

  /**
   * Whether the server took a step. The order is read again in any case: perhaps the other side has been quicker. Until
   * that is there, the tap is not over.
   */
  async function checkSuccess(response: ApiResponse | undefined, say?: (text: string) => unknown): Promise<boolean> {
    const done = screen.checkSuccess(response, say && { show: (text) => say(text) }) // `toast` would take the way for its time
    await order.load()
    return done
  }

  return proxyRefs({
    id,
    side,
    order: computed(() => order.data ?? undefined),
    /** `placeholder.vue` with this stands in its place. */
    placeholder: computed(() => order.placeholder),
    lot: computed(() => lot.data ?? undefined),
    terms: computed(() => terms.data ?? undefined),
    picture: computed(() => pictures.data?.[0]?.url_pic ?? ''),
    /** With the number under which the user has bid. */
    bids: computed(() => bids.data ?? undefined),
    ownSide: computed(() => own.value || undefined),
    timeLeft,
    state: computed(() => order.data && STATES[order.data.state_flow]),
    /** Sold by the piece. */
    isPerPiece: computed(() => !!terms.data?.is_unit_price),
    /** None until it is certain. */
    sign: computed(() => {
      const known = terms.data === null ? order.data : terms.data
      return known ? money_unit(known.money_unit) : ''
    }),
    load: order.load,
    checkSuccess,
  })
}
