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

/** Sends one request. No answer within a minute, or none at all, is `undefined`. */
export const http = {
  async send(request: HttpRequest): Promise<HttpResponse | undefined> {
    try {
      return device.native ? await fromShell(request) : await fromBrowser(request)
    } catch {
      return undefined
    }
  },
}

async function fromBrowser({ method, url, headers, body }: HttpRequest): Promise<HttpResponse> {
  // A page may not set `Cookie`. The line travels under another name, and the host that serves the app turns it back.
  const { Cookie, ...rest } = headers
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), LIMIT)
  try {
    const response = await fetch(url, {
      method,
      body,
      headers: Cookie === undefined ? rest : { ...rest, 'X-Session-Cookie': Cookie },
      credentials: 'omit',
      cache: 'no-store',
      signal: limit.signal,
    })
    return { status: response.status, text: await response.text() }
  } finally {
    clearTimeout(timer)
  }
}

async function fromShell({ method, url, headers, body }: HttpRequest): Promise<HttpResponse> {
  const { CapacitorHttp } = await import('@capacitor/core')
  const form = body instanceof FormData ? await parts(body) : undefined
  const response = await CapacitorHttp.request({
    method,
    url,
    headers: form ? { ...headers, 'Content-Type': 'multipart/form-data' } : headers,
    data: form ?? body,
    dataType: form ? 'formData' : undefined,
    responseType: 'text',
    connectTimeout: LIMIT,
    readTimeout: LIMIT,
  })
  const { data } = response
  return { status: response.status, text: typeof data === 'string' ? data : JSON.stringify(data) }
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
        fileName: value.name,
      })
  }
  return list
}

export function base64(file: Blob): Promise<string> {
  return new Promise((done, fail) => {
    const reader = new FileReader()
    reader.onload = () => done(String(reader.result).replace(/^.*?,/, ''))
    reader.onerror = () => fail(reader.error)
    reader.readAsDataURL(file)
  })
}
