import { screens } from './navigation'
import { type ApiResponse, errorTextOf, listOf, type OutgoingRequest, type PendingResponse, retryOnce } from './server'
import { sessionNumber } from './store'
import { userStorage } from './user_storage'

/**
 * What becomes of a change whose answer got lost. Three laws keep what the app says of it true:
 *
 * 1. It has succeeded when its answer says so, or when the very thing was found.
 * 2. What isn't there goes out again with the next tap. Where it costs money, its user decides as long as it can still be on
 *    its way: for three minutes.
 * 3. While nobody can look, it doesn't go out again for three minutes. After that, or when what is there can be anybody's, it
 *    does with the next tap; where it costs money, its user decides.
 */

/** For `arrived`: it has looked, and is sure that nothing has happened. */
export const NOT_APPLIED = Symbol('not arrived')

/**
 * For a change that is proved only by what stood there before it: while that can't be read, nothing goes out, for nobody could
 * tell afterwards what has become of it.
 */
export const NOT_SENT: ApiResponse<never> = { res: 'f', msg: errorTextOf(undefined) }

/** For `arrived`: one like it is there, and nobody can tell whose that is. */
const PERHAPS = Symbol('perhaps')

/** What a look tells about a change: what has come of it, or false, and nothing as long as that can't be known. */
type Found<A extends ApiResponse> =
  false | undefined | typeof NOT_APPLIED | typeof PERHAPS | (unknown extends A['data'] ? unknown : A['data'])
const isAbsent = (found: unknown) => found === false || found === NOT_APPLIED
const isThere = (found: unknown) => !!found && found !== NOT_APPLIED && found !== PERHAPS

/** For `arrived`: what an answer tells. A refused or a lost one tells nothing. */
export const mapIfSuccess = <T, Told>(
  response: ApiResponse<T> | undefined,
  told: (data: T | undefined) => Told,
): Told | undefined => (response?.res === 's' ? told(response.data) : undefined)

/** An answer that made no sense to who reads it tells nothing. */
const sensible = <T>(reading: Promise<T>): Promise<T | undefined> => reading.catch((error) => void console.error(error))

/** For `verifyAddedIfLost`: the records within an answer. */
export async function extractRows<T, One>(
  asked: Promise<ApiResponse<T> | undefined>,
  rows: (data: T | undefined) => One[] | null | undefined,
): Promise<ApiResponse<NonNullable<One>[]> | undefined> {
  const response = await asked
  return response && { ...response, data: mapIfSuccess(response, (data) => listOf(rows(data))) }
}

interface Trying {
  /** What makes it the same change, in full, where its address or its body is another one at each try. */
  changeKey?: string
  /** For what costs money: asks its user whether it shall go out again though nobody can tell. */
  confirmResend?: () => Promise<boolean>
}

/** A change of which nobody knows whether it has arrived. */
interface Unclear {
  /** It costs nothing, and is forgotten after a day. What costs money stays until that is settled. */
  free: boolean
  /** The page from which it has gone out, and which sees its end. */
  page: number
  /** What stood there before it went out, for `arrived`. */
  before?: unknown
  /** The same for all that add records which can't be told from its own. */
  alike?: string
}
interface Aged {
  since: number
}
const PAGE = Math.random()
const unclear = () => userStorage<Unclear>('unclear', ({ free }) => free)

/** For how many more milliseconds what has gone out can be on its way though its page has gone. */
export const msStillInFlight = ({ since }: Aged, now = Date.now()): number =>
  Math.max(0, 20_000 - Math.abs(now - since))
/** So long nothing is sent again while nobody can tell; and so long a new record can be taken for the one that was sent. */
const isRecent = ({ since }: Aged) => Math.abs(Date.now() - since) < 180_000

/** What somebody has written is not kept on the device. */
function markOf(text: string): string {
  let mark = 0
  for (const letter of text) mark = Math.imul(mark ^ letter.codePointAt(0)!, 16_777_619)
  return `#${mark}`
}
/** By which the same change is known again. */
function textOf({ method, url, body }: OutgoingRequest): string {
  const parts = (form: FormData) => [...form.values()].map((one) => (one instanceof File ? [one.name, one.size] : one))
  return `${method} ${url} ${body instanceof FormData ? parts(body).join() : body}`
}

/** The requests of changes that have not ended yet, perhaps of a screen that has been left. */
const requests = new Map<string, Promise<ApiResponse | undefined>>()

/**
 * A change, or what has become of it. When no answer came, it may have happened all the same: then `arrived` looks at what
 * it changes, and whoever sent it gets the answer that was lost, with what was found as its data.
 *
 *     export const sendGoods = (id: string) =>
 *       verifyIfLost(server.post('/icorder/send/goods', { id_order: id }), makeOrderCheck('seller', id, hasReached('shipped')))
 *
 * Whoever tries the same change anew, also after the end of the app, has `arrived` look first. It can compare with `before`,
 * which is remembered from the first try. Who can want the same twice is told by `fromEarlierTry` when it was an earlier one that has arrived.
 */
export const verifyIfLost = <A extends ApiResponse, Before>(
  sending: PendingResponse<A>,
  arrived: (before: Before) => Promise<Found<A>>,
  before?: Before,
  trying: Trying = {},
): Promise<A | undefined> => attempt(sending, arrived, async () => ({ before }), trying)

