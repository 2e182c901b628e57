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

/** The start screen can be seen a moment before the app has taken it over. */
export const waitForApp = (page: Page) =>
  page.waitForFunction(() => '__vue_app__' in document.querySelector('#app')!, undefined, { timeout: 30_000 })

/** Where the finger was last, in the page. */
declare const finger: { x: number; y: number } | undefined

/** Whoever looks before he taps leaves what has just come up in the place of his last tap that long. */
const PAUSE_BEFORE_TAP = 800

/** In the page: whether the finger has last tapped where this lies; nothing while something else lies over it. */
function isAtLastTap(it: Element): boolean | undefined {
  const middle = () => {
    const { x, y, width, height } = it.getBoundingClientRect()
    return { x: x + width / 2, y: y + height / 2 }
  }
  const open = () => it.contains(document.elementFromPoint(middle().x, middle().y))
  const { y } = middle()
  if (!open()) it.scrollIntoView({ block: 'center', inline: 'center' })
  if (middle().y !== y) it.dispatchEvent(new WheelEvent('wheel', { bubbles: true })) // no list moves by itself
  if (!open()) return undefined
  return typeof finger === 'object' && Math.hypot(middle().x - finger.x, middle().y - finger.y) < 32
}

/** In the page: whether the app has ignored the last tap, because something had just come to lie there by itself. */
declare const ignored: boolean | undefined

/** Waits until the control can be tapped, and looks at it when it lies where the last tap was. */
async function waitUntilTappable(control: Locator, until = Date.now() + 10_000): Promise<void> {
  const element = await control.elementHandle()
  try {
    await element!.waitForElementState('stable')
    await element!.waitForElementState('enabled')
    const again = await element!.evaluate(isAtLastTap)
    if (again) await control.page().waitForTimeout(PAUSE_BEFORE_TAP)
    if (again !== undefined) return
  } catch {
    // It has been drawn anew meanwhile.
  }
  if (Date.now() < until) await waitUntilTappable(control, until)
}

/**
 * Playwright taps as soon as something is there, and writes into what nobody has tapped. The app takes such taps for
 * impatience. So the hand of the roads is a person's. `dblclick`, `page.mouse` and `page.touchscreen` stay impatient.
 * `page.clock` is installed before the first tap, or the page's time jumps back.
 */
function tapLikeAPerson(page: Page): void {
  const hand = Object.getPrototypeOf(page.locator('*')) as Locator & { taught?: boolean }
  if (hand.taught) return
  const { click, dblclick, fill } = hand
  Object.assign(hand, {
    taught: true,
    async click(this: Locator, options?: Parameters<typeof click>[0]) {
      if (!options?.force && !options?.timeout) await waitUntilTappable(this)
      await click.call(this, options)
      if (options?.force || options?.trial || options?.delay) return // who holds it means no tap
      const page = this.page()
      const again = () => typeof ignored === 'boolean' && ignored
      if (!(await page.evaluate(again).catch(() => false))) return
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

/** A phone in front of a sandbox of its own. Every test starts with a fresh world, and none may leave an error. */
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
    errors.push(...sandbox.unknownRequests.map((request) => `The sandbox has no ${request}`))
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
      // The code of all screens, fetched ahead, would cost each road half a second of the processor's time.
      await context.addInitScript(
        () => void Object.defineProperty(navigator, 'connection', { value: { saveData: true } }),
      )
      await context.addInitScript(() => {
        const put = (finger?: { x: number; y: number }) => Object.assign(window, { finger })
        addEventListener('click', ({ detail, x, y }) => detail && put({ x, y }), true)
        addEventListener('click', () => Object.assign(window, { ignored: true }), true)
        document.addEventListener('click', () => Object.assign(window, { ignored: false }), true)
        addEventListener('wheel', () => put(), true)
      })
      const page = await context.newPage()
      tapLikeAPerson(page)
      page.setDefaultTimeout(15_000)
      page.setDefaultNavigationTimeout(30_000)
      page.on('pageerror', (error) => errors.push(String(error.stack ?? error)))
      // What fails inside a screen is caught by Vue, which reports it here.
      page.on('console', (line) => {
        if (line.type() === 'error' && !line.text().startsWith('Failed to load resource')) errors.push(line.text())
      })
      await page.goto(`${sandbox.address}/${as === undefined ? '' : `?as=${as}`}${route && `#${route}`}`)
      await waitForApp(page)
      return page
    },
    ask,
    /** What the servers were asked for on paths that begin so. */
    requestsTo: async (path: string): Promise<ReceivedRequest[]> =>
      (await ask<ReceivedRequest[]>('/sandbox/journal')).filter((request) => request.path.startsWith(path)),
    /** The next answer of a path. */
    mockResponse: (path: string, next: object) => ask('/sandbox/next', { path, ...next }),
    /** The same, held back until the function is called that this gives: nobody has to be quicker than an answer. */
    async holdResponse(path: string, next?: object): Promise<() => Promise<unknown>> {
      await ask('/sandbox/next', { path, held: true, ...next })
      return () => ask('/sandbox/pass', { path })
    },
    world: () => sandbox.world(),
  }
}

// What a person does and sees on the screen that lies on top.
const TOP = '.screen:not(.under, .screen-leave-active)'
export const topScreen = (page: Page) => page.locator(TOP)

/** The screen with this title has opened. */
export const waitForScreen = (page: Page, title: string) => page.locator(`${TOP}[data-title="${title}"]`).waitFor()

export const press = (page: Page, name: string) => topScreen(page).getByRole('button', { name, exact: true }).click()

/** The message banner says so. */
export const waitForBanner = (page: Page, text: string) =>
  topScreen(page).locator('.banner', { hasText: text }).waitFor()

export const waitForText = (page: Page, text: string | RegExp) => topScreen(page).getByText(text).first().waitFor()

export const waitForToast = (page: Page, text: string) => page.locator('.toast', { hasText: text }).waitFor()

/** Answers the question in the dialog. */
export const answerDialog = (page: Page, answer: string) =>
  page.locator('.van-dialog').getByRole('button', { name: answer }).click()

/** Types into the entries that show these words. */
export async function fillByPlaceholder(page: Page, entries: Record<string, string>): Promise<void> {
  for (const [words, text] of Object.entries(entries)) await topScreen(page).getByPlaceholder(words).fill(text)
}

/** For `page.route`: the server does what is asked, and its answer never arrives. */
export async function loseResponse(route: Route): Promise<void> {
  await route.fetch()
  await route.abort()
}
