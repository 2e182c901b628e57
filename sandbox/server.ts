import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { getRequestListener, type HttpBindings } from '@hono/node-server'
import { serveStatic } from '@hono/node-server/serve-static'
import { type ErrorHandler, Hono, type MiddlewareHandler } from 'hono'
import { compress } from 'hono/compress'
import { WebSocketServer } from 'ws'
import type { PushMessage } from '../src/platform/push'
import { serveAppPage } from './app_page'
import { guidePage } from './guide/guide'
import { routeModules } from './routes'
import { cookieLine, World } from './world/world'

/** A response that a test has set with POST `/sandbox/next`. The sandbox sends this response instead of its usual one. */
interface PresetResponse {
  method?: string
  /** Path of the request, with or without its query. A "*" at the end stands for any text. */
  path: string
  /** If both `status` and `body` are missing, the sandbox sends its usual response. */
  status?: number
  body?: unknown
  /** Time to wait before the response is sent, in ms. */
  delay?: number
  /** Holds the response back until POST `/sandbox/pass` is called with the same `path`. */
  held?: boolean
  /** Breaks the connection instead of sending a response. */
  drop?: boolean
  /** Number of requests that get this response, by default 1. 0: all requests until the next reset. */
  times?: number
}

export interface Sandbox {
  address: string
  world: () => World
  /** Requests of the app for which the sandbox has no route, such as "GET /some/path". */
  unknownRequests: string[]
  close: () => Promise<void>
}

type Env = { Bindings: HttpBindings }

function build(world: World, unknownRequests: string[], printsCodes: boolean): Hono {
  const app = new Hono()
  if (printsCodes)
    world.showCode = ({ to, type, code }) =>
      console.log(`  ${type === 'amount' ? 'Test transfer of' : 'Verification code'} ${code} to ${to}`)
  for (const addRoutes of routeModules) addRoutes(app, world)
  rejectHiddenRoutes(app)
  app.onError(handleError)
  app.notFound((c) => {
    const request = `${c.req.method} ${c.req.path}`
    unknownRequests.push(request)
    console.warn(`The sandbox doesn't know the request ${request}`)
    return c.json({ res: 'f', msg: '沙箱没有这个接口' }, 404)
  })
  return app
}

/** Reports errors in `/sandbox/…` requests, such as a missing field, with status 400. Any other error is a bug in the sandbox. */
const handleError: ErrorHandler = (error, c) => {
  if (c.req.path.startsWith('/sandbox/')) return c.json({ res: 'f', msg: error.message }, 400)
  console.error(error)
  return c.text('Internal Server Error', 500)
}

/** Throws if two routes match the same path. The second one would never run, as Hono uses the first match. */
function rejectHiddenRoutes({ routes }: Hono): void {
  const exactRoutes = routes.filter(({ path }) => !path.includes('*'))
  const covers = (one: string[], other: string[]) =>
    one.length === other.length && one.every((part, n) => part === other[n] || /^:\w+$/.test(part))
  for (const [n, { method, path }] of exactRoutes.entries()) {
    const first = exactRoutes
      .slice(0, n)
      .find((route) => route.method === method && covers(route.path.split('/'), path.split('/')))
    if (first) throw new Error(`${method} ${path} is never asked: ${first.path} stands before it`)
  }
}

/**
 * Starts the sandbox on a port of this machine. `dev` serves the app's sources instead of the build in `dist`. `pushes` sends
 * push messages to the open apps when something happens in the sandbox, and prints verification codes in the terminal.
 *
 * Tests and people control the sandbox over HTTP. `GET /sandbox` is a web page with links that open the app as each test user.
 * The other controls take and return JSON. `?` marks optional fields, `as` names a test user ("buyer"), times are in ms.
 *
 * - `GET /sandbox/people`: lists the test users, with their phone numbers and passwords.
 * - `GET /sandbox/journal`: lists the requests that the app has sent. `DELETE` clears the list.
 * - `GET /sandbox/codes`: lists verification codes, and amounts of test transfers to bank accounts, the newest first.
 * - `POST /sandbox/next {path, method?, status?, body?, delay?, held?, drop?, times?}`: sets the response to the next request
 *   for `path`. `PresetResponse` explains the fields.
 * - `POST /sandbox/pass {path}`: releases the responses for `path` that were set with `held`.
 * - `POST /sandbox/clock {now?, advance?}`: sets the servers' clock, or moves it by `advance`. Events that are now due happen.
 * - `POST /sandbox/push {title?, content?, payload?}`: sends a push message to all open apps.
 * - `POST /sandbox/wechat {outcome?}`: sets the result of WeChat requests: "ok", "cancel" or "fail".
 *   Without it, the app shows a dialog in which the user chooses the result.
 * - `POST /sandbox/bank {lead}`: sets the delay between the payment of an order and the change of the order's state.
 * - `POST /sandbox/reset`: restores the initial data, and discards everything that was set here.
 * - `POST /sandbox/sign {as}`: signs the contract of the user's company with the partner bank.
 * - `POST /sandbox/paid/:id_payment`: confirms a payment through WeChat. The app calls this itself.
 * - `GET /sandbox/auctions`: lists the lots, with state, times and price.
 * - `POST /sandbox/auctions/deposit {as, id}`: registers a deposit of the user's company for a lot.
 * - `POST /sandbox/auctions/qualification {as, id_bank_member}`: sets whether the user's company may buy
 *   at auctions. 0 or more: yes, -1: no, -2: its application is in review.
 * - `POST /sandbox/auctions/withdraw {id}`: takes a lot out of its auction.
 */
