import { computed, proxyRefs, ref, shallowRef } from 'vue'
import { money_unit } from '../../common/money'
import { s_time } from '../../common/time'
import { LOST, type Screen } from '../../shell/navigation'
import { type Answer, listOf, server } from '../../shell/server'
import { store } from '../../shell/store'
import { askUser, idOf, unknown } from '../../shell/who'
import { askAuctionOrder, FORM } from '../api'
import { setClock } from '../lot/clock'
import type { Bid, Lot, Terms } from '../lot/record'
import type { AuctionOrder } from './record'
import { type Side, sideOf, STATES } from './states'

const RETRY = 3_000

interface Picture {
  url_pic: string
}

export type Trade = ReturnType<typeof useAuctionOrder>

/**
 * The order that a screen is about, from `id` in its query, with its lot. `side` is whom the screen serves; who is here
 * may be the other one. It is read whenever the screen shows, after each step, and once when a deadline passes.
 */
export function useAuctionOrder(screen: Screen<{ id: string }>, side: Side) {
  const { id } = screen.query

  const order = shallowRef<AuctionOrder>()
  /** Why there is none. */
  const failed = ref<string>()
  const lot = shallowRef<Lot>()
  const terms = shallowRef<Terms>()
  /** They are kept from the user: the order's own currency holds. */
  const termless = ref(false)
  const picture = ref('')
  /** With the number under which the user has bid. */
  const bids = shallowRef<{ all: Bid[]; own: string }>()
  /** On which side the user's company really stands. */
  const own = ref<Side>()

  /** Of several readings the last one counts; each of them ends, for a tap may wait for it. */
  let turn = 0
  async function init_get_order(): Promise<void> {
    if (!id) return void (failed.value = '订单不存在')
    const [mine, sent] = [++turn, Date.now()]
    failed.value = undefined
    const user = askUser()
    const answer = await askAuctionOrder(id)
    setClock(answer?.server_time, sent)
    const person = await user
    if (mine !== turn) return
    if (answer?.res !== 's' || !answer.data) {
      // What stands on the screen stays there.
      if (!order.value) failed.value = answer?.msg || LOST
      else if (answer?.res === 'f') screen.banner(answer.msg)
      else screen.after(RETRY, () => screen.state.shown && init_get_order())
      return
    }
    order.value = answer.data
    own.value = sideOf(answer.data, idOf(store.user.id_company)) ?? own.value
    if (person === unknown && !own.value) screen.after(RETRY, () => screen.state.shown && init_get_order())
    awaitDeadline(answer.data)
    void readLot(answer.data.id_goods_revision)
  }

  function readLot(lot_id: AuctionOrder['id_goods_revision']): void {
    void surely<Lot>(`/anon/goods/getgoods/${lot_id}`, (data) => (lot.value = data))
    void surely<Picture[]>(`/anon/goods/pics/${lot_id}`, (data) => (picture.value = listOf(data)[0]?.url_pic ?? ''))
    void surely<Terms>(
      `/anon/goods/auction/get/pros/${lot_id}`,
      (data) => (terms.value = data),
      () => (termless.value = true),
    )
    if (bids.value) return // none come any more
    void surely<Bid[], { id_auction?: string }>(
      `/anon/goods/auction/competitive/detail/${lot_id}`,
      (data, { id_auction = '' }) => (bids.value = { all: listOf(data), own: String(id_auction) }),
    )
  }

  /** Without an answer, a price would have no currency: it is asked for again as long as the screen is in front. */
  async function surely<T, More = object>(
    path: string,
    file: (data: T, answer: More) => void,
    refused = () => {},
  ): Promise<void> {
    const answer = await server.get<T, More>(path, {}, FORM)
    if (answer?.res === 's' && answer.data) file(answer.data, answer)
    else if (answer?.res === 'f') {
      screen.banner(answer.msg)
      refused()
    } else if (!answer && screen.state.shown) screen.after(RETRY, () => void surely(path, file, refused))
  }

  // ---- Until when ----

  const left = ref(0)
  let stop = () => {}
  function awaitDeadline({ ltm_expired_at, state_flow }: AuctionOrder): void {
    stop()
    let ahead = ltm_expired_at > s_time()
    const tick = () => {
      left.value = Math.max(0, ltm_expired_at - s_time())
      if (left.value || !ahead) return
      ahead = false
      void init_get_order()
    }
    tick()
    if (STATES[state_flow]?.turn && own.value) stop = screen.every(1_000, tick)
  }

  screen.on('show', init_get_order)

  /**
   * Whether the server took a step. The order is read again in any case: perhaps the other side has been quicker, or an
   * answer got lost. Until that is there, the tap is not over.
   */
  async function took(answer: Answer | undefined, say?: (text: string) => unknown): Promise<boolean> {
    const done = screen.took(answer, say && { say: (text) => say(text) }) // `toast` would take the way for its time
    await init_get_order()
    return done
  }

  return proxyRefs({
    id,
    side,
    order,
    failed,
    lot,
    terms,
    picture,
    bids,
    own,
    left,
    state: computed(() => STATES[Number(order.value?.state_flow)]),
    /** Sold by the piece. */
    per: computed(() => Number(terms.value?.is_unit_price) > 0),
    /** None until it is certain. */
    sign: computed(() => {
      const code = terms.value?.money_unit ?? (termless.value ? order.value?.money_unit : undefined)
      return code === undefined ? '' : money_unit(code)
    }),
    load: init_get_order,
    took,
  })
}
