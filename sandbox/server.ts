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

/** The next answers of a path, in place of the real ones. */
interface Next {
  method?: string
  path: string
  status?: number
  body?: unknown
  delay?: number
  /** It waits until `/sandbox/pass` lets its path go on. */
  held?: boolean
  /** No answer at all: the connection breaks. */
  drop?: boolean
  /** How often; 0 until the reset. */
  times?: number
}

export interface Sandbox {
  address: string
  world: () => World
  /** What the app has asked for and no room answers. */
  unknownRequests: string[]
  close: () => Promise<void>
}

type Env = { Bindings: HttpBindings }

function build(world: World, missing: string[], aloud: boolean): Hono {
  const app = new Hono()
  if (aloud)
    world.showCode = ({ to, type, code }) =>
      console.log(`  ${type === 'amount' ? 'Test transfer of' : 'Verification code'} ${code} to ${to}`)
  for (const room of routeModules) room(app, world)
  refuseHidden(app)
  app.onError(refuse)
  app.notFound((c) => {
    const request = `${c.req.method} ${c.req.path}`
    missing.push(request)
    console.warn(`The sandbox doesn't know the request ${request}`)
    return c.json({ res: 'f', msg: '沙箱没有这个接口' }, 404)
  })
  return app
}

/** A control that makes no sense is refused, and changes nothing. Anything else is a fault of the sandbox's own. */
const refuse: ErrorHandler = (error, c) => {
  if (c.req.path.startsWith('/sandbox/')) return c.json({ res: 'f', msg: error.message }, 400)
  console.error(error)
  return c.text('Internal Server Error', 500)
}

/** Two rooms that answer the same path would each believe that it is theirs; the second one is never asked. */
function refuseHidden({ routes }: Hono): void {
  const own = routes.filter(({ path }) => !path.includes('*'))
  const covers = (one: string[], other: string[]) =>
    one.length === other.length && one.every((part, n) => part === other[n] || /^:\w+$/.test(part))
  for (const [n, { method, path }] of own.entries()) {
    const first = own.slice(0, n).find((one) => one.method === method && covers(one.path.split('/'), path.split('/')))
    if (first) throw new Error(`${method} ${path} is never asked: ${first.path} stands before it`)
  }
}

/**
 * Starts the servers on one port of this machine. `dev` serves the app's sources in place of the built app; `pushes` lets
 * what happens reach the running apps at once, and shows codes in the terminal.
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
  let nexts: (Next & { passed?: Promise<void> })[] = []
  let held: { path: string; pass: () => void }[] = []
  let journal: object[] = []
  let wechat: string | undefined
  const reset = () => {
    for (const line of [...world.sockets.values()].flatMap((here) => [...here])) line.terminate()
    world.end()
    world = newWorld()
    unknownRequests.length = 0
    inner = build(world, unknownRequests, pushes)
    nexts = []
    held = []
    journal = []
    wechat = undefined
  }

  const app = new Hono<Env>()
  app.use(compress())
  app.onError(refuse)

  app.get('/sandbox', async (c) => c.html(await guidePage(world)))
  app.get('/sandbox/people', (c) =>
    c.json(
      world.people.flatMap(({ as, good, user, password, pay_password, company }) =>
        as ? { as, phone: user.uphone, password, pay_password, company: company?.company_name ?? '', good } : [],
      ),
    ),
  )
  app.post('/sandbox/next', async (c) => {
    const next = await c.req.json<Next>()
    if (typeof next.path !== 'string') throw new Error('path is missing')
    if (typeof (next.method ?? '') !== 'string') throw new Error('method is a word, such as POST')
    const within = (least: number, value: number, most = Infinity) => value >= least && value <= most
    if (!within(200, next.status ?? 200, 599)) throw new Error('status is a number from 200 to 599')
    if (!within(0, next.delay ?? 0)) throw new Error('delay is a number of milliseconds')
    if (!within(0, next.times ?? 1)) throw new Error('times is a number')
    const passed = next.held ? new Promise<void>((pass) => held.push({ path: next.path, pass })) : undefined
    nexts.push({ ...next, passed })
    return c.json({})
  })
  app.post('/sandbox/pass', async (c) => {
    const { path } = await c.req.json<{ path: string }>()
    for (const one of held) if (one.path === path) one.pass()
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
  if (!dev) app.use('/assets/*', forGood, serveStatic({ root: dist, precompressed: true }))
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

    const fits = ({ method, path }: Next) =>
      (!method || method.toUpperCase() === c.req.method) &&
      (path.endsWith('*') ? pathname.startsWith(path.slice(0, -1)) : path === pathname || path === pathname + search)
    // Those that are counted come in their order, and before the last one that stays.
    const counted = nexts.find((next) => next.times !== 0 && fits(next))
    const next = counted ?? nexts.findLast(fits)
    if (counted) {
      counted.times = (counted.times ?? 1) - 1
      if (counted.times <= 0) nexts = nexts.filter((other) => other !== counted)
    }
    const servers = inner // what comes late changes nothing in the next world
    if (next?.delay) await new Promise((done) => setTimeout(done, next.delay))
    await next?.passed
    if (next?.drop) return brokenOff()
    if (next?.body !== undefined || next?.status) {
      const text = typeof next.body === 'string' ? next.body : JSON.stringify(next.body)
      return new Response(text || null, { status: next.status ?? 200, headers: { 'content-type': 'application/json' } })
    }
    return servers.fetch(c.req.raw)
  })

  const answer = getRequestListener(app.fetch)
  server.on('request', (request, response) =>
    vite && request.url !== '/' && !request.url!.startsWith('/?')
      ? vite.middlewares(request, response, () => void answer(request, response))
      : void answer(request, response),
  )
  const events = new WebSocketServer({ noServer: true })
  /** To every running app; one of somebody else than `to` passes it over. */
  const send = (message: PushMessage & { to?: number }) => {
    for (const client of events.clients) client.send(JSON.stringify(message))
  }
  const lines = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, socket, head) => {
    const path = request.url!
    if (path === '/sandbox/events')
      events.handleUpgrade(request, socket, head, (client) => events.emit('connection', client, request))
    if (!path.startsWith('/websocket/')) return
    lines.handleUpgrade(request, socket, head, (client) => {
      const here = world.sockets.get(path) ?? new Set()
      world.sockets.set(path, here.add(client))
      client.on('close', () => here.delete(client))
    })
  })
  await listen(server, port)
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}`,
    world: () => world,
    unknownRequests,
    close: async () => {
      await vite?.close()
      for (const client of [...events.clients, ...lines.clients]) client.terminate()
      server.closeAllConnections()
      await new Promise((done) => server.close(done))
    },
  }
}

/** Ends before its end. When a connection breaks without any answer, a browser asks again by itself. */
const brokenOff = () => new Response('{', { headers: { 'content-length': '2', connection: 'close' } })

const forGood: MiddlewareHandler = async (c, next) => {
  await next()
  c.header('Cache-Control', 'public, max-age=31536000, immutable')
}

function listen(server: Server, port: number): Promise<void> {
  return new Promise((done, fail) => {
    server.once('error', fail)
    server.listen(port, '127.0.0.1', done)
  })
}

/** A body as it reads best: a record where it is one, the names and sizes of files. */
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
