import { app, phone } from './phone.mjs'

const ROWS = 500
const SPEEDS = [1_000, 3_000] // pixels per second: slow scrolling while reading, and a fast flick
const SECONDS = 3

/**
 * The lists to measure. For each: the test user, the screen's route, a part of the URL that the rows are loaded from,
 * and the field with the rows' ids, unless rows may have the same id.
 */
const LISTS = {
  sellers: ['buyer', '/moduleIC/pages/list/ic_search?code=STM32F103C8T6', '/anon/ic/query/pc'],
  orders: ['buyer', '/moduleIC/pages/list/buyer_order_list', '/icorder/', 'id_order'],
  statements: ['buyer', '/moduleIC/pages/bank/bank_statement', '/zjpay/', 'id'],
  listings: ['seller', '/moduleIC/pages/goods/publish_list', '/ic/page', 'id'],
  bids: ['buyer', '/moduleAuction/pages/goods/goods?id=70005', '/competitive/detail/', 'ltm_bid'],
}

/** Repeats the rows of a response until it has 500. `key`: the field that gets a different id in each row. */
function lengthen(response, key) {
  const rows = Array.isArray(response.data) ? response.data : response.data?.list
  if (!rows?.length || (key && !(key in rows[0]))) return
  const row = (n) => rows[n % rows.length]
  const manyRows = Array.from({ length: ROWS }, (_, n) => (key ? { ...row(n), [key]: 9_000_000 - n } : row(n)))
  if (rows === response.data) response.data = manyRows
  else Object.assign(response.data, { list: manyRows, total_page: 1, totalPage: 1 })
}

/**
 * Scrolls the page. Returns how many frames per second were shown (`rate`) and how many frames had blank parts
 * (`torn`). Reads both from the browser's trace: the page itself can't measure them, because another thread scrolls.
 */
async function scroll(page, client, speed) {
  const browser = page.context().browser()
  await browser.startTracing(page, { categories: ['cc', 'benchmark'] })
  await client.send('Input.synthesizeScrollGesture', { x: 180, y: 600, yDistance: -speed * SECONDS, speed })
  const { traceEvents } = JSON.parse(await browser.stopTracing())
  const frames = new Map()
  for (const { name, ts, args } of traceEvents) {
    const frame = name === 'PipelineReporter' && args?.frame_reporter
    if (!frame || frame.scroll_state === 'SCROLL_NONE' || !frame.state.includes('PRESENTED')) continue
    frames.set(frame.frame_sequence, { ts, torn: frame.has_missing_content })
  }
  const times = [...frames.values()].map(({ ts }) => ts / 1e6)
  return {
    rate: (frames.size - 1) / (Math.max(...times) - Math.min(...times)),
    torn: [...frames.values()].filter(({ torn }) => torn).length,
  }
}

export async function measureScrolling() {
  for (const [name, [as, route, path, key]] of Object.entries(LISTS)) {
    const { page, client, end } = await phone()
    await page.route(
      (url) => url.pathname.includes(path),
      async (request) => {
        const response = await request.fetch()
        const json = await response.json()
        lengthen(json, key)
        await request.fulfill({ response, json })
      },
    )
    await page.goto(`${app}/?as=${as}#${route}`)
    // Counts the rows instead of measuring the list, because rows that aren't visible yet have no height.
    const hasRows = (rows) =>
      document.querySelectorAll('.screen:not(.under) .page :is(article, li, .bids p)').length >= rows
    await page.waitForFunction(hasRows, ROWS, { timeout: 120_000 })
    await page.waitForTimeout(5_000) // until the app has finished loading code in advance
    for (const speed of SPEEDS) {
      const { rate, torn } = await scroll(page, client, speed)
      console.log(
        `list of ${ROWS} ${name}, scrolled at ${speed} pixels a second: ${rate.toFixed(1)} frames a second (aim 60), ${torn} frames with blank parts (aim 0)`,
      )
    }
    await end()
  }
}
