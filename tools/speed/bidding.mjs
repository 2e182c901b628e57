import { app, phone, share } from './phone.mjs'

const LOT = 70001
const BIDS = 15
const REST = 20 // seconds

/** The socket's own messages are kept back: a bid arrives when the measure says so. */
function takeLine() {
  window.WebSocket = class extends WebSocket {
    constructor(address) {
      super(address)
      if (address.includes('/goodsdetail/')) window.line = this
      this.addEventListener('message', (event) => event.isTrusted && event.stopImmediatePropagation())
    }
  }
}

/** Lets a bid arrive, and tells after how many milliseconds the frame that shows it has been drawn. */
function hear(bid) {
  const price = (bid.price_bid / 1_000).toLocaleString('en', { minimumFractionDigits: 3 })
  const start = performance.now()
  window.line.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ msg: bid }) }))
  return new Promise((done) => {
    const look = () =>
      requestAnimationFrame(() => {
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => (document.body.textContent.includes(price) ? done(performance.now() - start) : look())
        port2.postMessage(0)
      })
    look()
  })
}

/** The share of the processor that a page takes which nobody touches. */
async function work(page, client) {
  const spent = async () => {
    const { metrics } = await client.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration').value
  }
  await client.send('Performance.enable')
  const before = await spent()
  await page.waitForTimeout(REST * 1_000)
  return ((await spent()) - before) / REST
}

export async function measureBidding() {
  const { page, client, end } = await phone()
  await page.addInitScript(takeLine)
  const bids = page.waitForResponse((response) => response.url().includes(`/competitive/detail/${LOT}`))
  await page.goto(`${app}/?as=buyer#/moduleAuction/pages/goods/goods?id=${LOT}`)
  const [last] = (await (await bids).json()).data
  await page.waitForFunction(() => window.line?.readyState === 1)
  await page.waitForTimeout(15_000) // the app has settled

  const hidden = await page.addStyleTag({ content: '[role=timer] { display: none }' })
  const rest = await work(page, client)
  await hidden.evaluate((style) => style.remove())
  const countdown = (await work(page, client)) - rest
  console.log(`auction countdown: ${(countdown * 100).toFixed(1)} % of the processor (limit 2)`)
  const places = {
    'at the top': () => {},
    'over the list': () => page.getByText('竞买号', { exact: true }).last().scrollIntoViewIfNeeded(),
    'with the offer box open': () => page.getByRole('button', { name: '点击报价' }).last().click(),
  }
  let price = Number(last.price_bid)
  for (const [place, go] of Object.entries(places)) {
    await go()
    await page.waitForTimeout(1_500)
    const times = []
    for (let n = 0; n < BIDS; n++) {
      price += 50
      times.push(await page.evaluate(hear, { ...last, price_bid: price, ltm_bid: Date.now() }))
      await page.waitForTimeout(700)
    }
    console.log(`a new bid ${place}: shown after ${share(times, 0.5).toFixed(0)} ms (limit 50)`)
  }
  await end()
}
