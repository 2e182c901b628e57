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

const TIMEOUT = 60_000

/** Runs a request. Returns undefined if it fails or takes longer than a minute. */
export async function withTimeout<T>(run: (signal: AbortSignal) => Promise<T>): Promise<T | undefined> {
  const controller = new AbortController()
  const timedOut = new Promise<undefined>((done) => controller.signal.addEventListener('abort', () => done(undefined)))
  const timer = setTimeout(() => controller.abort(), TIMEOUT)
  try {
    return await Promise.race([run(controller.signal), timedOut])
  } catch {
    return undefined
  } finally {
    clearTimeout(timer)
  }
}

export const http = {
  /** Sends a request. Returns undefined if no response came within a minute. */
  send: (request: HttpRequest): Promise<HttpResponse | undefined> =>
    withTimeout((signal) => (device.native ? sendFromPhone(request) : sendFromBrowser(request, signal))),
}

async function sendFromBrowser(
  { method, url, headers, body }: HttpRequest,
  signal: AbortSignal,
): Promise<HttpResponse> {
  // Browsers don't let a page set the header `Cookie`, so it is sent as `X-Session-Cookie`. The host that serves the
  // app changes the name back.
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

async function sendFromPhone({ method, url, headers, body }: HttpRequest): Promise<HttpResponse> {
  const { CapacitorHttp } = await import('@capacitor/core')
  const form = body instanceof FormData ? await fieldsOf(body) : undefined
  const { status, data } = await CapacitorHttp.request({
    method,
    url,
    headers: form ? { ...headers, 'Content-Type': 'multipart/form-data' } : headers,
    data: form ?? body,
    dataType: form ? 'formData' : undefined,
    responseType: 'text',
    connectTimeout: TIMEOUT,
    readTimeout: TIMEOUT,
  }).catch(recoverNumber)
  return { status, text: typeof data === 'string' ? data : JSON.stringify(data) }
}

/**
 * Recovers a response from Android's error message. Android throws an error if a response is just a number of more than
 * 32 bits, such as a time in ms. The message contains that number.
 */
function recoverNumber({ message }: Error): { status: number; data: string } {
  const data = /^For input string: "(\d+)"/.exec(message)?.[1]
  if (!data) throw new Error(message)
  return { status: 200, data }
}

/** Converts a form into the list of fields that `CapacitorHttp` expects. */
async function fieldsOf(form: FormData) {
  const list = []
  for (const [key, value] of form.entries()) {
    if (typeof value === 'string') list.push({ key, value, type: 'string' })
    else
      list.push({
        key,
        value: await base64(value),
        type: 'base64File',
        contentType: value.type,
        fileName: headerSafeName(value.name),
      })
  }
  return list
}

/**
 * Prepares a file name for the header of an upload. Android sends only the low byte of each character. So for Android,
 * the name is converted to UTF-8, and each byte becomes one character of the result.
 */
function headerSafeName(name: string): string {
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
