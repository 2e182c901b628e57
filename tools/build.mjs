// Builds the app, compressed beforehand, for whoever serves it.
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { findBrowser } from './setup.mjs'

const SCREEN = 60_000 // characters; what is larger is a library

export async function build(outDir) {
  const { build } = await import('vite')
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  const page = join(outDir, 'index.html')
  const start = await firstPaint(build)
  const html = readFileSync(page, 'utf8')
    .replace('<div id="app">', () => `<div id="app">${start}`)
    // The scripts are fetched at once and run when the screen has been painted.
    .replace(
      /<script type="module" crossorigin src="(.*?)"><\/script>/,
      `<link rel="modulepreload" crossorigin href="$1" />
    <script type="module">requestAnimationFrame(() => setTimeout(() => import('$1')))</script>`,
    )
  writeFileSync(page, html)
  for (const name of readdirSync(join(outDir, 'assets'))) {
    if (!/\.(js|css|svg)$/.test(name)) continue
    const path = join(outDir, 'assets', name)
    let text = readFileSync(path, 'utf8')
    // A screen is small and wanted whole: the browser compiles it beside the page, not piece by piece when it is tapped.
    if (name.endsWith('.js') && text.length < SCREEN)
      writeFileSync(path, (text = `//# allFunctionsCalledOnLoad\n${text}`))
    writeFileSync(`${path}.br`, brotliCompressSync(text))
    writeFileSync(`${path}.gz`, gzipSync(text))
  }
}

/** The start screen's markup, drawn here as the browser would draw it. */
async function firstPaint(build) {
  const outDir = mkdtempSync(resolve('node_modules/.first-paint-'))
  Object.assign(globalThis, {
    window: globalThis,
    location: new URL('http://localhost/'),
    requestAnimationFrame: () => 0,
  })
  globalThis.navigator ??= { userAgent: '' }
  try {
    await build({ logLevel: 'warn', ssr: { noExternal: true }, build: { ssr: 'src/first_paint.ts', outDir } })
    const { firstPaint } = await import(join(outDir, 'first_paint.js'))
    globalThis.document = { createElement: () => ({}) } // only now: Vue takes it for a browser's when it loads
    return await firstPaint()
  } finally {
    delete globalThis.document
    rmSync(outDir, { recursive: true, force: true })
  }
}

const SOURCES = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json', 'tools/build.mjs']

function newest(path) {
  const { mtimeMs } = statSync(path)
  if (!statSync(path).isDirectory()) return mtimeMs
  return Math.max(mtimeMs, ...readdirSync(path).map((name) => newest(join(path, name))))
}

/** Builds into `dist` unless that already holds these sources, built with these settings. */
export async function buildOnce() {
  const settings = Object.entries(process.env).filter(([key]) => key.startsWith('VITE_'))
  const state = JSON.stringify([Math.max(...SOURCES.map(newest)), settings])
  try {
    if (readFileSync('dist/built', 'utf8') === state) return
  } catch {
    // Not built yet.
  }
  await build('dist')
  writeFileSync('dist/built', state)
}

/** For the browser roads: a build of their own, so that several runs can go side by side. */
export default async function setup({ provide }) {
  const dist = await mkdtemp(join(tmpdir(), 'kalvo-'))
  await build(dist)
  provide('dist', dist)
  provide('browser', findBrowser())
  return () => rmSync(dist, { recursive: true, force: true })
}
