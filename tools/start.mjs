// Starts the sandbox, which also serves the app. With `--dev`, changes to the sources appear in the browser at once.
import { installPackages } from './setup.mjs'

installPackages()
if (!process.argv.includes('--dev')) await (await import('./build.mjs')).buildOnce()
// Runs the sandbox in this process: a child process could continue after this one has been ended.
const { register } = await import('tsx/esm/api')
register()
await import('../sandbox/main.ts')
