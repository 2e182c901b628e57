import { screens } from './navigation'
import { remembered } from './remembered'
import { type Answer, insist, reasonOf, type Request, type Sending } from './server'
import { sessionTurn } from './store'

/**
 * What becomes of a change whose answer got lost. Three laws keep what the app says of it true:
 *
 * 1. It has succeeded when its answer says so, or when the very thing was found.
 * 2. "Not there" means "never arrived" only once it can't be on its way any more.
 * 3. What nobody can tell goes out again with the next tap; where it costs money, its user decides.
 */

/** For `arrived`: it has looked, and is sure that nothing has happened. */
export const NOT_ARRIVED = Symbol('not arrived')

/**
 * For a change that is proved only by what stood there before it: while that can't be read, nothing goes out, for nobody could
 * tell afterwards what has become of it.
 */
export const UNSENT: Answer<never> = { res: 'f', msg: reasonOf(undefined) }

/** For `arrived`: one like it is there, and nobody can tell whose that is. */
const PERHAPS = Symbol('perhaps')

/** What a look tells about a change: what has come of it, or false, and nothing as long as that can't be known. */
type Found<A extends Answer> =
  false | undefined | typeof NOT_ARRIVED | typeof PERHAPS | (unknown extends A['data'] ? unknown : A['data'])
const isAbsent = (found: unknown) => found === false || found === NOT_ARRIVED
const isThere = (found: unknown) => !!found && found !== NOT_ARRIVED && found !== PERHAPS

/** For `arrived`: what an answer tells. A refused or a lost one tells nothing. */
export const tells = <T, Told>(answer: Answer<T> | undefined, told: (data: T | undefined) => Told): Told | undefined =>
  answer?.res === 's' ? told(answer.data) : undefined

interface Trying {
  /** What makes it the same change, in full, where its address or its body is another one at each try. */
  same?: string
  /** For what costs money: asks its user whether it shall go out again though nobody can tell. */
  anew?: () => Promise<boolean>
}

/** A change of which nobody knows whether it has arrived. */
interface Unclear {
  /** It costs money: it stays until that is settled. */
  paid: boolean
  /** The page from which it has gone out, and which sees its end. */
  page: number
  /** Its connection broke on a sound line: the servers may still be at work on it. */
  broken?: boolean
  /** What stood there before the first try, for `arrived`. */
  before?: unknown
  /** The list to which it adds a record; `before` holds the ids there that are no proof of it. */
  list?: string
}
const PAGE = Math.random()
const unclear = () => remembered<Unclear>('unclear', ({ paid }) => !paid)

/** So long a change can be on its way whose page has gone. */
export const ON_ITS_WAY = 20_000
/** So long nothing is sent again while nobody can tell; and so long a new record can be taken for the one that was sent. */
const PATIENCE = 180_000
interface Aged {
  since: number
}
const isWithin = (ms: number, { since }: Aged) => Math.abs(Date.now() - since) < ms

/** By which the same change is known again. What somebody has written is not kept on the device. */
function markOf({ method, url, body }: Request, same?: string): string {
  const parts = (form: FormData) => [...form.values()].map((one) => (one instanceof File ? [one.name, one.size] : one))
  const text = body instanceof FormData ? parts(body).join() : body
  let mark = 0
  for (const letter of same ?? `${method} ${url} ${text}`) mark = Math.imul(mark ^ letter.codePointAt(0)!, 16_777_619)
  return `#${mark}`
}

/** Changes on their way, perhaps of a screen that has been left. */
const running = new Map<string, Promise<unknown>>()

/**
 * A change, or what has become of it. When no answer came, it may have happened all the same: then `arrived` looks at what
 * it changes, and whoever sent it gets the answer that was lost, with what was found as its data.
 *
 *     export const sendGoods = (id: string) =>
 *       orArrived(server.post('/icorder/send/goods', { id_order: id }), orderSays('seller', id, hasBeen('shipped')))
 *
 * As long as nobody knows, the same change isn't sent again: whoever tries it anew, also after the end of the app, has
 * `arrived` look first. It can compare with `before`, which is remembered from the first try. Who can want the same twice is
 * told when it was the `earlier` one that has arrived.
 */
export const orArrived = <A extends Answer, Before>(
  sending: Sending<A>,
  arrived: (before: Before) => Promise<Found<A>>,
  before?: Before,
  trying: Trying = {},
): Promise<A | undefined> => attempt(sending, arrived, { ...trying, before })

