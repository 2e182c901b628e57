import { screens } from './navigation'
import { type ApiResponse, errorTextOf, listOf, type OutgoingRequest, type PendingResponse, retryOnce } from './server'
import { sessionNumber } from './store'
import { userStorage } from './user_storage'

/**
 * Sends changes (requests that alter data) so that a lost response does no harm. After a lost response, a check looks
 * for the result of the change on the server:
 *
 * 1. Found: the change counts as successful. Without a successful response or a found result, it never does.
 * 2. Not found: the next tap sends the change again. If it costs money and was sent less than three minutes ago, the
 *    user is asked first, because the lost request may still arrive.
 * 3. Unknown, because the check failed: the change isn't sent again for three minutes. After that, the next tap sends
 *    it again; if it costs money, the user is asked first.
 * 4. Ambiguous, because the result may come from another change: the next tap sends the change again; if it costs
 *    money, the user is asked first.
 */

/**
 * Result of the check after a lost response: the change certainly did not happen. `verifyIfLost` then returns
 * `NOT_APPLIED_RESPONSE`.
 */
export const NOT_APPLIED = Symbol('not arrived')

/**
 * Response for a change that certainly did not happen. Often it wasn't even sent, because loading the current data had
 * failed: without these data, the app couldn't find out after a lost response whether the change has worked.
 */
export const NOT_APPLIED_RESPONSE: ApiResponse<never> = { res: 'f', msg: errorTextOf(undefined) }

/** Result of the check after a lost response: a matching record exists, but another change may have created it. */
const PERHAPS = Symbol('perhaps')

/**
 * Result of the check after a lost response: the data that the change produced, false if there are none, or undefined
 * if the check failed.
 */
type CheckResult<A extends ApiResponse> =
  false | undefined | typeof NOT_APPLIED | typeof PERHAPS | (unknown extends A['data'] ? unknown : A['data'])
const isAbsent = (found: unknown) => found === false || found === NOT_APPLIED
const isFound = (found: unknown) => !!found && found !== NOT_APPLIED && found !== PERHAPS

export const mapIfSuccess = <T, Result>(
  response: ApiResponse<T> | undefined,
  map: (data: T | undefined) => Result,
): Result | undefined => (response?.res === 's' ? map(response.data) : undefined)

const undefinedIfThrown = <T>(reading: Promise<T>): Promise<T | undefined> =>
  reading.catch((error) => void console.error(error))

/**
 * Replaces the `data` of a response by the list of rows that `rows` finds in them. The option `ask` of
 * `verifyAddedIfLost` needs such a response.
 */
export async function extractRows<T, Row>(
  asked: Promise<ApiResponse<T> | undefined>,
  rows: (data: T | undefined) => Row[] | null | undefined,
): Promise<ApiResponse<NonNullable<Row>[]> | undefined> {
  const response = await asked
  return response && { ...response, data: mapIfSuccess(response, (data) => listOf(rows(data))) }
}

interface SendOptions {
  /**
   * Tells the app that two requests are tries of the same change. Only needed if the URL or the body differs at each
   * try: by default, equal requests count as the same change.
   */
  changeKey?: string
  /** For changes that cost money: asks the user whether to send again, because the first try may have worked. */
  confirmResend?: () => Promise<boolean>
}

/** A change that was sent and whose result is unknown. Stored on the device. */
interface UnresolvedChange {
  /** True if the change costs nothing. This entry is then deleted after a day; otherwise it stays until resolved. */
  free: boolean
  /** Id of the page load that sent the request. After a page reload, the response can't be received any more. */
  page: number
  /** Data from before the change. The check after a lost response compares the current data with them. */
  before?: unknown
  /** The same text for all changes whose new records look alike, such as two payments of the same sum. */
  alike?: string
}
interface Aged {
  since: number
}
const PAGE_ID = Math.random()
const unresolvedChanges = () => userStorage<UnresolvedChange>('unclear', ({ free }) => free)

/**
 * Returns for how many more ms a request may still be on its way to the server. Even if the app is closed or reloaded,
 * a request can arrive up to 20 seconds after it was sent.
 */
export const msStillInFlight = ({ since }: Aged, now = Date.now()): number =>
  Math.max(0, 20_000 - Math.abs(now - since))
/**
 * Returns whether a change was sent less than three minutes ago. Only then can a new record on the server count as its
 * result. And only then is the change not sent again while the app can't find out whether it has worked.
 */
const isRecent = ({ since }: Aged) => Math.abs(Date.now() - since) < 180_000

