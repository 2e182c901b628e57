import { expect, test } from 'vitest'
import type { Path } from '../src/shell/routes'
import type { usePhone } from './phone'

/** How the servers behave in each test. `bodies` replace the sandbox's responses. `silent`: no response arrives. */
const SERVERS: { servers: string; as: string; bodies?: string[]; silent?: true }[] = [
  { servers: 'work', as: 'buyer' },
  { servers: 'work and the user is signed out', as: '' },
  { servers: 'refuse every request', as: 'buyer', bodies: ['{"res":"f","msg":"暂停服务"}'] },
  { servers: 'have no data', as: 'seller', bodies: ['{"res":"s","data":null}'] },
  { servers: 'send nonsense', as: 'buyer', bodies: ['<!doctype html>', '', '{"res":"s"}'] },
  { servers: 'never respond', as: 'buyer', bodies: [], silent: true },
]

const LOADING = '.bones, .busy'

type Queries = { [P in Path]?: string }

/**
 * Tests that all screens of a feature open and finish loading, however the servers behave. `queries` has the query of
 * each screen that needs one to load data: `{ '/moduleIC/pages/goods/goods_details': 'id=30001' }`. It is a function if
 * the ids come from the sandbox's data.
 */
export function testEveryScreen(
  phone: ReturnType<typeof usePhone>,
  paths: string[],
  queries: Queries | (() => Queries) = {},
): void {
  test.each(SERVERS)(
    'every screen of the feature opens and finishes loading when the servers $servers',
    async ({ as, bodies, silent }) => {
      // Starts on the gallery, which belongs to no feature: `openAll` notices only screens that weren't open before.
      const page = await phone.open(as, '/gallery', { deviceScaleFactor: 1 })
      await page.addStyleTag({ content: '* { transition: none !important; animation: none !important }' })
      if (bodies) await page.evaluate(answerWith, bodies)
      if (silent) await page.clock.install()

      const queryOf = typeof queries === 'function' ? queries() : queries
      const addresses = (paths as Path[]).map((path) => (queryOf[path] ? `${path}?${queryOf[path]}` : path))
      const failed = await page.evaluate(openAll, addresses)
      // Requests without a response time out after a minute. Some screens then send more requests, which time out too.
      for (let minutes = 0; silent && minutes < 10; minutes++) {
        await page.waitForTimeout(100)
        await page.clock.fastForward(61_000)
        if (minutes > 2 && !(await page.locator(LOADING).count())) break
      }
      const loading = await page.evaluate(findLoadingScreens, LOADING)
      expect([...failed, ...loading, ...(await page.evaluate(findRepeatedErrors))]).toEqual([])
    },
  )
}

/**
 * In the page: makes all requests return these bodies in turn, the third one with status 500. Without bodies, requests
 * never get a response.
 */
function answerWith(bodies: string[]): void {
  let asked = 0
  window.fetch = (_, init) =>
    new Promise((done, fail) => {
      const body = bodies[asked++ % bodies.length]
      if (body !== undefined) done(new Response(body, { status: body === bodies[2] ? 500 : 200 }))
      else init?.signal?.addEventListener('abort', () => fail(new Error('aborted')))
    })
}

/** In the page: opens the screens one on top of the other, and returns those that didn't open. */
async function openAll(addresses: string[]): Promise<string[]> {
  const top = () => document.querySelector('.screen:not(.under, .screen-leave-active)')
  const failed: string[] = []
  for (const address of addresses) {
    const before = top()
    const end = Date.now() + 10_000
    location.hash = address
    const isOpen = () => top() !== before && top()?.querySelector('.page > *')
    while (!isOpen() && Date.now() < end) await new Promise((done) => setTimeout(done, 5))
    if (!isOpen()) failed.push(`${address} was not shown within 10 seconds`)
  }
  return failed
}

/** In the page: returns the screens whose banner repeats an error that is already shown in place of their data. */
function findRepeatedErrors(): string[] {
  return [...document.querySelectorAll('.screen')].flatMap((screen) => {
    const bannerText = screen.querySelector('.banner.inside span')?.textContent
    const visible = [...screen.querySelectorAll('.blank small')].filter((text) => text.getClientRects().length)
    const errors = visible.map(({ textContent }) => textContent)
    return bannerText && errors.includes(bannerText)
      ? [`${screen.getAttribute('data-title')} shows this error twice: ${bannerText}`]
      : []
  })
}

/** In the page: waits until all screens have loaded. Returns those that still load after 8 seconds without progress. */
async function findLoadingScreens(loading: string): Promise<string[]> {
  const left = () => [...document.querySelectorAll(loading)]
  const waitForEnd = async (ms: number) => {
    let before = Infinity
    for (let end = Infinity; left().length && Date.now() < end; await new Promise((done) => setTimeout(done, 20))) {
      if (left().length < before) end = Date.now() + ms
      before = left().length
    }
  }
  await waitForEnd(8_000)
  // A screen loads only when it is on top. Goes back to screens that the sign-in screen has covered too early.
  const covered = left()[0]?.closest('.screen.under:not(.root)')
  while (covered?.isConnected && covered.matches('.under')) {
    history.back()
    await new Promise((done) => setTimeout(done, 50))
  }
  await waitForEnd(8_000)
  return left().map((element) => `${element.closest<HTMLElement>('.screen')?.dataset.title} still loads`)
}
