import { app, phone, share } from './phone.mjs'

const LOT = 70001
const BIDS = 15
const IDLE_TIME = 20 // seconds

/** Runs in the page. Makes its WebSockets ignore messages of the server, so that only `showBid` delivers bids. */
function interceptSocket() {
  window.WebSocket = class extends WebSocket {
    constructor(address) {
      super(address)
      if (address.includes('/goodsdetail/')) window.bidSocket = this
      this.addEventListener('message', (event) => event.isTrusted && event.stopImmediatePropagation())
    }
  }
}

/** Runs in the page. Delivers a bid, and returns the time in ms until its price has been painted. */
function showBid(bid) {
  const price = (bid.price_bid / 1_000).toLocaleString('en', { minimumFractionDigits: 3 })
  const start = performance.now()
  window.bidSocket.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ msg: bid }) }))
  return new Promise((done) => {
    const check = () =>
      requestAnimationFrame(() => {
        // Checks in a message event, because these run after the frame has been painted.
        const { port1, port2 } = new MessageChannel()
        port1.onmessage = () => (document.body.textContent.includes(price) ? done(performance.now() - start) : check())
        port2.postMessage(0)
      })
    check()
  })
}

/** Returns the share of the processor's time that the page uses while nobody touches it, from 0 to 1. */
async function measureLoad(page, client) {
  const busySeconds = async () => {
    const { metrics } = await client.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'TaskDuration').value
  }
  await client.send('Performance.enable')
  const before = await busySeconds()
  await page.waitForTimeout(IDLE_TIME * 1_000)
  return ((await busySeconds()) - before) / IDLE_TIME
}

export async function measureBidding() {
  const { page, client, end } = await phone()
  await page.addInitScript(interceptSocket)
  const bids = page.waitForResponse((response) => response.url().includes(`/competitive/detail/${LOT}`))
  await page.goto(`${app}/?as=buyer#/moduleAuction/pages/goods/goods?id=${LOT}`)
  const [last] = (await (await bids).json()).data
  await page.waitForFunction(() => window.bidSocket?.readyState === 1)
  await page.waitForTimeout(15_000) // until the app has finished loading code in advance

  const hidden = await page.addStyleTag({ content: '[role=timer] { display: none }' })
  const loadWithoutCountdown = await measureLoad(page, client)
  await hidden.evaluate((style) => style.remove())
  const countdown = (await measureLoad(page, client)) - loadWithoutCountdown
  console.log(`auction countdown: ${(countdown * 100).toFixed(1)} % of the processor (limit 2)`)
  const states = {
    'page at the top': () => {},
    'page at the list of bids': () => page.getByText('竞买号', { exact: true }).last().scrollIntoViewIfNeeded(),
    'bid sheet open': () => page.getByRole('button', { name: '点击报价' }).last().click(),
  }
  let price = Number(last.price_bid)
  for (const [state, prepare] of Object.entries(states)) {
    await prepare()
    await page.waitForTimeout(1_500)
    const times = []
    for (let n = 0; n < BIDS; n++) {
      price += 50
      times.push(await page.evaluate(showBid, { ...last, price_bid: price, ltm_bid: Date.now() }))
      await page.waitForTimeout(700)
    }
    console.log(`new bid, ${state}: shown after ${share(times, 0.5).toFixed(0)} ms (limit 50)`)
  }
  await end()
}
