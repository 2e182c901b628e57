// Builds the app, compressed beforehand, for whoever serves it.
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { mkdtemp } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { brotliCompressSync, gzipSync } from 'node:zlib'
import { findBrowser } from './setup.mjs'

export async function build(outDir) {
  const { build } = await import('vite')
  await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  for (const name of readdirSync(join(outDir, 'assets'))) {
    if (!/\.(js|css|svg)$/.test(name)) continue
    const path = join(outDir, 'assets', name)
    const text = readFileSync(path)
    writeFileSync(`${path}.br`, brotliCompressSync(text))
    writeFileSync(`${path}.gz`, gzipSync(text))
  }
}

const SOURCES = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json']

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
