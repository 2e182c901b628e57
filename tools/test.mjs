// `npm test` runs the type check, the linter and all tests. `npm test -- mall` runs only the test files whose names
// contain "mall", without the other checks.
import { spawn } from 'node:child_process'
import { installPackages } from './setup.mjs'

installPackages()

const filters = process.argv.slice(2)
/** Runs a program. Resolves to its output (empty if `stdio` is 'inherit') and whether it succeeded. */
const run = (name, args, stdio) =>
  new Promise((done) => {
    let output = ''
    const child = spawn(`node_modules/.bin/${name}`, args, { stdio })
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', (text) => (output += text))
    child.on('close', (status) => done({ output, succeeded: status === 0 }))
  })
// The type check and the linter run at the same time as the tests. Their output is printed after that of the tests.
const check = (name, ...args) => (filters.length ? [] : [run(name, args, 'pipe')])
const checks = [...check('vue-tsc', '--noEmit'), ...check('eslint', '.', '--max-warnings=0')]
const tests = await run('vitest', ['run', ...filters], 'inherit')
const failedChecks = (await Promise.all(checks)).filter(({ succeeded }) => !succeeded)
for (const { output } of failedChecks) console.error(`\n${output}`)
if (failedChecks.length) console.error('The type check or the linter found errors, see above.')
process.exit(tests.succeeded && !failedChecks.length ? 0 : 1)
