import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, inject } from 'vitest'
import { type Sandbox, startSandbox } from '../sandbox/server'

declare module 'vitest' {
  interface ProvidedContext {
    dist: string
  }
}

export interface Received {
  method: string
  path: string
  header: Record<string, string>
  body: Record<string, unknown>
}

/** A phone in front of a sandbox of its own. Every test starts with a fresh world, and none may leave an error. */
export function usePhone() {
  let sandbox: Sandbox
  let browser: Browser
  let contexts: BrowserContext[] = []
  const errors: string[] = []

  beforeAll(async () => {
    sandbox = await startSandbox({ dist: inject('dist') })
    browser = await chromium.launch({ executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
  })
  afterEach(async () => {
    await Promise.all(contexts.map((context) => context.close()))
    contexts = []
    await ask('/sandbox/reset', {})
    expect(errors.splice(0)).toEqual([])
  })
  afterAll(async () => {
    await browser?.close()
    await sandbox?.close()
  })

  async function ask<T>(path: string, body?: object): Promise<T> {
    const init = body && { method: 'POST', body: JSON.stringify(body), headers: { 'content-type': 'application/json' } }
    return (await fetch(sandbox.address + path, init)).json() as Promise<T>
  }

  return {
    /** Opens the app: signed in `as` somebody, signed out for '', as a plain visitor without. */
    async open(as?: string, route = '', options: Parameters<Browser['newContext']>[0] = {}): Promise<Page> {
      const context = await browser.newContext({
        viewport: { width: 375, height: 812 },
        deviceScaleFactor: 2,
        hasTouch: true,
        isMobile: true,
        locale: 'zh-CN',
        timezoneId: 'Asia/Shanghai',
        ...options,
      })
      contexts.push(context)
      const page = await context.newPage()
      page.setDefaultTimeout(8_000)
      page.on('pageerror', (error) => errors.push(String(error.stack ?? error)))
      await page.goto(`${sandbox.address}/${as === undefined ? '' : `?as=${as}`}${route && `#${route}`}`)
      return page
    },
    ask,
    /** What the servers were asked for on paths that begin so. */
    received: async (path: string): Promise<Received[]> =>
      (await ask<Received[]>('/sandbox/journal')).filter((request) => request.path.startsWith(path)),
    /** The next answer of a path. */
    next: (path: string, next: object) => ask('/sandbox/next', { path, ...next }),
    world: () => sandbox.world(),
  }
}
