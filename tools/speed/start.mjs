import { app, emptyPage, phone, share } from './phone.mjs'

const ROUNDS = 25

/** Milliseconds until a text can be read and until taps are answered, and the KiB of script that came before it. */
async function start(address, text) {
  const { page, end } = await phone()
  await page.addInitScript((text) => {
    const when = (holds, tell) => {
      const look = () => (holds() ? requestAnimationFrame(() => tell(performance.now())) : requestAnimationFrame(look))
      look()
    }
    when(
      () => document.body?.innerText.includes(text),
      (time) => (window.stood = time),
    )
    when(
      () => document.querySelector('#app')?.__vue_app__,
      (time) => (window.lives = time),
    )
  }, text)
  await page.goto(address, { waitUntil: 'commit' })
  await page.waitForFunction(() => window.stood && window.lives)
  const found = await page.evaluate(() => ({
    stood: window.stood,
    lives: window.lives,
    script:
      performance
        .getEntriesByType('resource')
        .filter(({ name, responseEnd }) => name.endsWith('.js') && responseEnd <= window.stood)
        .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) / 1024,
  }))
  await end()
  return found
}

/** The app's start beside that of an empty page, in turns: the machine has its moods. */
export async function measureStart() {
  const rounds = []
  for (let round = 0; round < ROUNDS; round++) {
    const plain = await start(emptyPage, 'Hello')
    const whole = await start(`${app}/`, '欢迎')
    rounds.push({ stands: whole.stood / plain.stood, lives: whole.lives / plain.stood, script: whole.script })
  }
  const median = (key) =>
    share(
      rounds.map((round) => round[key]),
      0.5,
    )
  console.log(`start screen: shown after ${median('stands').toFixed(2)} times the time of an empty page (limit 1.25)`)
  console.log(`  responds to taps after ${median('lives').toFixed(2)} times that time (limit 1.75)`)
  console.log(`  ${median('script').toFixed(0)} KiB of script loaded before it is shown (limit 60)`)
}
