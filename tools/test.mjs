// `npm test` checks everything. `npm test -- mall` runs only the tests whose file names hold "mall".
import { spawnSync } from 'node:child_process'
import { installPackages } from './setup.mjs'

installPackages()

const some = process.argv.slice(2)
const step = (name, ...args) => spawnSync(`node_modules/.bin/${name}`, args, { stdio: 'inherit' }).status === 0
const sound = some.length > 0 || [step('vue-tsc', '--noEmit'), step('eslint', '.', '--max-warnings=0')].every(Boolean)
if (!sound) console.error('\nThe type check or the lint has found something; see above.')
process.exit(step('vitest', 'run', ...some) && sound ? 0 : 1)
