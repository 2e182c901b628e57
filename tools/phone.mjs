// Builds the app and copies it into the Android or iOS project, which is created if it doesn't exist:
//     npm run phone -- android
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { build } from './build.mjs'
import { lay } from './phone_shell.mjs'
import { installPackages, run } from './setup.mjs'

const platform = process.argv[2]
if (platform !== 'android' && platform !== 'ios') {
  console.error('Name the platform: npm run phone -- android, or npm run phone -- ios')
  process.exit(1)
}
installPackages()
await build('dist')
lay(platform, createIcons)

if (!process.env.VITE_WEB_HOST)
  console.warn('\nVITE_WEB_HOST is not set. Without it, the app on the phone has no server.')

/**
 * Creates the app's icons and splash screens from the logo. The icon's background has the colour of the logo's own
 * background, so that it continues to the icon's edge.
 */
function createIcons() {
  const assets = mkdtempSync('node_modules/.assets-')
  const logo = readFileSync('public/kalvo.svg', 'utf8')
  writeFileSync(`${assets}/logo.svg`, logo.replace('<svg ', '<svg width="1024" height="1024" '))
  const colours = { iconBackgroundColor: '#1d2129', splashBackgroundColor: '#ffffff' } // the same in dark mode
  const options = Object.entries(colours).flatMap(([name, colour]) => [
    `--${name}=${colour}`,
    `--${name}Dark=${colour}`,
  ])
  run('npx', '--yes', '@capacitor/assets@4.0.0', 'generate', `--${platform}`, `--assetPath=${assets}`, ...options)
  rmSync(assets, { recursive: true })
}
