import { app, phone } from './phone.mjs'

const ROWS = 500

async function post(to, body) {
  const answer = await fetch(app + to, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  })
  return answer.json()
}

/** Frames a second while 500 sellers pass by at so many pixels a second. */
async function scroll(speed) {
  const path = '/anon/ic/query/pc'
  const answer = await post(path, { code: 'STM32F103C8T6', page_no: 1, page_size: 20 })
  const sellers = answer.data.list
  answer.data.list = Array.from({ length: ROWS }, (_, n) => sellers[n % sellers.length])
  await post('/sandbox/next', { path, body: answer })

  const { page, client, end } = await phone()
  await page.goto(`${app}/?as=buyer#/moduleIC/pages/list/ic_search?code=STM32F103C8T6`)
  await page.waitForFunction((rows) => document.querySelectorAll('article').length >= rows, ROWS, { timeout: 120_000 })
  await page.waitForTimeout(5_000) // the app has settled
  await page.evaluate(() => {
    const from = performance.now()
    window.frames = 0
    const count = () => {
      window.frames++
      window.rate = (window.frames * 1_000) / (performance.now() - from)
      requestAnimationFrame(count)
    }
    requestAnimationFrame(count)
  })
  await client.send('Input.synthesizeScrollGesture', { x: 180, y: 500, yDistance: -speed * 3, speed })
  const rate = await page.evaluate(() => window.rate)
  await end()
  return rate
}

export async function measureScrolling() {
  for (const speed of [1_000, 3_000])
    console.log(`${ROWS} rows at ${speed} pixels a second: ${(await scroll(speed)).toFixed(0)} frames a second (60)`)
}
