import { computed, type ComputedRef, proxyRefs, reactive, ref, shallowRef, watch } from 'vue'
import { money_unit } from '../../common/money'
import { s_time } from '../../common/time'
import { settings } from '../../settings'
import { useLoad } from '../../shell/load'
import { monotonicNow } from '../../shell/monotonic_clock'
import { refreshTopScreen, useScreen } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
import { store } from '../../shell/store'
import {
  askAuctionParameter,
  askBids,
  askDepositPaid,
  askDivisionName,
  askDraft,
  askGoodsCategories,
  askLot,
  askPictures,
  askSeller,
  askTerms,
  LOT_REQUEST_OPTIONS,
} from '../api'
import { isOver, type Phase, phaseAt, userTypeOf } from '../lot/phase'
import type { AuctionTerms, Bid } from '../lot/record'
import { syncClock } from '../lot/server_clock'
import { useSignedInUser } from '../lot/signed_in_user'
import { isUnsold } from '../lot/states'
import { currentPrice, insertBid, isAccepted, leadingBid, reuseRecords } from './bids'

/** After the end of an auction, the servers need this long to record the last bid and the order, in ms. */
const BOOKING_MS = 300

/** Makes sure that prices are numbers. If they were strings, 3850 + 50 would become a bid of 385050. */
const withNumericPrices = (terms: AuctionTerms): AuctionTerms => ({
  ...terms,
  money_start: Number(terms.money_start),
  money_step: Number(terms.money_step),
  amount_quantifier: terms.amount_quantifier || '个',
})

/**
 * Turns the refusal "not signed in" into a successful response with `false`, because a signed-out user has no deposit
 * and follows no lot. He is asked to sign in only when he taps something that needs it.
 */
export async function falseIfSignedOut<T>(
  request: Promise<ApiResponse<T> | undefined>,
): Promise<ApiResponse<T | false> | undefined> {
  const response = await request
  return response?.response_status === 'UN_LOGIN' ? { res: 's', data: false } : response
}

export type Auction = ReturnType<typeof useAuction>

