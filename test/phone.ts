import { type Browser, type BrowserContext, chromium, type Locator, type Page, type Route } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, inject } from 'vitest'
import { type Sandbox, startSandbox } from '../sandbox/server'

declare module 'vitest' {
  interface ProvidedContext {
    dist: string
    browser: string
  }
}

export interface ReceivedRequest {
  method: string
  path: string
  header: Record<string, string>
  body: Record<string, unknown>
}

/** Waits until the app runs. The start screen is part of the HTML page, so it is visible before the app runs. */
export const waitForApp = (page: Page) =>
  page.waitForFunction(() => '__vue_app__' in document.querySelector('#app')!, undefined, { timeout: 30_000 })

/** In the page: where the user tapped last. Undefined before the first tap and after scrolling. */
declare const finger: { x: number; y: number } | undefined

/** Pause between two taps in the same place, in ms. After a shorter pause, the app ignores taps on a new control. */
const PAUSE_BEFORE_TAP = 800

/** In the page: scrolls to the control, and returns whether the user last tapped there; undefined if it is covered. */
function isAtLastTap(it: Element): boolean | undefined {
  const middle = () => {
    const { x, y, width, height } = it.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  }
  const open = () => it.contains(document.elementFromPoint(middle().x, middle().y))
  const { y } = middle()
  if (!open()) it.scrollIntoView({ block: 'center', inline: 'center' })
  if (middle().y !== y) it.dispatchEvent(new WheelEvent('wheel', { bubbles: true })) // as if the user had scrolled
  if (!open()) return undefined
  return typeof finger === 'object' && Math.hypot(middle().x - finger.x, middle().y - finger.y) < 32
}

/** In the page: whether the app ignored the last tap because the tapped control had just appeared. */
declare const ignored: boolean | undefined

/** Waits until the control can be tapped, and `PAUSE_BEFORE_TAP` longer if the last tap was in the same place. */
async function waitUntilTappable(control: Locator, until = Date.now() + 10_000): Promise<void> {
  const element = await control.elementHandle()
  try {
    await element!.waitForElementState('stable')
    await element!.waitForElementState('enabled')
    const atLastTap = await element!.evaluate(isAtLastTap)
    if (atLastTap) await control.page().waitForTimeout(PAUSE_BEFORE_TAP)
    if (atLastTap !== undefined) return
  } catch {
    // The page replaced the element during these checks, so look for the new one.
  }
  if (Date.now() < until) await waitUntilTappable(control, until)
}

/**
 * Makes Playwright's `click` and `fill` wait like a person. By itself, Playwright taps a control as soon as it exists,
 * and the app ignores taps on controls that have just appeared. `page.mouse`, `page.touchscreen` and the second tap of
 * `dblclick` don't wait. Install `page.clock` before the first tap, otherwise the page's time jumps back.
 */
function tapLikeAPerson(page: Page): void {
  const prototype = Object.getPrototypeOf(page.locator('*')) as Locator & { patched?: boolean }
  if (prototype.patched) return
  const { click, dblclick, fill } = prototype
  Object.assign(prototype, {
    patched: true,
    async click(this: Locator, options?: Parameters<typeof click>[0]) {
      if (!options?.force && !options?.timeout) await waitUntilTappable(this)
      await click.call(this, options)
      if (options?.force || options?.trial || options?.delay) return // a long press isn't a tap
      const page = this.page()
      const wasIgnored = () => typeof ignored === 'boolean' && ignored
      if (!(await page.evaluate(wasIgnored).catch(() => false))) return
      await page.waitForTimeout(PAUSE_BEFORE_TAP)
      await click.call(this, options)
    },
    async dblclick(this: Locator, options?: Parameters<typeof dblclick>[0]) {
      await waitUntilTappable(this)
      return dblclick.call(this, options)
    },
    async fill(this: Locator, ...args: Parameters<typeof fill>) {
      if (!(await this.evaluate((field) => field === document.activeElement))) await this.click()
      return fill.call(this, ...args)
    },
  })
}

/**
 * Starts a sandbox and a browser for the test file, and returns functions that control them. Every test starts with new
 * data. It fails if the app logs an error or sends a request that the sandbox doesn't know.
 */