interface Row {
  id: number | string
}
interface Adding<One extends Row> {
  /** The list, and what `matches` compares: others that say the same could have made the record that is found. */
  duplicateKey: string
  /** What stood there before, where its screen knows that. Otherwise it is read first, and nothing goes out without it. */
  rowsBefore?: Row[] | null
  ask: () => Promise<ApiResponse<One[]> | undefined>
  /** Whether a record bears what was sent; nothing when that can't be read. */
  matches: (one: One) => boolean | undefined | Promise<boolean | undefined>
}

/** The same for a change that adds a record to a list: it is found by what it bears, and by not having stood there before. */
export function verifyAddedIfLost<A extends ApiResponse, One extends Row>(
  sending: PendingResponse<A>,
  { duplicateKey, rowsBefore, ask, matches }: Adding<One>,
  trying: Trying = {},
): Promise<A | undefined> {
  const idsOf = (rows: Row[] | null | undefined) => rows?.map(({ id }) => String(id))
  async function stood() {
    const there = rowsBefore ? { data: rowsBefore } : await retryOnce(() => sensible(ask()))
    return there && { before: idsOf(there.data) }
  }
  async function arrived(known?: string[]) {
    const rows = (await ask())?.data
    for (const one of rows ?? []) {
      if (known?.includes(String(one.id))) continue
      const is = await matches(one)
      if (is !== false) return is && (known ? (one as Found<A>) : PERHAPS)
    }
    return rows && false
  }
  return attempt(sending, arrived, stood, trying, markOf(duplicateKey))
}

async function attempt<A extends ApiResponse, Before>(
  sending: PendingResponse<A>,
  arrived: (before: Before) => Promise<Found<A>>,
  stood: () => Promise<{ before?: Before } | undefined>,
  { changeKey, confirmResend }: Trying,
  alike?: string,
): Promise<A | undefined> {
  const [turn, place] = [sessionNumber(), screens.top()]
  const memory = unclear()
  const mark = markOf(changeKey ?? textOf(sending.request))
  const [first, former] = [memory.get(mark), requests.get(mark)]
  /** Sent twice, it would happen twice. */
  const adds = !!alike || !!confirmResend

  let release!: (goes: boolean) => void
  sending.request.allowed = new Promise((done) => (release = done))
  requests.set(mark, sending)
  void sending.then(() => requests.get(mark) === sending && requests.delete(mark))
  try {
    return await settle()
  } finally {
    release(false) // what hasn't gone out by now never does
    await sending // and what became of it is told after the one that has
  }

  async function settle(): Promise<A | undefined> {
    const ended = await former
    if (adds && ended?.res === 's') return instead((ended.data ?? true) as Found<A>, true)
    const past = first ? await lookBack(first) : NOT_APPLIED
    const there = isAbsent(past) && (await stood())
    // What costs money ends with its user's leaving, what else adds something only with his session.
    const mayGo = !adds || (turn === sessionNumber() && (!confirmResend || place === screens.top()))
    if (!there || !mayGo) return instead(past, true)

    const mine = { free: !confirmResend, page: PAGE, alike, since: Date.now(), ...there }
    memory.save(mark, mine)
    release(true)
    const response = await sending
    // An answer that doesn't say how it went is none, and a second try can be refused because the first has succeeded.
    if (response?.res === 's' || (response?.res && !first)) {
      if (response.res === 's') await disown(mine)
      memory.remove(mark)
      return response
    }
    const found = instead(await look(mine), !!response?.res)
    if (found?.res === 's' || !response?.res) return found
    memory.save(mark, first!, first!.since) // this one was refused: only the first can still be on its way
    return response
  }

  /** What has become of the first try. When that is absent, it may go out once more. */
  async function lookBack(first: Unclear & Aged): Promise<Found<A>> {
    // What it compared with had other forms in older versions of the app, which knew of no page.
    let found = first.page ? await look(first) : PERHAPS
    // Nobody sees the end of what another page has sent.
    while (adds && isAbsent(found) && first.page !== PAGE && msStillInFlight(first)) {
      await new Promise((done) => setTimeout(done, 1_500))
      found = await look(first)
    }
    if (isThere(found) || (isRecent(first) ? found === undefined : isAbsent(found))) return found
    return !confirmResend || (await confirmResend()) ? false : undefined
  }

  async function look(one: Unclear & Aged): Promise<Found<A>> {
    if (turn !== sessionNumber()) return undefined // nobody looks for it in another session
    const found = await find(one)
    const isAnybodys = !!alike && isThere(found) && (!isRecent(one) || memory.all(mark).some(isRival))
    return isAnybodys ? PERHAPS : found
  }
  function find({ before }: Unclear): Promise<Found<A>> {
    return retryOnce(() => sensible(arrived(before as Before)))
  }
  /** Others that can have made the record that is looked for. */
  function isRival(one: Unclear & Aged): boolean {
    return !!alike && one.alike === alike && isRecent(one)
  }

  /** What was found, in the place of the answer. */
  function instead(found: Found<A>, fromEarlierTry: boolean): A | undefined {
    if (!isThere(found)) return found === NOT_APPLIED ? (NOT_SENT as ApiResponse as A) : undefined
    memory.remove(mark)
    return { res: 's', data: found, ...(fromEarlierTry && { fromEarlierTry }) } as unknown as A
  }

  /** No other one that is still unclear takes the record of this one for its own. */
  async function disown(mine: Unclear): Promise<void> {
    if (!memory.all(mark).some(isRival)) return
    const { id } = ((await find(mine)) || {}) as Partial<Row>
    const known = (ids: unknown) => (id === undefined ? undefined : ids && [...(ids as string[]), String(id)])
    memory.updateAll((one) => (isRival(one) ? { ...one, before: known(one.before) } : one))
  }
}
