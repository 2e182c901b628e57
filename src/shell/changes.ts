import { remembered } from './remembered'
import { type Answer, insist, reasonOf, type Request, type Sending } from './server'
import { sessionTurn } from './store'

/** For `arrived`: it has looked, and is sure that nothing has happened. */
export const NOT_ARRIVED = Symbol('not arrived')

/**
 * For a change that is proved only by what stood there before it: while that can't be read, nothing goes out, for nobody could
 * tell afterwards what has become of it.
 */
export const UNSENT: Answer<never> = { res: 'f', msg: reasonOf(undefined) }

/** What a look tells about a change: what has come of it, or false, and nothing as long as that can't be known. */
type Found<A extends Answer> =
  false | undefined | typeof NOT_ARRIVED | (unknown extends A['data'] ? unknown : A['data'])
const isThere = (found: unknown) => !!found && found !== NOT_ARRIVED

/** For `arrived`: what an answer tells. A refused or a lost one tells nothing. */
export const tells = <T, Told>(answer: Answer<T> | undefined, told: (data: T | undefined) => Told): Told | undefined =>
  answer?.res === 's' ? told(answer.data) : undefined

interface Trying {
  /** What makes it the same change, in full, where its address or its body is another one at each try. */
  same?: string
  /** For what costs money: asks its user whether it shall go out again though nobody can tell. */
  anew?: () => Promise<boolean>
}

/** Changes of which nobody knows whether they have arrived. What costs money stays until that is settled. */
const unclear = () => remembered<{ before?: unknown; paid?: boolean }>('unclear', ({ paid }) => !paid)
/** So long nothing is sent again while nobody can tell. */
const PATIENCE = 180_000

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
 * `arrived` look first. What proves it only by being new is compared with `before`: what stood there before the first try.
 * Who can want the same twice is told when it was the `earlier` one that has arrived.
 */
export async function orArrived<A extends Answer, Before>(
  sending: Sending<A>,
  arrived: (before: Before) => Promise<Found<A>>,
  before?: Before,
  { same, anew }: Trying = {},
): Promise<A | undefined> {
  const turn = sessionTurn()
  const { request } = sending
  const memory = unclear()
  const mark = markOf(request, same)
  const first = memory.get(mark)
  const stood = (first ?? { before }).before as Before
  const look = () => insist(() => arrived(stood))

  let found: Found<A>
  let held = false
  async function may({ since }: { since: number }): Promise<boolean> {
    await running.get(mark)
    found = await look()
    const long = Math.abs(Date.now() - since) > PATIENCE
    held = found === undefined ? !long || (!!anew && !(await anew())) : isThere(found)
    if (!held) keep()
    return !held
  }
  const keep = () => memory.keep(mark, { before: stood, paid: !!anew })
  if (first) request.may = may(first)
  else keep()
  running.set(mark, sending)
  const answer = await sending
  if (running.get(mark) === sending) running.delete(mark)

  // An answer that doesn't say how it went is none, and a second try can be refused because the first has succeeded.
  const clear = answer?.res === 's' || (!!answer?.res && !first)
  if (clear) memory.forget(mark)
  if (clear || turn !== sessionTurn()) return answer // nobody looks for it in another session
  if (!held) found = await look()
  if (isThere(found)) {
    memory.forget(mark)
    return { res: 's', data: found, ...((held || answer?.res) && { earlier: true }) } as unknown as A
  }
  if (answer?.res) return answer
  return found === NOT_ARRIVED ? (UNSENT as Answer as A) : undefined
}
