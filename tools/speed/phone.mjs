// Sets up the speed measurements: builds and serves the app and, for comparison, an empty Vue page. `phone()` opens a
// page in a browser that is as slow as a phone.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { chromium } from 'playwright-core'
import { build } from 'vite'
import { startSandbox } from '../../sandbox/server.ts'
import { build as buildApp } from '../build.mjs'
import { findBrowser } from '../setup.mjs'

const dir = mkdtempSync(join(tmpdir(), 'kalvo-speed-'))

// Creates the empty page inside the project, so that it uses the same version of Vue as the app.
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
await build({
  configFile: false,
  root: empty,
  logLevel: 'warn',
  build: { outDir: join(dir, 'empty'), emptyOutDir: true },
})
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
const sandbox = await startSandbox({ dist: join(dir, 'app') })
const browser = await chromium.launch({ executablePath: findBrowser() })

export const emptyPage = `http://127.0.0.1:${emptyServer.address().port}/`
export const app = sandbox.address

/** Opens an empty browser page with the size of a phone. Its processor is slowed down by the factor 4. */
export async function phone() {
  const context = await browser.newContext({
    viewport: { width: 375, height: 812 },
    deviceScaleFactor: 2,
    hasTouch: true,
  })
  const page = await context.newPage()
  const client = await context.newCDPSession(page)
  await client.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  return { page, client, end: () => context.close() }
}

/** Returns a percentile of the numbers: `part` 0.5 is the median, 0.95 a value that 95 % don't exceed. */
export const share = (list, part) => [...list].sort((a, b) => a - b)[Math.floor((list.length - 1) * part)]

export async function end() {
  await browser.close()
  await sandbox.close()
  emptyServer.close()
  rmSync(dir, { recursive: true, force: true })
}
