// Builds the app, compressed beforehand, for whoever serves it.
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { findBrowser } from './setup.mjs'

const SCREEN = 60_000 // characters; what is larger is a library

export async function build(outDir) {
  const { build } = await import('vite')
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  const page = join(outDir, 'index.html')
  const start = await firstPaint(build)
  let html = readFileSync(page, 'utf8')
  const replace = (there, by) => {
    if (html.search(there) < 0) throw new Error(`The built page has no match for ${there}`)
    html = html.replace(there, by)
  }
  replace(/<div id="app">/, (div) => div + start)
  // The scripts are fetched at once and run when the screen has been painted; again, when the network failed just then.
  replace(
    /<script type="module" crossorigin src="(.*?)"><\/script>/,
    `<link rel="modulepreload" crossorigin href="$1" />
    <script type="module">
      const run = () => import('$1').catch((error) => (console.warn(error), setTimeout(run, 1000)))
      requestAnimationFrame(() => setTimeout(run))
    </script>`,
  )
  // The styles stand in the page. The link, which fetches nothing, tells screens that come later that they are there.
  replace(/<link rel="stylesheet" crossorigin href="(.*?)">/, (_, name) => {
    const css = readFileSync(join(outDir, name), 'utf8')
    return `<style>${css}</style><link rel="stylesheet" disabled href="${name}" />`
  })
  writeFileSync(page, html)
  for (const name of readdirSync(join(outDir, 'assets'))) {
    if (!/\.(js|css|svg)$/.test(name)) continue
    const path = join(outDir, 'assets', name)
    let text = readFileSync(path, 'utf8')
    // A screen is small and wanted whole, and so are the start and what screens share: the browser compiles them beside
    // the page, not piece by piece when they are needed.
    if (name.endsWith('.js') && (text.length < SCREEN || /^(index|pieces)-/.test(name)))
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

const SOURCES = [
  'src',
  'public',
  'test/gallery',
  'index.html',
  'vite.config.ts',
  'package-lock.json',
  'tools/build.mjs',
]

/** Tells one state of the sources, and of the settings that go into a build, from another. */
function fingerprint() {
  const settings = Object.entries(process.env).filter(([key]) => key.startsWith('VITE_'))
  const hash = createHash('sha256').update(JSON.stringify(settings))
  const add = (path) => {
    if (statSync(path).isDirectory()) for (const name of readdirSync(path).sort()) add(join(path, name))
    else hash.update(path).update(readFileSync(path))
  }
  SOURCES.forEach(add)
  return hash.digest('hex').slice(0, 16)
}

/** Builds into `dist` unless that already holds these sources, built with these settings. */
export async function buildOnce() {
  const state = fingerprint()
  if (existsSync('dist/built') && readFileSync('dist/built', 'utf8') === state) return
  await build('dist')
  writeFileSync('dist/built', state)
}

const BUILDS = 'node_modules/.builds'
const HOUR = 3_600_000 // longer than any run

/** For the browser roads: the build of these sources, made when there is none yet. Several runs can go side by side. */
export default async function setup({ provide }) {
  mkdirSync(BUILDS, { recursive: true })
  for (const name of readdirSync(BUILDS)) {
    const used = statSync(join(BUILDS, name), { throwIfNoEntry: false })?.mtimeMs
    if (used < Date.now() - HOUR) rmSync(join(BUILDS, name), { recursive: true, force: true })
  }
  provide('dist', await builtFor(fingerprint()))
  provide('browser', findBrowser())
}

async function builtFor(state) {
  const kept = join(BUILDS, state)
  if (existsSync(kept)) {
    utimesSync(kept, new Date(), new Date())
    return kept
  }
  const made = mkdtempSync(join(BUILDS, 'new-'))
  await build(made)
  if (fingerprint() !== state) return made // somebody has written meanwhile: nobody knows what it holds
  try {
    renameSync(made, kept)
    return kept
  } catch {
    return made // another run was faster
  }
}
