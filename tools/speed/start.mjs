import { app, emptyPage, phone, share } from './phone.mjs'

const ROUNDS = 25

/**
 * Opens a page. Returns the times in ms until it shows the text (`shownAt`) and until it reacts to taps (`readyAt`),
 * and the size in KiB of the scripts that were loaded before it showed the text (`script`).
 */
async function measurePage(address, text) {
  const { page, end } = await phone()
  await page.addInitScript((text) => {
    /** Calls `save` with the time of the first frame after the condition is met. */
    const when = (isMet, save) => {
      const poll = () => (isMet() ? requestAnimationFrame(() => save(performance.now())) : requestAnimationFrame(poll))
      poll()
    }
    when(
      () => document.body?.innerText.includes(text),
      (time) => (window.shownAt = time),
    )
    when(
      () => document.querySelector('#app')?.__vue_app__,
      (time) => (window.readyAt = time),
    )
  }, text)
  await page.goto(address, { waitUntil: 'commit' })
  await page.waitForFunction(() => window.shownAt && window.readyAt)
  const measured = await page.evaluate(() => ({
    shownAt: window.shownAt,
    readyAt: window.readyAt,
    script:
      performance
        .getEntriesByType('resource')
        .filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd <= window.shownAt)
        .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) / 1024,
  }))
  await end()
  return measured
}

/**
 * Compares the app's start with that of an empty Vue page. Measures the two alternately, because the speed of the
 * machine changes over time.
 */
export async function measureStart() {
  const rounds = []
  for (let round = 0; round < ROUNDS; round++) {
    const empty = await measurePage(emptyPage, 'Hello')
    const full = await measurePage(`${app}/`, '欢迎')
    rounds.push({ stands: full.shownAt / empty.shownAt, lives: full.readyAt / empty.shownAt, script: full.script })
  }
  const median = (key) =>
    share(
      rounds.map((round) => round[key]),
      0.5,
    )
  console.log(
    `start screen: takes ${median('stands').toFixed(2)} times as long to appear as an empty page (limit 1.25)`,
  )
  console.log(
    `  responds to taps after ${median('lives').toFixed(2)} times the time that the empty page takes to appear (limit 1.75)`,
  )
  console.log(`  ${median('script').toFixed(0)} KiB of scripts loaded before it appears (limit 60)`)
}
