import { http, type HttpRequest } from '../platform/http'
import { settings } from '../settings'
import { afterPaint } from './after_paint'
import { toast } from './dialogs'
import { sessionNumber, store } from './store'
import { asUserAction } from './tap_guard'

/** The envelope of nearly every answer; some endpoints put their payload beside `res` instead of into `data`. */
export interface ApiResponse<T = unknown> {
  res?: 's' | 'f'
  msg?: string
  data?: T
  server_time?: number
  response_status?: string
  message?: string
  /** It was an earlier try that has succeeded, and nothing has been sent this time: see `verifyIfLost`. */
  fromEarlierTry?: true
}

/** What should be a list. Anything else that a server gives in its place holds nothing, and so does a null in it. */
export const listOf = <T>(given: T[] | null | undefined): NonNullable<T>[] =>
  Array.isArray(given) ? given.filter((one) => one !== null && one !== undefined) : []

/** Why an answer has brought nothing, for people. Codes such as "NO_ROLE" are no reason to them. */
export function errorTextOf(response: ApiResponse | undefined): string {
  if (!response) return '请检查网络后重试'
  return response.msg && !/^[A-Z_]+$/.test(response.msg) ? response.msg : '未知提示'
}

/**
 * A refusal for want of rights, or because the same was sent twice, comes as a status of its own, and its words as
 * `message`. It is judged here, once: whoever looks at `res` and `msg` has it.
 */
const judged = <A extends ApiResponse>(response: A): A =>
  response.response_status ? { ...response, res: 'f', msg: response.message || response.msg } : response

/** Which fields of the session header a request carries. */
export type HeaderSet = 'session' | 'cookie' | 'ajax' | 'none'

export interface RequestOptions {
  /** `session`: all of them. `cookie`: the cookie line alone. `ajax`: that and `X-Requested-With`. */
  header?: HeaderSet
  /** Content type: of the body, and on a GET where the server wants one. */
  type?: 'json' | 'form'
  /** The answer is about this device, not about its user: it counts also when the session has changed meanwhile. */
  sessionIndependent?: boolean
  /** The record goes back to the servers whole: its codes keep the types in which they came. */
  asIs?: boolean
}

type Values = Record<string, unknown>

const site = (host: string) => (host ? `https://${host}` : location.origin)

/** The main API, its WebSocket, the AI service, the AI web page and the file host. */
export const ctx = site(settings.webHost)
export const ws = ctx.replace(/^http/, 'ws')
export const ai = `${site(settings.aiHost)}/api`
export const aiSiteUrl = site(settings.aiHost)
export const fileHost = site(settings.fileHost)

const TYPES = { json: 'application/json; charset=utf-8', form: 'application/x-www-form-urlencoded' }

function headerOf(set: HeaderSet, type?: 'json' | 'form'): Record<string, string> {
  const { Cookie, userkey, 'X-Requested-With': ajax } = store.head
  const header: Record<string, string> = {}
  if (set !== 'none') header.Cookie = Cookie
  if (set === 'session' || set === 'ajax') header['X-Requested-With'] = ajax
  if (set === 'session' && userkey !== undefined) header.userkey = userkey
  if (type) header['Content-Type'] = TYPES[type]
  return header
}

/**
 * The address of a request, also of a WebSocket. An id can come from a link: what is put in stays one value there. A name,
 * which may hold a slash, says so, and so does what is encoded already or means its slashes. The lint refuses an address that
 * is put together without it.
 *
 *     server.get(uri`/icorder/tax/${id}/detail`)
 *     server.get(uri`/cert/get/company/${{ name }}`)
 *     server.get(uri`/payment/create/${{ asIs: 'user/recharge' }}/payment`)
 */
export const uri = (
  fixed: TemplateStringsArray,
  ...values: (string | number | URLSearchParams | { name: string } | { asIs: string })[]
): string => String.raw({ raw: fixed }, ...values.map(partOf))

function partOf(value: Parameters<typeof uri>[1]) {
  if (typeof value !== 'object') return segment(String(value))
  return 'name' in value ? encoded(value.name) : 'asIs' in value ? value.asIs : value
}

/** Half an emoji can't be encoded, and the servers want "@" as it is typed. */
const encoded = (text: string) => encodeURIComponent(text.replace(/\p{Surrogate}/gu, '\ufffd')).replaceAll('%40', '@')

/**
 * Some servers take an encoded slash for a real one, which would lead to another path: such a value becomes a step that
 * `createClient` doesn't take.
 */
const segment = (id: string) => (/[\\/]/.test(id) ? '..' : encoded(id))

/** Values as text, encoded once; what is missing is left out. */
function encode(values: Values): string {
  const pairs = Object.entries(values).filter(([, value]) => value !== undefined && value !== null)
  return new URLSearchParams(pairs.map(([key, value]) => [key, String(value)])).toString()
}

/**
 * Codes are numbers, also where a server writes them as texts: `"bargain": "0"` would be true. What begins with a further 0
 * is a bank's. Within a text a quote is escaped, so that nothing in it looks like this.
 */
const CODES =
  /("(?:(?:state|type|flag|is|has)_\w+|bargain|level|org_type|sign_status)"\s*:\s*)"(0|-?[1-9]\d{0,8})"(?=\s*[,}])/g