interface Row {
  id: number | string
}
interface Adding<One extends Row> {
  /** Names the list for all that add to it: their records can look alike. */
  list: string
  /** What stood there before; nothing when nobody has read it. */
  before: Row[] | null | undefined
  ask: () => Promise<One[] | null | undefined>
  /** Whether a record bears what was sent; nothing when that can't be read. */
  isIt: (one: One) => boolean | undefined | Promise<boolean | undefined>
}

/** The same for a change that adds a record to a list: it is found by what it bears, and by not having stood there before. */
export const orAdded = <A extends Answer, One extends Row>(
  sending: Sending<A>,
  { list, before, ask, isIt }: Adding<One>,
  trying: Trying = {},
): Promise<A | undefined> =>
  attempt(
    sending,
    async (known?: string[]) => {
      const rows = await ask()
      for (const one of rows ?? []) {
        if (known?.includes(String(one.id))) continue
        const is = await isIt(one)
        if (is !== false) return is && (known ? (one as Found<A>) : PERHAPS)
      }
      return rows && false
    },
    { ...trying, list, before: before?.map(({ id }) => String(id)) },
  )

async function attempt<A extends Answer, Before>(
  sending: Sending<A>,
  arrived: (before: Before) => Promise<Found<A>>,
  { same, anew, list, before }: Trying & Pick<Unclear, 'list' | 'before'>,
): Promise<A | undefined> {
  const [turn, place] = [sessionTurn(), screens.top()]
  const { request } = sending
  const memory = unclear()
  const mark = markOf(request, same)
  const first = memory.get(mark)
  const keep = (broken = false) => memory.keep(mark, { paid: !!anew, page: PAGE, broken, list, before })
  /** Nobody looks for it in another session. */
  const look = async () =>
    turn === sessionTurn() ? insist(() => arrived(memory.get(mark)?.before as Before)) : undefined
  /** Whether another one can have made the record that is looked for. */
  const isRival = (one: Unclear & Aged) => !!list && one.list === list && isWithin(PATIENCE, one)

  let found: Found<A>
  let held = false
  /** Whether it may go out once more. */
  async function may(first: Unclear & Aged): Promise<boolean> {
    await running.get(mark)
    const isFresh = () => isWithin(ON_ITS_WAY, first)
    // What it compared with had other forms in older versions of the app, which knew of no page.
    found = first.page ? await look() : PERHAPS
    while (isAbsent(found) && (list || anew) && first.page !== PAGE && isFresh()) {
      await new Promise((done) => setTimeout(done, 1_500))
      found = await look()
    }

    const isOld = !isWithin(PATIENCE, first)
    // A record that is only new can be another's: after minutes, or while one more is looked for there.
    if (list && isThere(found) && (isOld || memory.all(mark).some(isRival))) found = PERHAPS
    const isOpen = found === undefined ? isOld : found === PERHAPS || (isAbsent(found) && first.broken && isFresh())
    held = isOpen ? !!anew && !(await anew()) : !isAbsent(found)
    held ||= turn !== sessionTurn() || place !== screens.top() // who has left sends nothing any more
    if (!held) keep()
    return !held
  }
  if (first) request.may = may(first)
  else keep()
  running.set(mark, sending)
  const answer = await sending
  if (running.get(mark) === sending) running.delete(mark)

  // An answer that doesn't say how it went is none, and a second try can be refused because the first has succeeded.
  const isClear = answer?.res === 's' || (!!answer?.res && !first)
  if (!isClear && !held) found = await look()
  if (!isClear && !isThere(found)) {
    if (anew && !held && !answer && isAbsent(found)) keep(true)
    return answer?.res ? answer : found === NOT_ARRIVED ? (UNSENT as Answer as A) : undefined
  }
  if (answer?.res !== 'f' || !isClear) await disown()
  memory.forget(mark)
  return isClear ? answer : ({ res: 's', data: found, ...((held || answer?.res) && { earlier: true }) } as unknown as A)

  /** No other one that is still unclear takes the record of this one for its own. */
  async function disown(): Promise<void> {
    if (!memory.all(mark).some(isRival)) return
    const { id } = ((isClear ? await look() : found) || {}) as Partial<Row>
    const known = (ids: unknown) => (id === undefined ? undefined : ids && [...(ids as string[]), String(id)])
    memory.change((one) => (isRival(one) ? { ...one, before: known(one.before) } : one))
  }
}
