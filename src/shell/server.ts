import { http, type HttpRequest } from '../platform/http'
import { settings } from '../settings'
import { afterPaint } from './after_paint'
import { toast } from './dialogs'
import { sessionNumber, store } from './store'
import { continueUserAction } from './tap_guard'

/** Common format of nearly all responses. Some endpoints put their data next to `res` instead of into `data`. */
export interface ApiResponse<T = unknown> {
  res?: 's' | 'f'
  msg?: string
  data?: T
  server_time?: number
  response_status?: string
  message?: string
  /** True if the change wasn't sent again, because an earlier try had already worked; see `verifyIfLost`. */
  fromEarlierTry?: true
}

/** Returns a list from a server without its null entries, or an empty array if the server sent no list. */
export const listOf = <T>(list: T[] | null | undefined): NonNullable<T>[] =>
  Array.isArray(list) ? list.filter((entry) => entry !== null && entry !== undefined) : []

/** Returns the text that tells the user why a request failed. A bare code such as "NO_ROLE" becomes a general text. */
export function errorTextOf(response: ApiResponse | undefined): string {
  if (!response) return '请检查网络后重试'
  return response.msg && !/^[A-Z_]+$/.test(response.msg) ? response.msg : '未知提示'
}

/**
 * Gives every refusal the same format. If a permission is missing or a request was sent twice, the servers set only
 * `response_status` and `message`; callers look only at `res` and `msg`.
 */
const normalizeRefusal = <A extends ApiResponse>(response: A): A =>
  response.response_status ? { ...response, res: 'f', msg: response.message || response.msg } : response

/** Which session headers a request sends; explained at `RequestOptions.header`. */
export type HeaderSet = 'session' | 'cookie' | 'ajax' | 'none'

export interface RequestOptions {
  /** `session` (default): all session headers. `cookie`: only `Cookie`. `ajax`: `Cookie` and `X-Requested-With`. */
  header?: HeaderSet
  /** Content type of the body. A few GET endpoints require one too. */
  type?: 'json' | 'form'
  /** For responses that aren't about the user: they stay valid if the user signs in or out during the request. */
  sessionIndependent?: boolean
  /**
   * Normally, codes that a server sends as text, such as `"state_order": "3"`, become numbers. With `asIs`, they stay
   * as they are: needed for records that the app edits and sends back to the server.
   */
  asIs?: boolean
}

type Values = Record<string, unknown>

const site = (host: string) => (host ? `https://${host}` : location.origin)

/** Base URLs of the main API, its WebSocket, the AI service, the AI website and the file host. */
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
 * Builds the URL of a request or WebSocket, and encodes the values in it: an id may come from a link, and must not lead
 * to another path. ESLint refuses URLs that are put together in any other way.
 *
 *     server.get(uri`/icorder/tax/${id}/detail`)
 *     server.get(uri`/cert/get/company/${{ name }}`) // a name may contain slashes, an id may not
 *     server.get(uri`/payment/create/${{ asIs: 'user/recharge' }}/payment`) // `asIs` is not encoded
 */
export const uri = (
  fixed: TemplateStringsArray,
  ...values: (string | number | URLSearchParams | { name: string } | { asIs: string })[]
): string => String.raw({ raw: fixed }, ...values.map(partOf))

function partOf(value: Parameters<typeof uri>[1]) {
  if (typeof value !== 'object') return segment(String(value))
  return 'name' in value ? encoded(value.name) : 'asIs' in value ? value.asIs : value
}

/**
 * Encodes a text for a URL. Replaces lone surrogates (halves of an emoji), because `encodeURIComponent` would throw.
 * Keeps "@", because the servers expect it unencoded.
 */
const encoded = (text: string) => encodeURIComponent(text.replace(/\p{Surrogate}/gu, '\ufffd')).replaceAll('%40', '@')

/**
 * Encodes an id for a URL. Some servers treat an encoded slash like a real one, which would lead to another path. So an
 * id with a slash becomes "..", and `createClient` refuses to send a request with ".." in its path.
 */
const segment = (id: string) => (/[\\/]/.test(id) ? '..' : encoded(id))

/** Encodes values for the query of a URL or for the body of a form. Leaves out undefined and null. */
function encode(values: Values): string {
  const pairs = Object.entries(values).filter(([, value]) => value !== undefined && value !== null)
  return new URLSearchParams(pairs.map(([key, value]) => [key, String(value)])).toString()
}

/**
 * Matches codes that a server sends as text, such as `"bargain": "0"`. They are converted to numbers, because the text
 * "0" would count as true. Codes with a leading 0 are those of banks and stay text. JSON inside a text value doesn't
 * match, because its quotes are escaped.
 */
const CODES =
  /("(?:(?:state|type|flag|is|has)_\w+|bargain|level|org_type|sign_status)"\s*:\s*)"(0|-?[1-9]\d{0,8})"(?=\s*[,}])/g

