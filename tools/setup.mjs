// What every command needs before it can run: the packages that the lock file names, and for tests a browser.
import { execFileSync, spawnSync } from 'node:child_process'
import { statSync } from 'node:fs'

const time = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0

export function run(command, ...args) {
  const { status } = spawnSync(command, args, { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}

export function installPackages() {
  if (time('node_modules/.package-lock.json') >= time('package-lock.json')) return
  console.log('Installing packages …')
  run('npm', 'ci', '--no-audit', '--no-fund', '--loglevel=error')
}

const found = (name) => {
  const { status, stdout } = spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' })
  return status === 0 ? stdout.trim() : undefined
}

/** The browser for tests and pictures: the one named in CHROMIUM, one that is there, or one installed now. */
export function findBrowser() {
  // The first has no window to draw and starts in a fraction of the time.
  const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
  const there = () => process.env.CHROMIUM || names.map(found).find(Boolean)
  if (there()) return there()

  console.log('Installing a browser for the tests …')
  const root = process.getuid?.() === 0 ? [] : ['sudo']
  const apt = (...args) => {
    const [command, ...rest] = [...root, 'apt-get', '-qq', ...args]
    return spawnSync(command, rest, { stdio: 'inherit' }).status === 0
  }
  if (found('apt-get') && apt('update') && apt('install', '-y', 'chromium-headless-shell', 'fonts-noto-cjk'))
    return there()
  run('npx', 'playwright-core', 'install', 'chromium')
  const script = "import('playwright-core').then(({ chromium }) => console.log(chromium.executablePath()))"
  return execFileSync(process.execPath, ['-e', script], { encoding: 'utf8' }).trim()
}
