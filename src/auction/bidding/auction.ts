import { computed, type ComputedRef, proxyRefs, reactive, ref, shallowRef, watch } from 'vue'
import { money_unit } from '../../common/money'
import { s_time } from '../../common/time'
import { settings } from '../../settings'
import { useLoad } from '../../shell/load'
import { monotonicNow } from '../../shell/monotonic_clock'
import { useScreen } from '../../shell/navigation'
import type { ApiResponse } from '../../shell/server'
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

/** After the end: the last bid and the order are being booked. */
const BOOKING = 300

/** Prices are added to each other: as texts, 3850 and 50 would make a bid of 385050. */
const inFigures = (terms: AuctionTerms): AuctionTerms => ({
  ...terms,
  money_start: Number(terms.money_start),
  money_step: Number(terms.money_step),
  amount_quantifier: terms.amount_quantifier || '个',
})

/** Who hasn't signed in has none, and hears of it when he wants something. */
export async function falseIfSignedOut<T>(
  asking: Promise<ApiResponse<T> | undefined>,
): Promise<ApiResponse<T | false> | undefined> {
  const response = await asking
  return response?.response_status === 'UN_LOGIN' ? { res: 's', data: false } : response
}

export type Auction = ReturnType<typeof useAuction>

/** A lot with its bids, on the servers' clock. It is read anew whenever its screen comes to the front. */
export function useAuction(id: string, preview: boolean) {
  const screen = useScreen()

  // ---- What the servers know: each part comes by itself, and is asked for until it is there ----

  const part = <T>(ask: () => Promise<ApiResponse<T> | undefined>, dependsOn?: () => unknown) =>
    useLoad(ask, { dependsOn, reportErrorTo: 'toast' })

  /** With the moment at which it was asked for, by this device's clock: the servers' may not be known yet. */
  const record = useLoad(
    async () => {
      const asked = monotonicNow()
      const response = await syncClock(preview ? askDraft(id, LOT_REQUEST_OPTIONS) : askLot(id, LOT_REQUEST_OPTIONS))
      return response && { ...response, data: response.data && { ...response.data, asked } }
    },
    { onLoaded: ({ ltm_auction_end }) => moveEnd(ltm_auction_end) },
  )
  /** The end only ever moves on. */
  const end = ref(0)
  const moveEnd = (to: number) => void (end.value = Math.max(end.value, Number(to)))
  const lot = computed(() => (record.data ? { ...record.data, ltm_auction_end: end.value } : undefined))

  /** Bids that were heard of. A list that was asked for before one of them came doesn't know it yet. */
  const heard = shallowRef<Bid[]>([])
  const list = part(async () => {
    const [asked, known] = [monotonicNow(), heard.value.length]
    const response = await syncClock(askBids(id, LOT_REQUEST_OPTIONS))
    clocked.value ||= !!response
    if (response?.res !== 's') return response && { ...response, data: undefined }
    const own = String(response.id_auction ?? '')
    return { ...response, data: { all: reuseRecords(response.data ?? [], bids.value ?? []), own, asked, known } }
  })
  const bids: ComputedRef<Bid[] | undefined> = computed(() =>
    list.data ? heard.value.slice(list.data.known).reduce(insertBid, list.data.all) : undefined,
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
    const asked = part(() => askAuctionParameter(parameter, LOT_REQUEST_OPTIONS))
    return computed(() => {
      const minutes = Number(asked.data?.param_value)
      return isNaN(minutes) ? undefined : minutes
    })
  }
  /** How late a bid puts the end off, how long before the start deposits stop, how soon one is found. */
  const minutes = reactive({
    late: minutesOf(settings.lateBidsParameter),
    stop: minutesOf(settings.depositStopParameter),
    found: minutesOf(settings.depositFoundParameter),
  })
  const person = useSignedInUser()

  /** Reads it anew. Gives whether an answer came. */
  async function again(load: typeof record | typeof list): Promise<boolean> {
    await load.load()
    tick()
    return !load.error
  }
  const readLot = () => again(record)
  const readBids = () => again(list)

  // ---- The clock ----

  /** The bids bring the servers' time. Before that, a device whose clock is wrong would name a winner too early. */
  const clocked = ref(false)
  const now = ref(s_time())
  let stop = () => {}

  /** At every whole second that is left, so that the last one ends in time. */
  function tick(): void {
    stop()
    if (!screen.state.shown) return
    now.value = s_time()
    stop = screen.after(timeLeft.value > 0 ? (timeLeft.value % 1_000) + 1 : 1_000, tick)
  }

  const phase = computed<Phase>(() => {
    const at = clocked.value ? phaseAt(now.value, lot.value, minutes.stop) : -1
    if (at < 2 || preview) return at
    if (!bids.value) return -1
    if (isOver(lot.value!)) return 3
    // A late bid that nobody heard of may have put the end off, or won: it is over when both, read after it, say so too.
    const read = Math.min(record.data!.asked, list.data!.asked) + s_time() - monotonicNow()
    return at === 3 && read >= end.value + BOOKING ? 3 : 2
  })
  const timeLeft = computed(() => (phase.value < 2 ? (lot.value?.ltm_auction_start ?? 0) : end.value) - now.value)

  let settling = false
  watch(now, async () => {
    if (phase.value !== 2 || timeLeft.value > 0 || settling) return
    settling = true
    await screen.wait(BOOKING)
    if (await readBids()) await readLot()
    settling = false
  })
  watch([lot, () => list.data], tick)
  screen.on('show', tick)
  screen.on('hide', () => stop())

  // ---- What follows from it ----

  const ownBidderId = computed(() => list.data?.own ?? '')
  const isOwn = ({ id_auction }: Bid) => !!ownBidderId.value && String(id_auction) === ownBidderId.value
  const leader = computed(() => leadingBid(bids.value ?? []))
  const unsold = computed(() => phase.value === 3 && isUnsold(lot.value?.state_goods))
  const rules = computed(() => (terms.data ? inFigures(terms.data) : undefined))

  return proxyRefs({
    id,
    preview,
    lot,
    /** `placeholder.vue` with this stands in its place. */
    placeholder: computed(() => record.placeholder),
    terms: rules,
    bids,
    /** The number under which the user bids, once he has one. */
    ownBidderId,
    pictures: computed(() => pictures.data ?? []),
    categories: computed(() => categories.data ?? []),
    seller: computed(() => seller.data?.company_name ?? ''),
    place: computed(() => place.data ?? ''),
    person: computed(() => person.data),
    /** Whether the user's is registered, once that is known. */
    deposit: computed(() => (deposit.data === undefined ? undefined : !!deposit.data)),
    minutes,
    phase,
    timeLeft,
    leader,
    user_type: computed(() =>
      person.data === undefined || !lot.value ? undefined : userTypeOf(person.data, lot.value),
    ),
    /** The user leads, or has won. */
    leads: computed(() => !!leader.value && isOwn(leader.value) && !unsold.value),
    /** Nobody has won, though somebody may have led when it was withdrawn. */
    unsold,
    /** His latest bid that was accepted. */
    ownBid: computed(() => bids.value?.find((bid) => isOwn(bid) && isAccepted(bid))),
    isOwn,
    price: computed(() => currentPrice(bids.value ?? [])),
    sign: computed(() => (rules.value ? money_unit(rules.value.money_unit) : '¥')),
    /** Behind every price of one piece. */
    unitSuffix: computed(() => (rules.value?.is_unit_price === 1 ? ` /${rules.value.amount_quantifier}` : '')),
    /** For taps that can't do without them. */
    requireUser: person.requireData,
    requireTerms: terms.requireData,
    readLot,
    readBids,
    addBid: (bid: Bid) => void (heard.value = [...heard.value, bid]),
    moveEnd,
  })
}
