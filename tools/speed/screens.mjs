import { readFileSync } from 'node:fs'
import { TABS } from '../../src/shell/route_registry.ts'
import { app, phone, share } from './phone.mjs'

/** Query parameters for screens that show nothing without them. */
const QUERIES = {
  '/moduleIC/pages/goods/goods_details': 'id=8001',
  '/moduleIC/pages/list/ic_search_cate': 'cate_val=1&cate_id=1&cate_name=IC',
  '/moduleIC/pages/seek/seek_detail': 'id=1',
}
/** Not measured, because opening the sign-in screen signs the user out. The screens after it would be empty. */
const SIGN_IN = '/pages/personal/login'

/** Runs in the page. Opens and closes each screen, and returns the times in ms until their content was visible. */
async function openEach(addresses) {
  const top = () => document.querySelector('.screen:not(.under, .screen-leave-active)')
  const nextFrame = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)))
  const times = []
  for (const address of addresses) {
    const below = top()
    const start = performance.now()
    // Opens the screen at once, like a tap. After a real change of the URL, the browser would fire `popstate` later.
    history.replaceState(null, '', `#${address}`)
    dispatchEvent(new PopStateEvent('popstate'))
    const hasContent = (page) => page?.innerText.trim() || page?.querySelector('img, button')
    const isShown = () => top() !== below && hasContent(top()?.querySelector('.page'))
    do await nextFrame()
    while (!isShown() && performance.now() - start < 10_000)
    times.push(performance.now() - start)

    await new Promise((done) => setTimeout(done, 100))
    for (const until = performance.now() + 5_000; top() !== below; await nextFrame()) {
      if (performance.now() > until) throw new Error(`${address} does not close`)
      // Some dialogs ignore Escape (`ignoresBack`). This taps their only button.
      document.querySelector('.van-dialog__confirm:only-child')?.click()
      dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
    }
    await new Promise((done) => setTimeout(done, 250)) // until the closed screen has slid out
  }
  return times
}

/**
 * Measures how fast all screens except the tabs and the sign-in screen open, for the first and for the second time.
 * Then opens them once more, to find out whether closed screens leave elements or event listeners in memory.
 */
export async function measureScreens() {
  const paths = [...readFileSync('src/shell/routes.ts', 'utf8').matchAll(/^ {2}'(.+?)':/gm)]
    .map(([, path]) => path)
    .filter((path) => path !== SIGN_IN && !Object.values(TABS).includes(path))
  const addresses = paths.map((path) => (QUERIES[path] ? `${path}?${QUERIES[path]}` : path))

  const { page, client, end } = await phone()
  await page.goto(`${app}/?as=seller`)
  // Opens each tab first and waits until the app has loaded the code of the tab's screens, as it does for real users.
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

  const before = await countObjects(client)
  await page.evaluate(openEach, addresses)
  const after = await countObjects(client)
  const [nodes, listeners] = after.map((count, n) => count - before[n])
  console.log(
    `opened and closed again, they leave ${nodes} DOM nodes and ${listeners} event listeners in memory (aim 0)`,
  )
  await end()
}

/** Returns the numbers of DOM nodes and event listeners in memory, after a garbage collection. */
async function countObjects(client) {
  await client.send('Performance.enable')
  await client.send('HeapProfiler.collectGarbage')
  const { metrics } = await client.send('Performance.getMetrics')
  return ['Nodes', 'JSEventListeners'].map((name) => metrics.find((metric) => metric.name === name).value)
}
