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
 * Loads the auction order whose `id` is in the screen's query, and its lot. Loads the order again whenever the screen
 * is shown, after each change that the user makes to the order, and when its deadline passes. `side`: whether this is
 * the buyer's screen or the seller's. The signed-in user may be the other party.
 */
export function useAuctionOrder(screen: Screen<{ id: string }>, side: Side) {
  const { id } = screen.query
  const order = useLoad(async () => {
    const response = id ? await syncClock(askAuctionOrder(id)) : { res: 's' as const }
    return response?.res === 's' && !response.data ? { res: 'f', msg: '订单不存在' } : response
  })
  const person = useSignedInUser()
  /**
   * Role of the user's company in this order: buyer, seller or neither. Can differ from `side`, which tells whose
   * screen this is.
   */
  const ownSide = computed(() => order.data && person.data && sideOf(order.data, person.data.id_company))

  // ---- The order's lot ----

  const ofLot = <T>(ask: (lot: number | string) => Promise<ApiResponse<T> | undefined>) =>
    useLoad(() => ask(order.data!.id_goods_revision), {
      dependsOn: () => order.data?.id_goods_revision,
      reportErrorTo: 'banner',
    })
  const lot = ofLot((lot) => askLot(lot, ORDER_REQUEST_OPTIONS))
  const pictures = ofLot((lot) => askPictures(lot, ORDER_REQUEST_OPTIONS))
  /**
   * Auction terms of the lot, such as its currency. `null` if the server refuses to return them; the currency sign then
   * comes from the order itself.
   */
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

  // ---- The deadline ----

  const timeLeft = ref(0)
  let stop = () => {}
  watch(
    () => [order.data, ownSide.value] as const,
    ([current, userSide]) => {
      stop()
      if (!current) return
      const { ltm_expired_at, state_flow } = current
      let ahead = ltm_expired_at > s_time()
      const tick = () => {
        timeLeft.value = Math.max(0, ltm_expired_at - s_time())
        if (timeLeft.value || !ahead) return
        ahead = false
        void order.load()
      }
      tick()
      if (STATES[state_flow]?.turn && userSide) stop = screen.every(1_000, tick)
    },
  )

  /**
   * Returns whether the server accepted a change of the order, such as its confirmation. First loads the order again,
   * even after a refusal, because the other side may have changed it. `showError` shows an error elsewhere than in the
   * banner.
   */
  async function checkSuccess(
    response: ApiResponse | undefined,
    showError?: (text: string) => unknown,
  ): Promise<boolean> {
    // Passes on only the text. Callers use `toast` as `showError`, and `toast` would take the second argument of `show`
    // for a duration.
    const done = screen.checkSuccess(response, showError && { show: (text) => showError(text) })
    await order.load()
    return done
  }

  return proxyRefs({
    id,
    side,
    order: computed(() => order.data ?? undefined),
    /** Props of the `Placeholder` that is shown while there is no order. */
    placeholder: computed(() => order.placeholder),
    lot: computed(() => lot.data ?? undefined),
    terms: computed(() => terms.data ?? undefined),
    picture: computed(() => pictures.data?.[0]?.url_pic ?? ''),
    /** All bids for the lot (`all`), and the bidder id of the user (`own`). */
    bids: computed(() => bids.data ?? undefined),
    ownSide: computed(() => ownSide.value || undefined),
    timeLeft,
    state: computed(() => order.data && STATES[order.data.state_flow]),
    /** True if the price is for one piece, not for the whole lot. */
    isPerPiece: computed(() => !!terms.data?.is_unit_price),
    /** Currency sign; empty until the currency is known. */
    sign: computed(() => {
      const known = terms.data === null ? order.data : terms.data
      return known ? money_unit(known.money_unit) : ''
    }),
    load: order.load,
    checkSuccess,
  })
}
