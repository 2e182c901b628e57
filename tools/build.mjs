// Builds the app, with compressed copies of its files for web servers.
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

const MAX_SCREEN_LENGTH = 60_000 // characters; larger files contain libraries

export async function build(outDir) {
  const { build } = await import('vite')
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  const page = join(outDir, 'index.html')
  const start = await firstPaint(build)
  let html = readFileSync(page, 'utf8')
  const replace = (pattern, replacement) => {
    if (html.search(pattern) < 0) throw new Error(`The built page has no match for ${pattern}`)
    html = html.replace(pattern, replacement)
  }
  replace(/<div id="app">/, (div) => div + start)
  // The browser loads the script at once, but runs it only after the first paint. If loading fails, the
  // page retries every second.
  replace(
    /<script type="module" crossorigin src="(.*?)"><\/script>/,
    `<link rel="modulepreload" crossorigin href="$1" />
    <script type="module">
      const run = () => import('$1').catch((error) => (console.warn(error), setTimeout(run, 1000)))
      requestAnimationFrame(() => setTimeout(run))
    </script>`,
  )
  // Puts the CSS into the page. The disabled link loads nothing, but it keeps Vite from loading this CSS again together
  // with another screen.
  replace(/<link rel="stylesheet" crossorigin href="(.*?)">/, (_, name) => {
    const css = readFileSync(join(outDir, name), 'utf8')
    return `<style>${css}</style><link rel="stylesheet" disabled href="${name}" />`
  })
  writeFileSync(page, html)
  for (const name of readdirSync(join(outDir, 'assets'))) {
    if (!/\.(js|css|svg)$/.test(name)) continue
    const path = join(outDir, 'assets', name)
    let text = readFileSync(path, 'utf8')
    // `allFunctionsCalledOnLoad` makes Chrome compile the whole file in the background, not each function at its first
    // call. That is faster for screens and their shared code, but not for libraries, of which only parts are used.
    if (name.endsWith('.js') && (text.length < MAX_SCREEN_LENGTH || /^(index|pieces)-/.test(name)))
      writeFileSync(path, (text = `//# allFunctionsCalledOnLoad\n${text}`))
    writeFileSync(`${path}.br`, brotliCompressSync(text))
    writeFileSync(`${path}.gz`, gzipSync(text))
  }
}

/** Renders the start screen to HTML. For this, it makes a temporary build of the app that runs in Node.js. */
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
    // Defined only now: if `document` existed while Vue loads, Vue would assume that it runs in a browser.
    globalThis.document = { createElement: () => ({}) }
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

/** Returns a hash of the sources and of the build settings. If it is unchanged, an existing build is still valid. */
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

/** Builds the app into `dist`, unless `dist` is up to date. */
export async function buildOnce() {
  const hash = fingerprint()
  if (existsSync('dist/built') && readFileSync('dist/built', 'utf8') === hash) return
  await build('dist')
  writeFileSync('dist/built', hash)
}

const BUILDS = 'node_modules/.builds'
const MAX_AGE = 3_600_000 // ms since a build was last used; longer than any test run

/**
 * Prepares the browser tests: Vitest calls this once before them. Finds or makes a build of the current sources, and
 * deletes old builds. Several test runs can do this at the same time.
 */
export default async function setup({ provide }) {
  mkdirSync(BUILDS, { recursive: true })
  for (const name of readdirSync(BUILDS)) {
    const lastUsed = statSync(join(BUILDS, name), { throwIfNoEntry: false })?.mtimeMs
    if (lastUsed < Date.now() - MAX_AGE) rmSync(join(BUILDS, name), { recursive: true, force: true })
  }
  provide('dist', await findOrBuild(fingerprint()))
  provide('browser', findBrowser())
}

/** Returns the folder with the build for this hash of the sources. Builds the app if there is none. */
async function findOrBuild(hash) {
  const folder = join(BUILDS, hash)
  if (existsSync(folder)) {
    utimesSync(folder, new Date(), new Date())
    return folder
  }
  const newFolder = mkdtempSync(join(BUILDS, 'new-'))
  await build(newFolder)
  if (fingerprint() !== hash) return newFolder // a source has changed during the build, so later runs must not reuse it
  try {
    renameSync(newFolder, folder)
    return folder
  } catch {
    return newFolder // another test run has finished the same build first
  }
}
