// `npm test` checks everything. `npm test -- mall` runs only the tests whose file names hold "mall".
import { spawn } from 'node:child_process'
import { installPackages } from './setup.mjs'

installPackages()

const some = process.argv.slice(2)
const run = (name, args, stdio) =>
  new Promise((done) => {
    let said = ''
    const child = spawn(`node_modules/.bin/${name}`, args, { stdio })
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', (text) => (said += text))
    child.on('close', (status) => done({ said, sound: status === 0 }))
  })
// What the checks find is held back until the tests have ended: both at once could not be read.
const check = (name, ...args) => (some.length ? [] : [run(name, args, 'pipe')])
const checks = [...check('vue-tsc', '--noEmit'), ...check('eslint', '.', '--max-warnings=0')]
const tests = await run('vitest', ['run', ...some], 'inherit')
const faults = (await Promise.all(checks)).filter(({ sound }) => !sound)
for (const { said } of faults) console.error(`\n${said}`)
if (faults.length) console.error('The type check or the linter found errors, see above.')
process.exit(tests.sound && !faults.length ? 0 : 1)
