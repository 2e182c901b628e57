// Builds the app and lays it into a phone shell, which is made when it isn't there yet: npm run phone -- android
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { build } from './build.mjs'
import { lay } from './phone_shell.mjs'
import { installPackages, run } from './setup.mjs'

const shell = process.argv[2]
if (shell !== 'android' && shell !== 'ios') {
  console.error('Name the platform: npm run phone -- android, or npm run phone -- ios')
  process.exit(1)
}
installPackages()
await build('dist')
lay(shell, draw)

if (!process.env.VITE_WEB_HOST)
  console.warn('\nVITE_WEB_HOST is not set. Without it, the app on the phone has no server.')

/** Gives the shell its icon and splash from the mark, whose own ground goes on to the icon's edge. */
function draw() {
  const assets = mkdtempSync('node_modules/.assets-')
  const mark = readFileSync('public/kalvo.svg', 'utf8')
  writeFileSync(`${assets}/logo.svg`, mark.replace('<svg ', '<svg width="1024" height="1024" '))
  const colours = { iconBackgroundColor: '#1d2129', splashBackgroundColor: '#ffffff' } // by night as by day
  const options = Object.entries(colours).flatMap(([name, colour]) => [
    `--${name}=${colour}`,
    `--${name}Dark=${colour}`,
  ])
  run('npx', '--yes', '@capacitor/assets@4.0.0', 'generate', `--${shell}`, `--assetPath=${assets}`, ...options)
  rmSync(assets, { recursive: true })
}
