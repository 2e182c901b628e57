// Installs what the npm commands need: the packages in `package-lock.json`, and a browser for tests.
import { execFileSync, spawnSync } from 'node:child_process'
import { statSync } from 'node:fs'

const changedAt = (path) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0

/** Runs a command and shows its output. If the command fails, this process ends with the same exit code. */
export function run(command, ...args) {
  const { status } = spawnSync(command, args, { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}

export function installPackages() {
  if (changedAt('node_modules/.package-lock.json') >= changedAt('package-lock.json')) return
  console.log('Installing packages …')
  run('npm', 'ci', '--no-audit', '--no-fund', '--loglevel=error')
}

/** Returns the path of an installed program, or undefined. */
const findProgram = (name) => {
  const { status, stdout } = spawnSync('sh', ['-c', `command -v ${name}`], { encoding: 'utf8' })
  return status === 0 ? stdout.trim() : undefined
}

/**
 * Returns the path of a Chromium browser for tests and screenshots: the one in the environment variable CHROMIUM, or an
 * installed one. If there is none, installs one.
 */
export function findBrowser() {
  // The headless shell comes first, because it starts much faster than a full browser.
  const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
  const installed = () => process.env.CHROMIUM || names.map(findProgram).find(Boolean)
  if (installed()) return installed()

  console.log('Installing a browser for the tests …')
  const sudo = process.getuid?.() === 0 ? [] : ['sudo']
  const apt = (...args) => {
    const [command, ...rest] = [...sudo, 'apt-get', '-qq', ...args]
    return spawnSync(command, rest, { stdio: 'inherit' }).status === 0
  }
  if (findProgram('apt-get') && apt('update') && apt('install', '-y', 'chromium-headless-shell', 'fonts-noto-cjk'))
    return installed()
  run('npx', 'playwright-core', 'install', 'chromium')
  const script = "import('playwright-core').then(({ chromium }) => console.log(chromium.executablePath()))"
  return execFileSync(process.execPath, ['-e', script], { encoding: 'utf8' }).trim()
}