/** Loads a lot with its bids whenever its screen is shown, and keeps its phase and remaining time up to date. */
export function useAuction(id: string, preview: boolean) {
  const screen = useScreen()

  // ---- Data from the servers, each loaded by a separate request ----

  const part = <T>(ask: () => Promise<ApiResponse<T> | undefined>, dependsOn?: () => unknown) =>
    useLoad(ask, { dependsOn, reportErrorTo: 'toast' })

  /**
   * The lot, and when it was requested. `requestedAt` is from `monotonicNow()`, because the servers' time may still be
   * unknown at that moment.
   */
  const record = useLoad(
    async () => {
      const requestedAt = monotonicNow()
      const response = await syncClock(preview ? askDraft(id, LOT_REQUEST_OPTIONS) : askLot(id, LOT_REQUEST_OPTIONS))
      return response && { ...response, data: response.data && { ...response.data, requestedAt } }
    },
    { onLoaded: ({ ltm_auction_end }) => moveEnd(ltm_auction_end) },
  )
  /** End of the auction. It can only be postponed, so earlier times from outdated responses are ignored. */
  const end = ref(0)
  const moveEnd = (to: number) => void (end.value = Math.max(end.value, Number(to)))
  const lot = computed(() => (record.data ? { ...record.data, ltm_auction_end: end.value } : undefined))

  /**
   * All bids that the socket has reported. `bids` combines them with the loaded list, but skips bids that were reported
   * before the list was requested, because the list already contains these.
   */
  const liveBids = shallowRef<Bid[]>([])
  const list = part(async () => {
    const [requestedAt, liveBefore] = [monotonicNow(), liveBids.value.length]
    const response = await syncClock(askBids(id, LOT_REQUEST_OPTIONS))
    isClockSet.value ||= !!response
    if (response?.res !== 's') return response && { ...response, data: undefined }
    const own = String(response.id_auction ?? '')
    return {
      ...response,
      data: { all: reuseRecords(response.data ?? [], bids.value ?? []), own, requestedAt, liveBefore },
    }
  })
  const bids: ComputedRef<Bid[] | undefined> = computed(() =>
    list.data ? liveBids.value.slice(list.data.liveBefore).reduce(insertBid, list.data.all) : undefined,
  )

  const terms = part(() => askTerms(id, LOT_REQUEST_OPTIONS))
  const pictures = part(() => askPictures(id, LOT_REQUEST_OPTIONS))
  const categories = part(() => askGoodsCategories(LOT_REQUEST_OPTIONS))
  const deposit = part(() => falseIfSignedOut(askDepositPaid(id, LOT_REQUEST_OPTIONS)))
  const seller = part(
    () => askSeller(record.data!.id_company, LOT_REQUEST_OPTIONS),
    () => record.data?.id_company,
  )
  const place = part(
    () => askDivisionName(record.data!.id_division, LOT_REQUEST_OPTIONS),
    () => record.data?.id_division,
  )
  const minutesOf = (parameter: string) => {
    const loaded = part(() => askAuctionParameter(parameter, LOT_REQUEST_OPTIONS))
    return computed(() => {
      const minutes = Number(loaded.data?.param_value)
      return isNaN(minutes) ? undefined : minutes
    })
  }
  const minutes = reactive({
    /** A bid in the last `late` minutes of an auction postpones its end by as many minutes. */
    late: minutesOf(settings.lateBidsParameter),
    /** Deposits close this many minutes before the auction starts. */
    stop: minutesOf(settings.depositStopParameter),
    /** The platform needs this many minutes to register a deposit after the bank transfer. */
    found: minutesOf(settings.depositFoundParameter),
  })
  const person = useSignedInUser()

  // With an expired session, the servers don't refuse the requests of this screen, but report no deposit and no bidder
  // number. So when the session changes, the screen discards "no user" and "no deposit", and loads everything again.
  watch(
    () => store.head.Cookie,
    () => {
      for (const part of [person, deposit]) part.data ||= undefined
      if (screen.state.shown) refreshTopScreen()
    },
  )

  /** Loads the lot or the bids again. Returns whether that worked. */
  async function reload(load: typeof record | typeof list): Promise<boolean> {
    await load.load()
    tick()
    return !load.error
  }
  const readLot = () => reload(record)
  const readBids = () => reload(list)

  // ---- Phase and countdown ----

  /**
   * Whether the servers' time is known. Until then no phase is shown, because a wrong phone clock could announce a
   * winner too early.
   */
  const isClockSet = ref(false)
  const now = ref(s_time())
  let stop = () => {}

  /** Updates the countdown, and again after each full second of the remaining time, so that it reaches 0 on time. */
  function tick(): void {
    stop()
    if (!screen.state.shown) return
    now.value = s_time()
    stop = screen.after(timeLeft.value > 0 ? (timeLeft.value % 1_000) + 1 : 1_000, tick)
  }

  const phase = computed<Phase>(() => {
    const at = isClockSet.value ? phaseAt(now.value, lot.value, minutes.stop) : -1
    if (at < 2 || preview) return at
    if (!bids.value) return -1
    if (isOver(lot.value!)) return 3
    // A late bid that this device missed may have won or postponed the end. So the auction counts as over only when the
    // lot and the bids have both been requested after its end.
    const loadedAt = Math.min(record.data!.requestedAt, list.data!.requestedAt) + s_time() - monotonicNow()
    return at === 3 && loadedAt >= end.value + BOOKING_MS ? 3 : 2
  })
  const timeLeft = computed(() => (phase.value < 2 ? (lot.value?.ltm_auction_start ?? 0) : end.value) - now.value)

  let settling = false
  watch(now, async () => {
    if (phase.value !== 2 || timeLeft.value > 0 || settling) return
    settling = true
    await screen.wait(BOOKING_MS)
    if (await readBids()) await readLot()
    settling = false
  })
  watch([lot, () => list.data], tick)
  screen.on('show', tick)
  screen.on('hide', () => stop())

  // ---- Values for the screen ----

  const ownBidderId = computed(() => list.data?.own ?? '')
  const isOwn = ({ id_auction }: Bid) => !!ownBidderId.value && String(id_auction) === ownBidderId.value
  const leader = computed(() => leadingBid(bids.value ?? []))
  const unsold = computed(() => phase.value === 3 && isUnsold(lot.value?.state_goods))
  const rules = computed(() => (terms.data ? withNumericPrices(terms.data) : undefined))

  return proxyRefs({
    id,
    preview,
    lot,
    /** Props for `placeholder.vue`, which the screen shows until the lot is loaded. */
    placeholder: computed(() => record.placeholder),
    terms: rules,
    bids,
    /** The user's bidder number in this auction. Empty if he has none, or if it isn't loaded yet. */
    ownBidderId,
    pictures: computed(() => pictures.data ?? []),
    categories: computed(() => categories.data ?? []),
    seller: computed(() => seller.data?.company_name ?? ''),
    place: computed(() => place.data ?? ''),
    person: computed(() => person.data),
    /** Whether the user's deposit is registered; undefined while that is unknown. */
    deposit: computed(() => (deposit.data === undefined ? undefined : !!deposit.data)),
    minutes,
    phase,
    timeLeft,
    leader,
    user_type: computed(() =>
      person.data === undefined || !lot.value ? undefined : userTypeOf(person.data, lot.value),
    ),
    /** Whether the user has the leading bid, or has won. */
    leads: computed(() => !!leader.value && isOwn(leader.value) && !unsold.value),
    /** Whether the auction ended without a winner. The bids don't show this: a withdrawn lot can have a leading bid. */
    unsold,
    /** The user's latest accepted bid. */
    ownBid: computed(() => bids.value?.find((bid) => isOwn(bid) && isAccepted(bid))),
    isOwn,
    price: computed(() => currentPrice(bids.value ?? [])),
    sign: computed(() => (rules.value ? money_unit(rules.value.money_unit) : '¥')),
    /** Suffix of prices per piece, such as " /个"; empty if the lot is sold as a whole. */
    unitSuffix: computed(() => (rules.value?.is_unit_price === 1 ? ` /${rules.value.amount_quantifier}` : '')),
    /** `requireUser` and `requireTerms` return the user and the terms for a tap, and load them first if necessary. */
    requireUser: person.requireData,
    requireTerms: terms.requireData,
    readLot,
    readBids,
    addBid: (bid: Bid) => void (liveBids.value = [...liveBids.value, bid]),
    moveEnd,
  })
}
