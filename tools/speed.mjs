// Measures how fast the app is on a phone-like processor, beside what it should be. Not a test: the figures depend on the
// machine, which should do nothing else meanwhile. `npm run speed -- start` measures one of start, screens, scrolling, bidding.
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