/** Hashes a text, so that the device doesn't store what the user has written. */
function hashOf(text: string): string {
  let hash = 0
  for (const character of text) hash = Math.imul(hash ^ character.codePointAt(0)!, 16_777_619)
  return `#${hash}`
}
function requestKey({ method, url, body }: OutgoingRequest): string {
  const parts = (form: FormData) =>
    [...form.values()].map((value) => (value instanceof File ? [value.name, value.size] : value))
  return `${method} ${url} ${body instanceof FormData ? parts(body).join() : body}`
}

/** Changes that are still waiting for their response, by key. If the user repeats such a change, it is found here. */
const runningRequests = new Map<string, Promise<ApiResponse | undefined>>()

/**
 * Sends a change and returns its response. If the response is lost, `check` looks for the result on the server. If it
 * finds one, the caller gets a successful response with the result as `data`.
 *
 *     export const sendGoods = (id: string) =>
 *       verifyIfLost(server.post('/icorder/send/goods', { id_order: id }), makeOrderCheck('seller', id, makeReachedCheck('shipped')))
 *
 * If the user repeats a change whose result is still unknown, even after an app restart, `check` first looks for the
 * result of the earlier try. As `before`, it gets the data from before that try. If the earlier try had worked, nothing
 * is sent, and the response has `fromEarlierTry`.
 */
export const verifyIfLost = <A extends ApiResponse, Before>(
  sending: PendingResponse<A>,
  check: (before: Before) => Promise<CheckResult<A>>,
  before?: Before,
  options: SendOptions = {},
): Promise<A | undefined> => sendAndVerify(sending, check, async () => ({ before }), options)

interface WithId {
  id: number | string
}
interface AddedRecord<Row extends WithId> {
  /**
   * The same text for all changes whose new records `matches` can't tell apart, such as two payments of the same sum.
   */
  duplicateKey: string
  /** The list before the change, if known. Otherwise it is loaded first; if that fails, the change isn't sent. */
  rowsBefore?: WithId[] | null
  /** Loads the list to which the change adds a record. */
  ask: () => Promise<ApiResponse<Row[]> | undefined>
  /** Returns whether a record contains what was sent, or undefined if that can't be found out. */
  matches: (row: Row) => boolean | undefined | Promise<boolean | undefined>
}

/** Sends a change that adds a record to a list. If the response is lost, looks in the list for a new, matching record. */
export function verifyAddedIfLost<A extends ApiResponse, Row extends WithId>(
  sending: PendingResponse<A>,
  { duplicateKey, rowsBefore, ask, matches }: AddedRecord<Row>,
  options: SendOptions = {},
): Promise<A | undefined> {
  const idsOf = (rows: WithId[] | null | undefined) => rows?.map(({ id }) => String(id))
  async function loadBefore() {
    const response = rowsBefore ? { data: rowsBefore } : await retryOnce(() => undefinedIfThrown(ask()))
    return response && { before: idsOf(response.data) }
  }
  async function check(knownIds?: string[]) {
    const rows = (await ask())?.data
    for (const row of rows ?? []) {
      if (knownIds?.includes(String(row.id))) continue
      const isMatch = await matches(row)
      if (isMatch !== false) return isMatch && (knownIds ? (row as CheckResult<A>) : PERHAPS)
    }
    return rows && false
  }
  return sendAndVerify(sending, check, loadBefore, options, hashOf(duplicateKey))
}

