import { computed, proxyRefs, ref, shallowReactive, shallowRef, watch } from 'vue'
import { money_unit } from '../../common/money'
import { s_time } from '../../common/time'
import type { Category } from '../../trade/listing/category'
import { settings } from '../../settings'
import { useScreen } from '../../shell/navigation'
import { toast } from '../../shell/over'
import { type Answer, type HeaderSet, listOf, server } from '../../shell/server'
import { askUser, type Known, type Person, unknown } from '../../shell/who'
import { setClock } from '../lot/clock'
import { type Phase, phaseAt, userTypeOf } from '../lot/phase'
import type { Bid, Lot, Terms } from '../lot/record'
import { accepted, currentPrice, leaderOf, sameRecords, withBid } from './bids'

const RETRY = 3_000
/** After the end: the last bid and the order are being booked. */
const BOOKING = 300
/** How late a bid puts the end off, how long before the start deposits stop, how soon one is found; all in minutes. */
const PARAMETERS = { late: settings.lateBids, stop: settings.depositStop, found: settings.depositFound }

/** Prices are added to each other: as texts, 3850 and 50 would make a bid of 385050. */
const inFigures = (terms: Terms): Terms => ({
  ...terms,
  money_start: Number(terms.money_start),
  money_step: Number(terms.money_step),
  is_unit_price: Number(terms.is_unit_price),
  amount_quantifier: terms.amount_quantifier || '个',
})

interface Asked {
  /** Tells what the servers have against it. */
  say?: (text: string, status?: string) => unknown
  header?: HeaderSet
}

export type Auction = ReturnType<typeof useAuction>

