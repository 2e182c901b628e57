import { readFileSync } from 'node:fs'
import { TABS } from '../../src/shell/route_registry.ts'
import { app, phone, share } from './phone.mjs'

/** What a screen needs to have something to show. */
const QUERIES = {
  '/moduleIC/pages/goods/goods_details': 'id=8001',
  '/moduleIC/pages/list/ic_search_cate': 'cate_val=1&cate_id=1&cate_name=IC',
  '/moduleIC/pages/seek/seek_detail': 'id=1',
}
/** Opening it signs out, and so nothing can be measured after it. */
const SIGN_IN = '/pages/personal/login'

/** In the page: the milliseconds from the tap until each screen can be read. */
async function openEach(addresses) {
  const top = () => document.querySelector('.screen:not(.under, .screen-leave-active)')
  const frame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const times = []
  for (const address of addresses) {
    const below = top()
    const from = performance.now()
    // As a tap does it, at once: a real change of the address would arrive later.
    history.replaceState(null, '', `#${address}`)
    dispatchEvent(new PopStateEvent('popstate'))
    const drawn = (page) => page?.innerText.trim() || page?.querySelector('img, button')
    const stands = () => top() !== below && drawn(top()?.querySelector('.page'))
    do await frame()
    while (!stands() && performance.now() - from < 10_000)
    times.push(performance.now() - from)

    await new Promise((done) => setTimeout(done, 100))
    for (const until = performance.now() + 5_000; top() !== below; await frame()) {
      if (performance.now() > until) throw new Error(`${address} does not close`)
      // A notice with a single button goes when that is tapped, which it takes after half a second.
      document.querySelector('.van-dialog__confirm:only-child')?.click()
      dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    }
    await new Promise((done) => setTimeout(done, 250)) // it slides out
  }
  return times
}

/** All screens but the sign-in: their first opening, their second one, and what a third one of each leaves behind. */
export async function measureScreens() {
  const paths = [...readFileSync('src/shell/routes.ts', 'utf8').matchAll(/^ {2}'(.+?)':/gm)]
    .map(([, path]) => path)
    .filter((path) => path !== SIGN_IN && !Object.values(TABS).includes(path))
  const addresses = paths.map((path) => (QUERIES[path] ? `${path}?${QUERIES[path]}` : path))

  const { page, client, end } = await phone()
  await page.goto(`${app}/?as=seller`)
  // Whoever opens a screen has been on the tab that leads to it, where its code was fetched.
  for (const path of Object.values(TABS)) {
    await page.evaluate((path) => void (location.hash = path), path)
    await page.waitForLoadState('networkidle')
    await page.waitForTimeout(5_000)
  }

  for (const [round, limit] of [
    ['first', 100],
    ['second', 75],
  ]) {
    const times = await page.evaluate(openEach, addresses)
    const slowest = addresses
      .map((address, n) => ({ name: address.replace(/\?.*/, '').split('/').at(-1), time: times[n] }))
      .sort((a, b) => b.time - a.time)
      .slice(0, 8)
    console.log(
      `${addresses.length} screens, opened for the ${round} time: 95 % are shown within ${share(times, 0.95).toFixed(0)} ms (limit ${limit})`,
    )
    console.log(`  slowest, in ms: ${slowest.map(({ name, time }) => `${name} ${time.toFixed(0)}`).join(', ')}`)
  }

  const before = await held(client)
  await page.evaluate(openEach, addresses)
  const after = await held(client)
  const [nodes, listeners] = after.map((count, n) => count - before[n])
  console.log(
    `opened and closed again, they leave ${nodes} DOM nodes and ${listeners} event listeners in memory (aim 0)`,
  )
  await end()
}

/** The nodes and listeners that the page holds, once what nobody uses has been cleared away. */
async function held(client) {
  await client.send('Performance.enable')
  await client.send('HeapProfiler.collectGarbage')
  const { metrics } = await client.send('Performance.getMetrics')
  return ['Nodes', 'JSEventListeners'].map((name) => metrics.find((metric) => metric.name === name).value)
}
