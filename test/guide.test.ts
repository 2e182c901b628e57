import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { guidePage } from '../sandbox/guide/guide'
import type { World } from '../sandbox/world/world'
import { TABS } from '../src/shell/route_registry'
import { topScreen, usePhone } from './phone'

const phone = usePhone()

// ---- Where the sources lead ----

const SEARCH = '/subPages/views/category/search_item'
/** Back to who had asked for a text, for an address or for money. */
const BACK = [
  '/subPages/views/personal/shipping_address /moduleIC/pages/goods/bargaining',
  '/moduleIC/pages/list/store_pay_success /moduleIC/pages/list/store_deposit_list',
]
/** The frame of all screens, whose bars lead where a screen tells them, and the table of all screens. */
const COMMON = /^src\/(shell\/|.*screens\.ts$)/

const sources = new Map<string, string>()
/** Without comments, and without what names the screen itself or the one below it. */
function sourceOf(file: string): string {
  const known = sources.get(file)
  const source =
    known ?? readFileSync(file, 'utf8').replace(/\/\*.*?\*\/|^\s*\/\/.*?$|(useScreen|backTo)\([^)]*\)/gms, '')
  sources.set(file, source)
  return source
}

/** What a file imports, at once or later. */
const importsOf = (file: string): string[] =>
  [...sourceOf(file).matchAll(/(?:from|import) ?\(?'(\.[^']+)'/g)]
    .flatMap(([, path]) => ['', '.ts'].map((end) => join(dirname(file), path + end)))
    .filter((path) => /\.(ts|vue)$/.test(path) && existsSync(path))

/** Every screen and its file. */
const screens = new Map(
  readdirSync('src').flatMap((room) => {
    const table = `src/${room}/screens.ts`
    if (!existsSync(table)) return []
    return readFileSync(table, 'utf8')
      .split(/(?='\/[^']*':)/)
      .slice(1)
      .map((entry) => [
        /'(.*?)'/.exec(entry)![1]!,
        `src/${room}/${/import\('(.*?)'\)/.exec(entry)?.[1] ?? 'agent.vue'}`,
      ])
  }) as [string, string][],
)

/** The paths that stand in a file: in one piece, or begun there, with their last word beside it. */
const named = new Map<string, string[]>()
function namedIn(file: string): string[] {
  const source = sourceOf(file)
  const begun = [...source.matchAll(/['"`](\/(?:\w+\/)+)(\w*)(\$?)/g)]
  const stands = (path: string) => {
    const [, folder, name] = /(.*\/)(.*)/.exec(path)!
    return begun.some(([, start, first, goes]) => {
      if (start !== folder) return false
      if (first) return goes ? name!.startsWith(first) : name === first
      return new RegExp(`['/}]${name}['\`]`).test(source)
    })
  }
  const paths = named.get(file) ?? [...screens.keys()].filter(stands)
  named.set(file, paths)
  return paths
}

/** What the controls of a file, and of all that it is made of, lead to. */
function waysFrom(file: string): string[] {
  const files = new Set([file])
  for (const one of files) for (const part of importsOf(one)) if (!COMMON.test(part)) files.add(part)
  return [...files].flatMap(namedIn)
}

function reachedFrom(starts: string[]): Set<string> {
  const reached = new Set(starts)
  for (const path of reached)
    for (const way of path === SEARCH ? [] : waysFrom(screens.get(path)!))
      if (!BACK.includes(`${path} ${way}`)) reached.add(way)
  return reached
}

// ---- The page ----

const linksOf = async (world: World) =>
  [...String(await guidePage(world)).matchAll(/href="\/\?as=(\w*)#([^"?]+)([^"]*)"/g)].map(([, as, path, query]) => ({
    as: as!,
    path: path!,
    address: path! + query!.replaceAll('&amp;', '&'),
  }))

test('a screen that no control and no message leads to has its link, and no other has one', async () => {
  const led = reachedFrom([...Object.values(TABS), ...waysFrom('src/shell/launch.ts')])
  const linked = (await linksOf(phone.world())).map(({ path }) => path)
  expect(linked.filter((path) => led.has(path) || !screens.has(path))).toEqual([])

  const all = reachedFrom([...led, ...linked])
  expect([...screens.keys()].filter((path) => !all.has(path))).toEqual([])
})

/** In the page: whether another screen is on top than before, and has loaded. */
function stands(before: Element | null): boolean {
  const now = document.querySelector('.screen:not(.under, .screen-leave-active)')
  return !!now && now !== before && !!now.querySelector('.page > *') && !now.querySelector('.bones, .busy')
}

test('each link opens a screen that has something to say to its person', { timeout: 120_000 }, async () => {
  const links = await linksOf(phone.world())
  const people = [...new Set(links.map(({ as }) => as))]
  const silent: string[] = []
  async function visit(): Promise<void> {
    const person = people.pop()
    if (person === undefined) return
    const page = await phone.open(person, '/gallery', { deviceScaleFactor: 1 })
    for (const { as, address } of links) {
      if (as !== person) continue
      const before = await topScreen(page).elementHandle()
      await page.evaluate((to) => (location.hash = to), address)
      await page.waitForFunction(stands, before)
      if (await topScreen(page).locator('.blank').or(page.locator('.van-dialog')).count())
        silent.push(`${as} ${address}`)
    }
    await page.close()
    await visit()
  }
  // All of them at once would keep each other waiting.
  await Promise.all([visit(), visit(), visit()])
  expect(silent).toEqual([])
})