async function sendAndVerify<A extends ApiResponse, Before>(
  sending: PendingResponse<A>,
  check: (before: Before) => Promise<CheckResult<A>>,
  loadBefore: () => Promise<{ before?: Before } | undefined>,
  { changeKey, confirmResend }: SendOptions,
  alike?: string,
): Promise<A | undefined> {
  const [session, screen] = [sessionNumber(), screens.top()]
  const memory = unresolvedChanges()
  const key = hashOf(changeKey ?? requestKey(sending.request))
  const [earlierTry, runningRequest] = [memory.get(key), runningRequests.get(key)]
  /** True if sending the change twice would apply it twice. */
  const mayDuplicate = !!alike || !!confirmResend

  let allowSending!: (isAllowed: boolean) => void
  sending.request.allowed = new Promise((done) => (allowSending = done))
  runningRequests.set(key, sending)
  void sending.then(() => runningRequests.get(key) === sending && runningRequests.delete(key))
  try {
    return await sendUnlessApplied()
  } finally {
    allowSending(false) // cancels the request if it hasn't been sent by now
    await sending // if two taps send the same change, the first tap gets its response before the second
  }

  async function sendUnlessApplied(): Promise<A | undefined> {
    const duplicateResponse = await runningRequest
    if (mayDuplicate && duplicateResponse?.res === 's')
      return toResponse((duplicateResponse.data ?? true) as CheckResult<A>, true)
    const earlierResult = earlierTry ? await checkEarlierTry(earlierTry) : NOT_APPLIED
    const dataBefore = isAbsent(earlierResult) && (await loadBefore())
    // The user may have left during the checks. A change that costs money is then sent only if its screen is still the
    // top screen; any other change that could be applied twice, only if the session is still the same.
    const maySend = !mayDuplicate || (session === sessionNumber() && (!confirmResend || screen === screens.top()))
    if (!dataBefore || !maySend) return toResponse(earlierResult, true)

    const thisTry = { free: !confirmResend, page: PAGE_ID, alike, since: Date.now(), ...dataBefore }
    memory.save(key, thisTry)
    allowSending(true)
    const response = await sending
    // A refusal is final only for a first try: a repeated change may be refused because the earlier try has worked.
    // A response without `res` counts as lost.
    if (response?.res === 's' || (response?.res && !earlierTry)) {
      if (response.res === 's') await claimNewRecord(thisTry)
      memory.remove(key)
      return response
    }
    const found = toResponse(await checkTry(thisTry), !!response?.res)
    if (found?.res === 's' || !response?.res) return found
    memory.save(key, earlierTry!, earlierTry!.since) // this try was refused, so only the earlier one is unresolved
    return response
  }

  /**
   * Looks on the server for the result of an earlier try. If there is none (`isAbsent`), the change may be sent again.
   */
  async function checkEarlierTry(earlierTry: UnresolvedChange & Aged): Promise<CheckResult<A>> {
    // Without `page`, an older version of the app has stored this try, with a `before` that `check` can't read. So it
    // stays unclear whether the change has happened.
    let found = earlierTry.page ? await checkTry(earlierTry) : PERHAPS
    // If the request was sent before a page reload or by another window, its response can't be awaited. So the check
    // is repeated until the request can't reach the server any more.
    while (mayDuplicate && isAbsent(found) && earlierTry.page !== PAGE_ID && msStillInFlight(earlierTry)) {
      await new Promise((done) => setTimeout(done, 1_500))
      found = await checkTry(earlierTry)
    }
    if (isFound(found) || (isRecent(earlierTry) ? found === undefined : isAbsent(found))) return found
    return !confirmResend || (await confirmResend()) ? false : undefined
  }

  async function checkTry(change: UnresolvedChange & Aged): Promise<CheckResult<A>> {
    if (session !== sessionNumber()) return undefined // the check would run in another user's session
    const found = await runCheck(change)
    const isAmbiguous = !!alike && isFound(found) && (!isRecent(change) || memory.all(key).some(isRival))
    return isAmbiguous ? PERHAPS : found
  }
  function runCheck({ before }: UnresolvedChange): Promise<CheckResult<A>> {
    return retryOnce(() => undefinedIfThrown(check(before as Before)))
  }
  /** Returns whether another unresolved change may have created the record that was found. */
  function isRival(change: UnresolvedChange & Aged): boolean {
    return !!alike && change.alike === alike && isRecent(change)
  }

  /** Converts the result of a check into the response that the caller gets. */
  function toResponse(found: CheckResult<A>, fromEarlierTry: boolean): A | undefined {
    if (!isFound(found)) return found === NOT_APPLIED ? (NOT_APPLIED_RESPONSE as ApiResponse as A) : undefined
    memory.remove(key)
    return { res: 's', data: found, ...(fromEarlierTry && { fromEarlierTry }) } as unknown as A
  }

  /**
   * Call this when a change has succeeded. Unresolved changes that look the same then don't take its new record for
   * their own result.
   */
  async function claimNewRecord(thisTry: UnresolvedChange): Promise<void> {
    if (!memory.all(key).some(isRival)) return
    const { id } = ((await runCheck(thisTry)) || {}) as Partial<WithId>
    // `before` lists the records that can't be the result of a similar change, so the new record is added. If its id is
    // unknown, `before` is deleted instead: any matching record then counts as ambiguous.
    const withNewId = (ids: unknown) => (id === undefined ? undefined : ids && [...(ids as string[]), String(id)])
    memory.updateAll((change) => (isRival(change) ? { ...change, before: withNewId(change.before) } : change))
  }
}
