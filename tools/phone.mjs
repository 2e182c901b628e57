// Builds the app and lays it into a phone shell, which is made when it isn't there yet: npm run phone -- android
import { existsSync } from 'node:fs'
import { build } from './build.mjs'
import { installPackages, run } from './setup.mjs'

const shell = process.argv[2]
if (shell !== 'android' && shell !== 'ios') {
  console.error('Which phone? npm run phone -- android, or ios')
  process.exit(1)
}
installPackages()
await build('dist')
run('npx', 'cap', existsSync(shell) ? 'sync' : 'add', shell)