export function usePhone() {
  let sandbox: Sandbox
  let browser: Browser
  let contexts: BrowserContext[] = []
  const errors: string[] = []

  beforeAll(async () => {
    sandbox = await startSandbox({ dist: inject('dist') })
    browser = await chromium.launch({ executablePath: inject('browser') })
  })
  afterEach(async () => {
    await Promise.all(contexts.map((context) => context.close()))
    contexts = []
    errors.push(...sandbox.unknownRequests.map((request) => `The sandbox doesn't know the request ${request}`))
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
    /**
     * Opens the app signed in as the test user `as`, or signed out if `as` is ''. Each page reload starts the same way.
     * Without `as`, the app starts signed out, but a user who signs in stays signed in after a page reload.
     */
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
      // Stops the app from loading the code of all screens in advance, which would cost each test half a second.
      await context.addInitScript(
        () => void Object.defineProperty(navigator, 'connection', { value: { saveData: true } }),
      )
      await context.addInitScript(() => {
        const setFinger = (finger?: { x: number; y: number }) => Object.assign(window, { finger })
        addEventListener('click', ({ detail, x, y }) => detail && setFinger({ x, y }), true)
        addEventListener('click', () => Object.assign(window, { ignored: true }), true)
        document.addEventListener('click', () => Object.assign(window, { ignored: false }), true)
        addEventListener('wheel', () => setFinger(), true)
      })
      const page = await context.newPage()
      tapLikeAPerson(page)
      page.setDefaultTimeout(15_000)
      page.setDefaultNavigationTimeout(30_000)
      page.on('pageerror', (error) => errors.push(String(error.stack ?? error)))
      // Vue catches errors in components and logs them to the console.
      page.on('console', (line) => {
        if (line.type() === 'error' && !line.text().startsWith('Failed to load resource')) errors.push(line.text())
      })
      await page.goto(`${sandbox.address}/${as === undefined ? '' : `?as=${as}`}${route && `#${route}`}`)
      await waitForApp(page)
      return page
    },
    ask,
    /** Returns the requests that the servers have received on paths that begin with `path`. */
    requestsTo: async (path: string): Promise<ReceivedRequest[]> =>
      (await ask<ReceivedRequest[]>('/sandbox/journal')).filter((request) => request.path.startsWith(path)),
    /** Replaces the next response for a path; with `times: 0`, all further responses. */
    mockResponse: (path: string, next: object) => ask('/sandbox/next', { path, ...next }),
    /** Holds back the next response for a path until the returned function is called, so timing doesn't matter. */
    async holdResponse(path: string, next?: object): Promise<() => Promise<unknown>> {
      await ask('/sandbox/next', { path, held: true, ...next })
      return () => ask('/sandbox/pass', { path })
    },
    world: () => sandbox.world(),
  }
}

// The functions below act like a user: they use only the top screen, dialogs and toasts.
const TOP = '.screen:not(.under, .screen-leave-active)'
export const topScreen = (page: Page) => page.locator(TOP)

export const waitForScreen = (page: Page, title: string) => page.locator(`${TOP}[data-title="${title}"]`).waitFor()

export const press = (page: Page, name: string) => topScreen(page).getByRole('button', { name, exact: true }).click()

export const waitForBanner = (page: Page, text: string) =>
  topScreen(page).locator('.banner', { hasText: text }).waitFor()

export const waitForText = (page: Page, text: string | RegExp) => topScreen(page).getByText(text).first().waitFor()

export const waitForToast = (page: Page, text: string) => page.locator('.toast', { hasText: text }).waitFor()

export const answerDialog = (page: Page, answer: string) =>
  page.locator('.van-dialog').getByRole('button', { name: answer }).click()

export async function fillByPlaceholder(page: Page, entries: Record<string, string>): Promise<void> {
  for (const [placeholder, text] of Object.entries(entries))
    await topScreen(page).getByPlaceholder(placeholder).fill(text)
}

/** Handler for `page.route`: the server receives the request and acts on it, but its response gets lost. */
export async function loseResponse(route: Route): Promise<void> {
  await route.fetch()
  await route.abort()
}
