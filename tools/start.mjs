// Serves the app with its sandbox. `--dev` serves the sources, which change on the screen as they are written.
import { installPackages, run } from './setup.mjs'

installPackages()
const dev = process.argv.includes('--dev')
if (!dev) await (await import('./build.mjs')).buildOnce()
run('node_modules/.bin/tsx', 'sandbox/main.ts', ...(dev ? ['--dev'] : []))