export async function startSandbox({ port = 0, dist = 'dist', dev = false, pushes = false } = {}): Promise<Sandbox> {
  const newWorld = () => {
    const fresh = new World()
    if (pushes) fresh.push = (to, message) => send({ to, ...message })
    return fresh
  }
  let world = newWorld()
  const unknownRequests: string[] = []
  let inner = build(world, unknownRequests, pushes)
  let presets: (PresetResponse & { passed?: Promise<void> })[] = []
  let held: { path: string; pass: () => void }[] = []
  let journal: object[] = []
  let wechat: string | undefined
  const reset = () => {
    for (const socket of [...world.sockets.values()].flatMap((sockets) => [...sockets])) socket.terminate()
    world.end()
    world = newWorld()
    unknownRequests.length = 0
    inner = build(world, unknownRequests, pushes)
    presets = []
    held = []
    journal = []
    wechat = undefined
  }

  const app = new Hono<Env>()
  app.use(compress())
  app.onError(handleError)

  app.get('/sandbox', async (c) => c.html(await guidePage(world)))
  app.get('/sandbox/people', (c) =>
    c.json(
      world.people.flatMap(({ as, good, user, password, pay_password, company }) =>
        as ? { as, phone: user.uphone, password, pay_password, company: company?.company_name ?? '', good } : [],
      ),
    ),
  )
  app.post('/sandbox/next', async (c) => {
    const preset = await c.req.json<PresetResponse>()
    if (typeof preset.path !== 'string') throw new Error('path is missing')
    if (typeof (preset.method ?? '') !== 'string') throw new Error('method is a word, such as POST')
    const within = (least: number, value: number, most = Infinity) => value >= least && value <= most
    if (!within(200, preset.status ?? 200, 599)) throw new Error('status is a number from 200 to 599')
    if (!within(0, preset.delay ?? 0)) throw new Error('delay is a number of milliseconds')
    if (!within(0, preset.times ?? 1)) throw new Error('times is a number')
    const passed = preset.held ? new Promise<void>((pass) => held.push({ path: preset.path, pass })) : undefined
    presets.push({ ...preset, passed })
    return c.json({})
  })
  app.post('/sandbox/pass', async (c) => {
    const { path } = await c.req.json<{ path: string }>()
    for (const response of held) if (response.path === path) response.pass()
    return c.json({})
  })
  app.get('/sandbox/journal', (c) => c.json(journal))
  app.delete('/sandbox/journal', (c) => c.json((journal = [])))
  app.post('/sandbox/clock', async (c) => {
    const { now, advance = 0 } = await c.req.json<{ now?: number; advance?: number }>()
    const moment = (now ?? world.now()) + advance
    if (!Number.isFinite(moment)) throw new Error('now and advance are numbers of milliseconds')
    world.setClock(moment)
    return c.json({ now: world.now() })
  })
  app.post('/sandbox/bank', async (c) => {
    const { lead } = await c.req.json<{ lead?: number }>()
    if (!(lead! >= 0))
      throw new Error('lead is how many milliseconds the bank knows of a payment before its order does')
    world.bankLead = lead!
    return c.json({})
  })
  app.post('/sandbox/reset', (c) => {
    reset()
    return c.json({})
  })
  app.get('/sandbox/codes', (c) => c.json(world.codes))
  app.get('/sandbox/wechat', (c) => c.json({ outcome: wechat }))
  app.post('/sandbox/wechat', async (c) => {
    const { outcome } = await c.req.json<{ outcome?: string }>()
    if (outcome && !['ok', 'cancel', 'fail'].includes(outcome)) throw new Error('outcome is ok, cancel or fail')
    wechat = outcome
    return c.json({})
  })
  app.post('/sandbox/push', async (c) => {
    const { title, content, payload } = await c.req.json<PushMessage>()
    if (!title && !content) throw new Error('title and content are missing')
    send({ title, content, payload })
    return c.json({ received: events.clients.size })
  })

  const server = createServer()
  const vite = dev
    ? await (
        await import('vite')
      ).createServer({ appType: 'custom', server: { middlewareMode: { server }, hmr: { server } } })
    : undefined
  app.get('/', (c) => serveAppPage(c, world, dist, vite))
  if (!dev) app.use('/assets/*', cacheForever, serveStatic({ root: dist, precompressed: true }))
  app.get('/kalvo.svg', serveStatic({ root: dev ? 'public' : dist }))

  app.all('*', async (c) => {
    const { pathname, search } = new URL(c.req.url)
    const headers = Object.fromEntries(c.req.raw.headers)
    delete headers['x-session-cookie']
    journal.push({
      method: c.req.method,
      path: pathname + search,
      header: { ...headers, Cookie: cookieLine(c.req.raw.headers) },
      body: c.req.method === 'GET' ? undefined : await bodyOf(c.req.raw.clone()),
    })

    const matches = ({ method, path }: PresetResponse) =>
      (!method || method.toUpperCase() === c.req.method) &&
      (path.endsWith('*') ? pathname.startsWith(path.slice(0, -1)) : path === pathname || path === pathname + search)
    // Presets with a limited number of uses take precedence, the oldest first. Otherwise the newest unlimited preset applies.
    const limited = presets.find((preset) => preset.times !== 0 && matches(preset))
    const preset = limited ?? presets.findLast(matches)
    if (limited) {
      limited.times = (limited.times ?? 1) - 1
      if (limited.times <= 0) presets = presets.filter((other) => other !== limited)
    }
    // Chosen before the delay: if the sandbox is reset in the meantime, the request must not change the new data.
    const servers = inner
    if (preset?.delay) await new Promise((done) => setTimeout(done, preset.delay))
    await preset?.passed
    if (preset?.drop) return brokenResponse()
    if (preset?.body !== undefined || preset?.status) {
      const text = typeof preset.body === 'string' ? preset.body : JSON.stringify(preset.body)
      return new Response(text || null, {
        status: preset.status ?? 200,
        headers: { 'content-type': 'application/json' },
      })
    }
    return servers.fetch(c.req.raw)
  })

  const handleRequest = getRequestListener(app.fetch)
  server.on('request', (request, response) =>
    vite && request.url !== '/' && !request.url!.startsWith('/?')
      ? vite.middlewares(request, response, () => void handleRequest(request, response))
      : void handleRequest(request, response),
  )
  const events = new WebSocketServer({ noServer: true })
  /** Sends a push message to all open apps. With `to`, only the apps of the user with this id show it. */
  const send = (message: PushMessage & { to?: number }) => {
    for (const client of events.clients) client.send(JSON.stringify(message))
  }
  const liveChannels = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, socket, head) => {
    const path = request.url!
    if (path === '/sandbox/events')
      events.handleUpgrade(request, socket, head, (client) => events.emit('connection', client, request))
    if (!path.startsWith('/websocket/')) return
    liveChannels.handleUpgrade(request, socket, head, (client) => {
      const sockets = world.sockets.get(path) ?? new Set()
      world.sockets.set(path, sockets.add(client))
      client.on('close', () => sockets.delete(client))
    })
  })
  await listen(server, port)
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    world: () => world,
    unknownRequests,
    close: async () => {
      await vite?.close()
      for (const client of [...events.clients, ...liveChannels.clients]) client.terminate()
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
    },
  }
}

/** Returns a response that breaks off after one byte. Without any response, browsers would repeat the request by themselves. */
const brokenResponse = () => new Response('{', { headers: { 'content-length': '2', connection: 'close' } })

const cacheForever: MiddlewareHandler = async (c, next) => {
  await next()
  c.header('Cache-Control', 'public, max-age=31536000, immutable')
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((done, fail) => {
    server.once('error', fail)
    server.listen(port, '127.0.0.1', done)
  })
}

/** Returns the body of a request for the journal: JSON and forms as objects, files as name, size and type. */
async function bodyOf(request: Request): Promise<unknown> {
  const type = request.headers.get('content-type') ?? ''
  try {
    if (type.includes('json')) return await request.json()
    if (!type.includes('form')) return (await request.text()) || undefined
    const fields = [...(await request.formData()).entries()]
    return Object.fromEntries(
      fields.map(([key, value]) => [
        key,
        typeof value === 'string' ? value : { file: value.name, size: value.size, type: value.type },
      ]),
    )
  } catch {
    return undefined
  }
}
