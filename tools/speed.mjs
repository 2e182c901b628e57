// Measures the start against an empty Vue page, a screen change, and the scrolling of a long list, on a phone-like
// processor (slowed four times). Not a test: it depends on the machine, which should do nothing else meanwhile.
// Each time is the median of several starts, taken in turns.
import { createServer } from 'node:http'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { build as buildApp } from './build.mjs'
import { findBrowser, installPackages } from './setup.mjs'

const ROUNDS = 9
installPackages()
const dir = mkdtempSync(join(tmpdir(), 'kalvo-speed-'))

// The empty page stands inside the project, so that it takes the same Vue.
const empty = join('node_modules', '.empty-page')
mkdirSync(empty, { recursive: true })
writeFileSync(
  join(empty, 'index.html'),
  '<!doctype html><div id="app"></div><script type="module" src="./main.js"></script>',
)
writeFileSync(
  join(empty, 'main.js'),
  "import { createApp, h } from 'vue'\ncreateApp({ render: () => h('p', 'Hello') }).mount('#app')\n",
)
await build({ configFile: false, root: empty, logLevel: 'warn', build: { outDir: join(dir, 'empty') } })
await buildApp(join(dir, 'app'))

const TYPES = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css', '.svg': 'image/svg+xml' }
const emptyServer = createServer((request, response) => {
  const name = request.url === '/' ? '/index.html' : request.url
  try {
    const body = gzipSync(readFileSync(join(dir, 'empty', name)))
    response
      .writeHead(200, { 'content-type': TYPES[extname(name)] ?? 'text/plain', 'content-encoding': 'gzip' })
      .end(body)
  } catch {
    response.writeHead(404).end()
  }
}).listen(0, '127.0.0.1')
const { startSandbox } = await import('../sandbox/server.ts')
const sandbox = await startSandbox({ dist: join(dir, 'app') })

const browser = await chromium.launch({ executablePath: findBrowser() })
const median = (list) => list.sort((a, b) => a - b)[Math.floor(list.length / 2)]

async function phone() {
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
  })
  const page = await context.newPage()
  const client = await context.newCDPSession(page)
  await client.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return { context, page, client }
}

/** Milliseconds until a text can be read, and the KiB of script that came before it. */
async function start(address, text) {
  const { context, page } = await phone()
  await page.addInitScript((text) => {
    const look = () => {
      if (!document.body?.innerText.includes(text)) return requestAnimationFrame(look)
      requestAnimationFrame(() => (window.stood = performance.now()))
    }
    look()
  }, text)
  await page.goto(address, { waitUntil: 'commit' })
  const stood = await (await page.waitForFunction(() => window.stood)).jsonValue()
  const script = await page.evaluate(
    (stood) =>
      performance
        .getEntriesByType('resource')
        .filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd <= stood)
        .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) / 1024,
    stood,
  )
  return { context, page, stood, script }
}

const ROWS = 500

/** Frames a second while 500 sellers pass by at so many pixels a second. */
async function scroll(speed) {
  const path = '/anon/ic/query/pc'
  const post = (to, body) =>
    fetch(sandbox.address + to, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    })
  const answer = await (await post(path, { code: 'STM32F103C8T6', page_no: 1, page_size: 20 })).json()
  const sellers = answer.data.list
  answer.data.list = Array.from({ length: ROWS }, (_, n) => sellers[n % sellers.length])
  await post('/sandbox/next', { path, body: answer })

  const { context, page, client } = await phone()
  await page.goto(`${sandbox.address}/?as=buyer#/moduleIC/pages/list/ic_search?code=STM32F103C8T6`)
  await page.waitForFunction((rows) => document.querySelectorAll('article').length >= rows, ROWS, { timeout: 120_000 })
  await page.waitForTimeout(5_000) // the app has settled
  await page.evaluate(() => {
    const from = performance.now()
    window.frames = 0
    const count = () => {
      window.frames++
      window.rate = (window.frames * 1_000) / (performance.now() - from)
      requestAnimationFrame(count)
    }
    requestAnimationFrame(count)
  })
  await client.send('Input.synthesizeScrollGesture', { x: 180, y: 500, yDistance: -speed * 3, speed })
  const rate = await page.evaluate(() => window.rate)
  await context.close()
  return rate
}

const times = { empty: [], app: [], screen: [] }
let script = 0
for (let round = 0; round < ROUNDS; round++) {
  const plain = await start(`http://127.0.0.1:${emptyServer.address().port}/`, 'Hello')
  times.empty.push(plain.stood)
  await plain.context.close()

  const app = await start(`${sandbox.address}/?as=buyer`, '欢迎')
  times.app.push(app.stood)
  script = Math.max(script, app.script)
  await app.page.waitForTimeout(2_500) // the app has settled, as for most taps
  const change = app.page.evaluate(
    () =>
      new Promise((done) => {
        const button = [...document.querySelectorAll('.tabs button')].at(-1)
        const from = performance.now()
        button.click()
        const look = () =>
          document.querySelector('.screen:not(.under) .page')?.innerText.trim() &&
          document.querySelectorAll('.screen').length > 1
            ? setTimeout(() => done(performance.now() - from)) // this frame draws it
            : requestAnimationFrame(look)
        requestAnimationFrame(look)
      }),
  )
  times.screen.push(await change)
  await app.context.close()
}
const [plain, app, screen] = [times.empty, times.app, times.screen].map(median)
console.log(`empty page   ${plain.toFixed(0)} ms`)
console.log(`start screen ${app.toFixed(0)} ms, ${(app / plain).toFixed(2)} times the empty page (at most 1.5)`)
console.log(`script before it ${script.toFixed(0)} KiB (at most 100)`)
console.log(`another screen ${screen.toFixed(0)} ms after the tap (at most 100)`)

for (const speed of [1_000, 3_000]) {
  console.log(`${ROWS} rows at ${speed} pixels a second: ${(await scroll(speed)).toFixed(0)} frames a second (60)`)
}

await browser.close()
await sandbox.close()
emptyServer.close()
rmSync(dir, { recursive: true, force: true })