const steps = (url: string) => url.replace(/[?#].*/s, '').split(/[\\/]/).length

/** How many requests got no answer so far. */
let lost = 0

/** A request on its way out. Who makes it can hold it back by `allowed`, for it never leaves at once. */
export interface OutgoingRequest extends Omit<HttpRequest, 'headers'> {
  allowed?: Promise<boolean>
}
/** Its answer. `verifyIfLost` wants it as it is: what is made of an answer is made after that. */
export type PendingResponse<A> = Promise<A | undefined> & { request: OutgoingRequest }

async function text(request: OutgoingRequest, headers: Record<string, string>, ofDevice = false) {
  const { method, url, body } = request
  const turn = sessionNumber()
  await afterPaint()
  if ((await request.allowed) === false) return undefined
  const response = await asUserAction(http.send({ method, url, headers, body }))
  if (!response || response.status >= 500) lost++
  // Who has signed out or in since then must not see what the former session asked for.
  return response && response.status < 500 && (ofDevice || turn === sessionNumber()) ? response : undefined
}

/**
 * Requests to one base address. Each gives the parsed answer, or `undefined` when there was none, when it made no
 * sense, or when the session has changed meanwhile. Nothing throws.
 */
export function createClient(base: string) {
  function send<A>(
    method: HttpRequest['method'],
    path: string,
    headers: Record<string, string>,
    body?: string | FormData,
    { sessionIndependent, asIs }: RequestOptions = {},
  ): PendingResponse<A> {
    const request = { method, url: base + path, body }
    // What everybody may ask is answered alike for everybody.
    return Object.assign(read<A>(request, headers, sessionIndependent || path.startsWith('/anon/'), asIs), { request })
  }

  async function read<A>(request: OutgoingRequest, headers: Record<string, string>, ofDevice: boolean, asIs?: boolean) {
    const { url } = request
    // An id can come from a link. One that would lead to another path, by "..", asks for nothing.
    if (steps(new URL(url).href) !== steps(url)) return undefined
    const response = await text(request, headers, ofDevice)
    try {
      const record: unknown = response && JSON.parse(asIs ? response.text : response.text.replace(CODES, '$1$2'))
      // A few endpoints answer a bare number.
      if (typeof record === 'number') return record as A
      return typeof record === 'object' && record ? (judged(record) as A) : undefined
    } catch {
      return undefined
    }
  }

  function get<T = unknown, More = object>(path: string, query: Values = {}, options: RequestOptions = {}) {
    const { header = 'session', type } = options
    const tail = encode(query)
    const address = tail ? `${path}?${tail}` : path
    return send<ApiResponse<T> & More>('GET', address, headerOf(header, type), undefined, options)
  }

  return {
    /** `More` names what stands beside `res`, or the whole record where there is no envelope. */
    get,

    /** The same where `data` should be a list: it is one then, whatever came in its place. */
    async list<T, More = object>(
      path: string,
      query?: Values,
      options?: RequestOptions,
    ): Promise<(ApiResponse<NonNullable<T>[]> & More) | undefined> {
      const response = await get<T[] | null, More>(path, query, options)
      return response && { ...response, data: response.res === 's' ? listOf(response.data) : undefined }
    },

    /** A text is sent as it stands, anything else as JSON or as a form. */
    post<T = unknown, More = object>(path: string, body?: Values | unknown[] | string, options: RequestOptions = {}) {
      const { header = 'session', type = body ? 'json' : undefined } = options
      const ready = !body || typeof body === 'string'
      const sent = ready ? body : type === 'form' ? encode(body as Values) : JSON.stringify(body)
      return send<ApiResponse<T> & More>('POST', path, headerOf(header, type), sent, options)
    },

    /** Without a body: what a few endpoints want where others take a `post`. */
    put<T = unknown, More = object>(path: string) {
      return send<ApiResponse<T> & More>('PUT', path, headerOf('session'))
    },

    /**
     * Sends a file as the multipart field `name`, with further fields beside it. Some screens are given a whole address
     * to upload to: its path counts, and no other host ever gets the session.
     */
    upload<T = unknown, More = object>(address: string, name: string, file: File, fields: Record<string, string> = {}) {
      const path = address.replace(/^\w+:\/\/[^/]*/, '').replace(/^\/*/, '/')
      const form = new FormData()
      for (const [key, value] of Object.entries(fields)) form.append(key, value)
      form.append(name, file)
      return send<ApiResponse<T> & More>('POST', path, headerOf('session'), form)
    },

    /** An answer that is bare text, and only when it came with status 200. Such files are the same for everybody. */
    async text(path: string): Promise<string | undefined> {
      const response = await text({ method: 'GET', url: base + path }, headerOf('session'), true)
      return response?.status === 200 ? response.text : undefined
    },
  }
}

export const server = createClient(ctx)
export const aiServer = createClient(ai)

/** The network that has just lost one answer often loses the next. Then it is asked once more, that much later. */
const ASK_AGAIN = 1_500
/** Who has waited so long already is told. */
const LONG = 10_000

/**
 * For what a tap waits for: a question whose answer got lost is asked again, so that nobody has to tap anew for each of
 * several. Only for what changes nothing.
 */
export async function retryOnce<T>(ask: () => Promise<T>): Promise<T> {
  const [turn, start, before] = [sessionNumber(), Date.now(), lost]
  const answer = await ask()
  if (answer || lost === before || Date.now() > start + LONG) return answer
  await new Promise((done) => setTimeout(done, ASK_AGAIN))
  return turn === sessionNumber() ? ask() : answer
}

/**
 * The first look at an answer: whether the screen may go on with it. The server refuses for want of rights, or because
 * the same was sent twice, with a word of its own and a message that is shown here.
 */
export function handleResponseData(response: ApiResponse | string, say: (message: string) => unknown = toast): boolean {
  const { response_status, message } = typeof response === 'string' ? (JSON.parse(response) as ApiResponse) : response
  if (!response_status) return true
  if (['NO_ROLE', 'NO_PERS', 'RESUBMIT'].includes(response_status)) say(message ?? '')
  return false
}
