// Takes a picture of a screen: npm run look -- buyer /pages/personal/personal [out.png] [--long]
// The app must be running; PORT names where.
import { chromium } from 'playwright-core'
import { findBrowser } from './setup.mjs'

const [as = '', route = '', out = 'screen.png'] = process.argv.slice(2).filter((arg) => !arg.startsWith('--'))
const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage({ viewport: { width: 375, height: 812 }, deviceScaleFactor: 2 })
page.on('pageerror', (error) => console.error('Uncaught:', error))
await page.goto(`http://localhost:${process.env.PORT ?? 8080}/?as=${as}${route && `#${route}`}`)
await page.locator('.screen:not(.under) > .page > *').first().waitFor()
await page.waitForTimeout(800)
if (process.argv.includes('--long')) {
  const height = await page.evaluate(() =>
    Math.max(...[...document.querySelectorAll('.page')].map((e) => e.scrollHeight)),
  )
  await page.setViewportSize({ width: 375, height: Math.max(812, height) })
  await page.waitForTimeout(200)
}
await page.screenshot({ path: out })
await browser.close()
