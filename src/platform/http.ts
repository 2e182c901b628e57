import { device } from './device'

export interface HttpRequest {
  method: 'GET' | 'POST' | 'PUT'
  url: string
  headers: Record<string, string>
  body?: string | FormData
}

export interface HttpResponse {
  status: number
  text: string
}

const LIMIT = 60_000

/** What has not come within a minute, or failed, is `undefined`. */
export async function withTimeout<T>(fetch: (limit: AbortSignal) => Promise<T>): Promise<T | undefined> {
  const limit = new AbortController()
  const late = new Promise<undefined>((done) => limit.signal.addEventListener('abort', () => done(undefined)))
  const timer = setTimeout(() => limit.abort(), LIMIT)
  try {
    return await Promise.race([fetch(limit.signal), late])
  } catch {
    return undefined
  } finally {
    clearTimeout(timer)
  }
}

export const http = {
  /** Sends one request. */
  send: (request: HttpRequest): Promise<HttpResponse | undefined> =>
    withTimeout((limit) => (device.native ? fromShell(request) : fromBrowser(request, limit))),
}

async function fromBrowser({ method, url, headers, body }: HttpRequest, signal: AbortSignal): Promise<HttpResponse> {
  // A page may not set `Cookie`. The line travels under another name, and the host that serves the app turns it back.
  const { Cookie, ...rest } = headers
  const response = await fetch(url, {
    method,
    body,
    headers: Cookie === undefined ? rest : { ...rest, 'X-Session-Cookie': Cookie },
    credentials: 'omit',
    cache: 'no-store',
    signal,
  })
  return { status: response.status, text: await response.text() }
}

async function fromShell({ method, url, headers, body }: HttpRequest): Promise<HttpResponse> {
  const { CapacitorHttp } = await import('@capacitor/core')
  const form = body instanceof FormData ? await parts(body) : undefined
  const { status, data } = await CapacitorHttp.request({
    method,
    url,
    headers: form ? { ...headers, 'Content-Type': 'multipart/form-data' } : headers,
    data: form ?? body,
    dataType: form ? 'formData' : undefined,
    responseType: 'text',
    connectTimeout: LIMIT,
    readTimeout: LIMIT,
  }).catch(bareNumber)
  return { status, text: typeof data === 'string' ? data : JSON.stringify(data) }
}

/** Android's shell reads answers by itself, and fails at a number of more than 32 bits, such as a time. It names it, though. */
function bareNumber({ message }: Error): { status: number; data: string } {
  const data = /^For input string: "(\d+)"/.exec(message)?.[1]
  if (!data) throw new Error(message)
  return { status: 200, data }
}

/** A form in the shape in which it crosses into the phone shell. */
async function parts(form: FormData) {
  const list = []
  for (const [key, value] of form.entries()) {
    if (typeof value === 'string') list.push({ key, value, type: 'string' })
    else
      list.push({
        key,
        value: await base64(value),
        type: 'base64File',
        contentType: value.type,
        fileName: headerText(value.name),
      })
  }
  return list
}

/** A file's name as it can stand in a header. Android's shell writes only the lower half of each character: those of UTF-8. */
function headerText(name: string): string {
  const safe = name.replace(/["\r\n]/g, encodeURIComponent)
  return device.kind === 'android' ? String.fromCharCode(...new TextEncoder().encode(safe)) : safe
}

export function base64(file: Blob): Promise<string> {
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result).replace(/^.*?,/, ''))
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(file)
  })
}