const countSteps = (url: string) => url.replace(/[?#].*/s, '').split(/[\\/]/).length

/** Counts the requests that have failed since the app started: without a response, or with a server error (5xx). */
let lostCount = 0

/**
 * A request that is about to be sent. If the caller sets `allowed` right after creating the request, the request waits
 * for this promise, and is cancelled if the promise resolves to false.
 */
export interface OutgoingRequest extends Omit<HttpRequest, 'headers'> {
  allowed?: Promise<boolean>
}
/**
 * The promise of a response, with the request as a property. `verifyIfLost` needs this promise itself, not the result
 * of its `then`, which has no property `request`.
 */
export type PendingResponse<A> = Promise<A | undefined> & { request: OutgoingRequest }

async function transmit(request: OutgoingRequest, headers: Record<string, string>, sessionIndependent = false) {
  const { method, url, body } = request
  const session = sessionNumber()
  await afterPaint()
  if ((await request.allowed) === false) return undefined
  const response = await continueUserAction(http.send({ method, url, headers, body }))
  if (!response || response.status >= 500) lostCount++
  // Discards the response if the user has signed in or out meanwhile: it may hold data of the former user.
  return response && response.status < 500 && (sessionIndependent || session === sessionNumber()) ? response : undefined
}

/**
 * Creates a client for one base URL. Its methods never throw. They return the parsed response, or undefined if it was
 * lost or malformed, or if the session has changed meanwhile.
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
    // `/anon/` endpoints return the same to all users, so their responses stay valid after a sign-in or sign-out.
    return Object.assign(read<A>(request, headers, sessionIndependent || path.startsWith('/anon/'), asIs), { request })
  }

  async function read<A>(
    request: OutgoingRequest,
    headers: Record<string, string>,
    sessionIndependent: boolean,
    asIs?: boolean,
  ) {
    const { url } = request
    // An id may come from a link. If it contains "..", which would lead to another path, nothing is sent.
    if (countSteps(new URL(url).href) !== countSteps(url)) return undefined
    const response = await transmit(request, headers, sessionIndependent)
    try {
      const record: unknown = response && JSON.parse(asIs ? response.text : response.text.replace(CODES, '$1$2'))
      // A few endpoints return a bare number instead of an object.
      if (typeof record === 'number') return record as A
      return typeof record === 'object' && record ? (normalizeRefusal(record) as A) : undefined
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
    /** Sends a GET request. `T`: the type of `data` in the response. `More`: the type of the other fields. */
    get,

    /** Like `get`, for endpoints that return a list: if the request succeeds, `data` is always an array. */
    async list<T, More = object>(
      path: string,
      query?: Values,
      options?: RequestOptions,
    ): Promise<(ApiResponse<NonNullable<T>[]> & More) | undefined> {
      const response = await get<T[] | null, More>(path, query, options)
      return response && { ...response, data: response.res === 's' ? listOf(response.data) : undefined }
    },

    /** Sends a POST request. `body` is sent as JSON, or as a form if `type` says so. A text is sent unchanged. */
    post<T = unknown, More = object>(path: string, body?: Values | unknown[] | string, options: RequestOptions = {}) {
      const { header = 'session', type = body ? 'json' : undefined } = options
      const ready = !body || typeof body === 'string'
      const sent = ready ? body : type === 'form' ? encode(body as Values) : JSON.stringify(body)
      return send<ApiResponse<T> & More>('POST', path, headerOf(header, type), sent, options)
    },

    /** Sends a PUT request without a body, for the few endpoints that don't accept POST. */
    put<T = unknown, More = object>(path: string) {
      return send<ApiResponse<T> & More>('PUT', path, headerOf('session'))
    },

    /**
     * Uploads a file as the field `name` of a multipart form, together with the other `fields`. `address` is a path or
     * a full URL. Of a URL, only the path is used: otherwise, a wrong URL could send the session to another host.
     */
    upload<T = unknown, More = object>(address: string, name: string, file: File, fields: Record<string, string> = {}) {
      const path = address.replace(/^\w+:\/\/[^/]*/, '').replace(/^\/*/, '/')
      const form = new FormData()
      for (const [key, value] of Object.entries(fields)) form.append(key, value)
      form.append(name, file)
      return send<ApiResponse<T> & More>('POST', path, headerOf('session'), form)
    },

    /** Loads a text file that is the same for all users. Returns undefined unless the status is 200. */
    async text(path: string): Promise<string | undefined> {
      const response = await transmit({ method: 'GET', url: base + path }, headerOf('session'), true)
      return response?.status === 200 ? response.text : undefined
    },
  }
}

export const server = createClient(ctx)
export const aiServer = createClient(ai)

/** Pause before a retry, in ms. Without it, the same network problem would often make the retry fail too. */
const RETRY_PAUSE = 1_500
/**
 * If the first try took longer than this, in ms, there is no retry: the user has waited long enough and sees the error.
 */
const MAX_WAIT = 10_000

/**
 * Sends a request, and sends it a second time if the response was lost. Used when a tap needs several responses: the
 * user would otherwise have to tap again for each lost response. Only for requests that change no data.
 */
export async function retryOnce<T>(ask: () => Promise<T>): Promise<T> {
  const [session, start, before] = [sessionNumber(), Date.now(), lostCount]
  const answer = await ask()
  if (answer || lostCount === before || Date.now() > start + MAX_WAIT) return answer
  await new Promise((done) => setTimeout(done, RETRY_PAUSE))
  return session === sessionNumber() ? ask() : answer
}

/**
 * Returns false if a response has a `response_status`, which means that the server refused the request. If a permission
 * is missing or the request was sent twice, the server's message is shown.
 */
export function handleResponseData(
  response: ApiResponse | string,
  show: (message: string) => unknown = toast,
): boolean {
  const { response_status, message } = typeof response === 'string' ? (JSON.parse(response) as ApiResponse) : response
  if (!response_status) return true
  if (['NO_ROLE', 'NO_PERS', 'RESUBMIT'].includes(response_status)) show(message ?? '')
  return false
}
