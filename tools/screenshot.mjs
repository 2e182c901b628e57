// Takes a screenshot of a screen as one of the test users: npm run look -- buyer /pages/personal/personal [out.png]
//     --tap=编辑                        taps a button or text first
//     --fill=请输入会员名=林晓航        fills in a field first, found by its placeholder or label
//     --long                            shows the whole content of the screen, not only its visible part
// The app must be running, on port 8080 or on the port in the environment variable PORT.
import { chromium } from 'playwright-core'
import { findBrowser } from './setup.mjs'

const [options, [as = '', route = '', out = 'screen.png']] = [true, false].map((option) =>
  process.argv.slice(2).filter((arg) => arg.startsWith('--') === option),
)
const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2 })
page.setDefaultTimeout(5_000)
page.setDefaultNavigationTimeout(60_000) // the dev server needs long for the first page
page.on('pageerror', (error) => console.error('Uncaught:', error))
await page.goto(`http://localhost:${process.env.PORT ?? 8080}/?as=${as}${route && `#${route}`}`)
await page.locator('.screen:not(.under) > .page > *').first().waitFor()
await page.waitForTimeout(800)

/** Returns the topmost element that one of the two locators finds. Ignores covered screens. */
const topmost = (one, other) => one.or(other).and(page.locator(':not(.screen.under *)')).last()
const steps = {
  '--tap': (name) =>
    topmost(page.getByRole('button', { name, exact: true }), page.getByText(name, { exact: true })).click(),
  '--fill': (name, text) => topmost(page.getByPlaceholder(name), page.getByLabel(name)).fill(text),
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
