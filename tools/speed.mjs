// Measures the app's speed on a processor as slow as a phone's, and prints the results with their limits. This is no
// test, because the results depend on the machine, which should be idle. `npm run speed -- start` measures only the
// start; the other parts are `screens`, `scrolling` and `bidding`.
import { installPackages } from './setup.mjs'

installPackages()
const { end } = await import('./speed/phone.mjs')
const { measureStart } = await import('./speed/start.mjs')
const { measureScreens } = await import('./speed/screens.mjs')
const { measureScrolling } = await import('./speed/scroll.mjs')
const { measureBidding } = await import('./speed/bidding.mjs')

const all = { start: measureStart, screens: measureScreens, scrolling: measureScrolling, bidding: measureBidding }
const only = process.argv[2]
for (const [name, measure] of Object.entries(all)) if (!only || only === name) await measure()
await end()