/** A lot with its bids, on the servers' clock. It is read anew whenever its screen comes to the front. */
export function useAuction(id: string, preview: boolean) {
  const screen = useScreen()
  const lot = shallowRef<Lot>()
  const terms = shallowRef<Terms>()
  const bids = shallowRef<Bid[]>()
  /** The number under which the user bids, once he has one. */
  const own = ref('')
  const pictures = shallowRef<{ index: number; url_pic: string }[]>([])
  const categories = shallowRef<Category[]>([])
  const seller = ref('')
  const place = ref('')
  const person = shallowRef<Known<Person | null>>(unknown)
  const deposit = ref<boolean>()
  const minutes = shallowReactive<{ [name in keyof typeof PARAMETERS]?: number }>({})
  /** Why the lot can't be shown. */
  const fault = ref<string>()

  // ---- What the servers know ----

  /** Counts how often the screen came to the front: what was asked for before that is not filed any more. */
  let turn = 0

  /**
   * On another lot's screen it would be taken for that one's. Who hasn't signed in hears of it when he wants something.
   */
  const tell = (text: string, status?: string): unknown => screen.state.shown && status !== 'UN_LOGIN' && toast(text)

  async function read<T>(
    path: string,
    file: (data: T | null | undefined, answer: Answer<T>) => void,
    { say = tell, header = 'ajax' }: Asked = {},
  ): Promise<boolean> {
    const [mine, sent] = [turn, Date.now()]
    const answer = await server.get<T>(path, {}, { header })
    if (mine !== turn || !answer) return false
    setClock(answer.server_time, sent)
    if (answer.res === 's') file(answer.data, answer)
    else say(answer.message || answer.msg || '', answer.response_status)
    return true
  }

  /** What got no answer is asked for again, as long as the screen is in front. */
  async function surely<T>(path: string, file: (data: T | null | undefined) => void, how?: Asked): Promise<void> {
    const mine = turn
    while (!(await read(path, file, how)) && mine === turn && screen.state.shown) await screen.wait(RETRY)
  }

  /** When the record and the bids that hold were asked for, by this device's clock: the servers' may not be known yet. */
  const asked = shallowReactive({ lot: 0, bids: 0 })

  async function readLot(): Promise<boolean> {
    const at = Date.now()
    const answered = await read<Lot>(
      preview ? `/goods/getdraft/${id}` : `/anon/goods/getgoods/${id}`,
      (data) => {
        if (!data) return
        lot.value = { ...data, ltm_auction_end: Math.max(data.ltm_auction_end, lot.value?.ltm_auction_end ?? 0) }
        asked.lot = at
        fault.value = undefined
      },
      { say: (why) => (lot.value ? tell(why) : (fault.value = why)) },
    )
    tick()
    return answered
  }

  /** Bids that were heard of. A list that was asked for before one of them came doesn't know it yet. */
  const heard: Bid[] = []

  async function readBids(): Promise<boolean> {
    const [at, known] = [Date.now(), heard.length]
    const answered = await read<Bid[]>(`/anon/goods/auction/competitive/detail/${id}`, (data, answer) => {
      bids.value = sameRecords(heard.slice(known).reduce(withBid, listOf(data)), bids.value ?? [])
      asked.bids = at
      own.value = String((answer as { id_auction?: string }).id_auction ?? '')
    })
    timed.value ||= answered
    tick()
    return answered
  }

  function addBid(bid: Bid): void {
    heard.push(bid)
    bids.value = withBid(bids.value ?? [], bid)
  }

  /** The end only ever moves on. */
  function moveEnd(ltm_auction_end: number): void {
    if (lot.value && ltm_auction_end > lot.value.ltm_auction_end) lot.value = { ...lot.value, ltm_auction_end }
  }

  async function readPerson(): Promise<void> {
    const mine = turn
    const answer = await askUser()
    if (mine !== turn) return
    if (answer !== unknown) person.value = answer
    else screen.after(RETRY, () => mine === turn && screen.state.shown && readPerson())
  }

  async function load(): Promise<void> {
    const mine = ++turn
    fault.value = undefined
    void readPerson()
    void surely<typeof pictures.value>(`/anon/goods/pics/${id}`, (data) => (pictures.value = listOf(data)))
    void surely<Category[]>('/anon/goods/categorys', (data) => (categories.value = listOf(data)))
    void surely<Terms>(`/anon/goods/auction/get/pros/${id}`, (data) => data && (terms.value = inFigures(data)))
    void surely(`/buyers/deposit/info/${id}`, (data) => (deposit.value = !!data))
    for (const [name, parameter] of Object.entries(PARAMETERS))
      void surely<{ param_value: string }>(`/anon/goods/auction/bizparam/${parameter}`, (data) => {
        if (data) minutes[name as keyof typeof PARAMETERS] = Number(data.param_value)
      })

    while (!(await Promise.all([readLot(), readBids()])).every(Boolean)) {
      if (mine !== turn) return
      if (!lot.value) fault.value ??= ''
      if (!screen.state.shown) return
      await screen.wait(RETRY)
    }
    if (mine !== turn) return
    if (!lot.value) return void (fault.value ??= '')
    const { id_company, id_division } = lot.value
    void surely<{ company_name: string }>(
      `/anon/company/get/info/${id_company}`,
      (data) => (seller.value = data?.company_name ?? ''),
    )
    void surely<string>(`/anon/user/get/division/${id_division}`, (data) => (place.value = data ?? ''))
  }

  // ---- The clock ----

  /** The bids bring the servers' time. Before that, a device whose clock is wrong would name a winner too early. */
  const timed = ref(false)
  const now = ref(s_time())
  let stop = () => {}

  /** At every whole second that is left, so that the last one ends in time. */
  function tick(): void {
    stop()
    if (!screen.state.shown) return
    now.value = s_time()
    stop = screen.after(left.value > 0 ? (left.value % 1_000) + 1 : 1_000, tick)
  }

  const phase = computed<Phase>(() => {
    const at = timed.value ? phaseAt(now.value, lot.value, minutes.stop) : -1
    if (at < 2 || preview) return at
    if (!bids.value) return -1
    // A late bid that nobody heard of may have put the end off, or won: it is over when both, read after it, say so too.
    const read = Math.min(asked.lot, asked.bids) + s_time() - Date.now()
    return at === 3 && read >= lot.value!.ltm_auction_end + BOOKING ? 3 : 2
  })
  const left = computed(() => {
    const { ltm_auction_start = 0, ltm_auction_end = 0 } = lot.value ?? {}
    return (phase.value < 2 ? ltm_auction_start : ltm_auction_end) - now.value
  })

  let settling = false
  watch(now, async () => {
    if (phase.value !== 2 || left.value > 0 || settling) return
    settling = true
    await screen.wait(BOOKING)
    if (await readBids()) await readLot()
    settling = false
  })

  screen.on('show', () => {
    void load()
    tick()
  })
  screen.on('hide', () => stop())

  // ---- What follows from it ----

  const isOwn = ({ id_auction }: Bid) => !!own.value && String(id_auction) === own.value
  const leader = computed(() => leaderOf(bids.value ?? []))
  const user_type = computed(() =>
    person.value === unknown || !lot.value ? undefined : userTypeOf(person.value, lot.value),
  )

  return proxyRefs({
    id,
    preview,
    lot,
    terms,
    bids,
    own,
    pictures,
    categories,
    seller,
    place,
    person,
    deposit,
    minutes,
    fault,
    phase,
    left,
    leader,
    user_type,
    /** The user leads, or has won. */
    leads: computed(() => !!leader.value && isOwn(leader.value)),
    /** His latest bid that was accepted. */
    mine: computed(() => bids.value?.find((bid) => isOwn(bid) && accepted(bid))),
    isOwn,
    price: computed(() => currentPrice(bids.value ?? [])),
    sign: computed(() => (terms.value ? money_unit(terms.value.money_unit) : '¥')),
    /** Behind every price of one piece. */
    per: computed(() => (Number(terms.value?.is_unit_price) === 1 ? ` /${terms.value!.amount_quantifier}` : '')),
    load,
    surely,
    readLot,
    readBids,
    addBid,
    moveEnd,
  })
}
