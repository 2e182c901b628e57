// Takes a picture of a screen: npm run look -- buyer /pages/personal/personal [out.png] [--long]
// On the way there it taps and fills in: --tap=编辑 --fill=请输入会员名=林晓航. The app must be running; PORT names where.
import { chromium } from 'playwright-core'
import { findBrowser } from './setup.mjs'

const [options, [as = '', route = '', out = 'screen.png']] = [true, false].map((option) =>
  process.argv.slice(2).filter((arg) => arg.startsWith('--') === option),
)
const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2 })
page.setDefaultTimeout(5_000)
page.setDefaultNavigationTimeout(60_000) // the first time, the sources are still being built
page.on('pageerror', (error) => console.error('Uncaught:', error))
await page.goto(`http://localhost:${process.env.PORT ?? 8080}/?as=${as}${route && `#${route}`}`)
await page.locator('.screen:not(.under) > .page > *').first().waitFor()
await page.waitForTimeout(800)

/** Of what is called so, the one that lies on top. */
const named = (one, other) => one.or(other).and(page.locator(':not(.screen.under *)')).last()
const steps = {
  '--tap': (name) =>
    named(page.getByRole('button', { name, exact: true }), page.getByText(name, { exact: true })).click(),
  '--fill': (name, text) => named(page.getByPlaceholder(name), page.getByLabel(name)).fill(text),
}
for (const option of options) {
  const [step, name, text] = option.split('=')
  await steps[step]?.(name, text).catch(() => console.error(`${option}: no such element on the screen`))
  await page.waitForTimeout(600)
}
if (options.includes('--long')) {
  const height = await page.evaluate(() =>
    Math.max(...[...document.querySelectorAll('.page')].map((e) => e.scrollHeight)),
  )
  await page.setViewportSize({ width: 375, height: Math.max(812, height) })
  await page.waitForTimeout(200)
}
await page.screenshot({ path: out })
await browser.close()
