import { expect, test } from 'vitest'
import type { Path } from '../src/shell/routes'
import type { usePhone } from './phone'

/** How the servers can behave towards somebody. Without bodies the sandbox answers as it does. */
const SERVERS: { servers: string; as: string; bodies?: string[]; silent?: true }[] = [
  { servers: 'sound', as: 'buyer' },
  { servers: 'sound, for somebody signed out', as: '' },
  { servers: 'refusing', as: 'buyer', bodies: ['{"res":"f","msg":"暂停服务"}'] },
  { servers: 'empty-handed', as: 'seller', bodies: ['{"res":"s","data":null}'] },
  { servers: 'senseless', as: 'buyer', bodies: ['<!doctype html>', '', '{"res":"s"}'] },
  { servers: 'silent', as: 'buyer', bodies: [], silent: true },
]

const LOADING = '.bones, .busy'

type Queries = { [P in Path]?: string }

/**
 * Every screen of a room, by its path, stands, whatever the servers answer, and keeps no indicator up. `queries` are what a screen
 * needs to have something to ask for: `{ '/moduleIC/pages/goods/goods_details': 'id=30001' }`. What only the world knows
 * comes from a function.
 */
export function testEveryScreen(
  phone: ReturnType<typeof usePhone>,
  room: string[],
  queries: Queries | (() => Queries) = {},
): void {
  test.each(SERVERS)('every screen stands when the servers are $servers', async ({ as, bodies, silent }) => {
    // From a screen that no room has, so that each of them opens.
    const page = await phone.open(as, '/gallery', { deviceScaleFactor: 1 })
    await page.addStyleTag({ content: '* { transition: none !important; animation: none !important }' })
    if (bodies) await page.evaluate(answerWith, bodies)
    if (silent) await page.clock.install()

    const given = typeof queries === 'function' ? queries() : queries
    const addresses = (room as Path[]).map((path) => (given[path] ? `${path}?${given[path]}` : path))
    const failed = await page.evaluate(openAll, addresses)
    // What nobody answers is given up after a minute; some screens then ask for something else.
    for (let minutes = 0; silent && minutes < 10; minutes++) {
      await page.waitForTimeout(100)
      await page.clock.fastForward(61_000)
      if (minutes > 2 && !(await page.locator(LOADING).count())) break
    }
    const loading = await page.evaluate(indicators, LOADING)
    expect([...failed, ...loading, ...(await page.evaluate(toldTwice))]).toEqual([])
  })
}

/** In the page: every request gets one of these answers in turn, the third one as a failure; or none at all. */
function answerWith(bodies: string[]): void {
  let asked = 0
  window.fetch = (_, init) =>
    new Promise((done, fail) => {
      const body = bodies[asked++ % bodies.length]
      if (body !== undefined) done(new Response(body, { status: body === bodies[2] ? 500 : 200 }))
      else init?.signal?.addEventListener('abort', () => fail(new Error('aborted')))
    })
}

/** In the page: opens the screens on each other, and tells those that never stood. */
async function openAll(addresses: string[]): Promise<string[]> {
  const top = () => document.querySelector('.screen:not(.under, .screen-leave-active)')
  const failed: string[] = []
  for (const address of addresses) {
    const before = top()
    const end = Date.now() + 10_000
    location.hash = address
    const stands = () => top() !== before && top()?.querySelector('.page > *')
    while (!stands() && Date.now() < end) await new Promise((done) => setTimeout(done, 5))
    if (!stands()) failed.push(`${address} never stood`)
  }
  return failed
}

/** In the page: tells the screens whose banner repeats what stands in the place of their data. */
function toldTwice(): string[] {
  return [...document.querySelectorAll('.screen')].flatMap((screen) => {
    const said = screen.querySelector('.banner.inside span')?.textContent
    const seen = [...screen.querySelectorAll('.blank small')].filter((face) => face.getClientRects().length)
    const faces = seen.map(({ textContent }) => textContent)
    return said && faces.includes(said) ? [`${screen.getAttribute('data-title')} says twice: ${said}`] : []
  })
}

/** In the page: tells the screens that still say that they load, although nothing more of it has ended for a while. */
async function indicators(loading: string): Promise<string[]> {
  const left = () => [...document.querySelectorAll(loading)]
  const over = async (ms: number) => {
    let before = Infinity
    for (let end = Infinity; left().length && Date.now() < end; await new Promise((done) => setTimeout(done, 20))) {
      if (left().length < before) end = Date.now() + ms
      before = left().length
    }
  }
  await over(8_000)
  // A late sign-in can cover a screen before its first moment on top, which is when it starts to load.
  const covered = left()[0]?.closest('.screen.under:not(.root)')
  while (covered?.isConnected && covered.matches('.under')) {
    history.back()
    await new Promise((done) => setTimeout(done, 50))
  }
  await over(8_000)
  return left().map((element) => `${element.closest<HTMLElement>('.screen')?.dataset.title} still loads`)
}
