// Serves the app with its sandbox. `--dev` serves the sources, which change on the screen as they are written.
import { installPackages } from './setup.mjs'

installPackages()
if (!process.argv.includes('--dev')) await (await import('./build.mjs')).buildOnce()
// In this process, so that nothing is left behind when it is ended.
const { register } = await import('tsx/esm/api')
register()
await import('../sandbox/main.ts')
