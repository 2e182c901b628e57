import { app, phone } from './phone.mjs'

const ROWS = 500
const SPEEDS = [1_000, 3_000] // reading, and a fling
const SECONDS = 3

/** Long lists: who sees one, where, the answer that fills it, and what tells its rows apart. */
const LISTS = {
  sellers: ['buyer', '/moduleIC/pages/list/ic_search?code=STM32F103C8T6', '/anon/ic/query/pc'],
  orders: ['buyer', '/moduleIC/pages/list/buyer_order_list', '/icorder/', 'id_order'],
  statements: ['buyer', '/moduleIC/pages/bank/bank_statement', '/zjpay/', 'id'],
  listings: ['seller', '/moduleIC/pages/goods/publish_list', '/ic/page', 'id'],
  bids: ['buyer', '/moduleAuction/pages/goods/goods?id=70005', '/competitive/detail/', 'ltm_bid'],
}

/** Makes the few rows of an answer many. */
function lengthen(answer, key) {
  const rows = Array.isArray(answer.data) ? answer.data : answer.data?.list
  if (!rows?.length || (key && !(key in rows[0]))) return
  const row = (n) => rows[n % rows.length]
  const many = Array.from({ length: ROWS }, (_, n) => (key ? { ...row(n), [key]: 9_000_000 - n } : row(n)))
  if (rows === answer.data) answer.data = many
  else Object.assign(answer.data, { list: many, total_page: 1, totalPage: 1 })
}

/**
 * The frames that reached the screen in each second of scrolling, and how many of them lacked a part of the list. The
 * browser scrolls beside the page's own work, which therefore is not what is counted.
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
        const answer = await response.json()
        lengthen(answer, key)
        await request.fulfill({ response, json: answer })
      },
    )
    await page.goto(`${app}/?as=${as}#${route}`)
    // Rows out of sight have no height yet.
    const long = (rows) =>
      document.querySelectorAll('.screen:not(.under) .page :is(article, li, .bids p)').length >= rows
    await page.waitForFunction(long, ROWS, { timeout: 120_000 })
    await page.waitForTimeout(5_000) // the app has settled
    for (const speed of SPEEDS) {
      const { rate, torn } = await scroll(page, client, speed)
      console.log(
        `list of ${ROWS} ${name}, scrolled at ${speed} pixels a second: ${rate.toFixed(1)} frames a second (aim 60), ${torn} with a blank part (aim 0)`,
      )
    }
    await end()
  }
}
