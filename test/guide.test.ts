import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test } from 'vitest'
import { guidePage } from '../sandbox/guide/guide'
import type { World } from '../sandbox/world/world'
import { TABS } from '../src/shell/route_registry'
import { topScreen, usePhone } from './phone'

const phone = usePhone()

// ---- Which screen leads to which, read from the source files ----

/** The search screen. It returns to the screen that opened it, so the paths in its code don't count as links. */
const SEARCH = '/subPages/views/category/search_item'
/** Pairs of screens. The first returns to the second, which opened it. Such a return doesn't count as a link. */
const BACK = [
  '/subPages/views/personal/shipping_address /moduleIC/pages/goods/bargaining',
  '/moduleIC/pages/list/store_pay_success /moduleIC/pages/list/store_deposit_list',
]
/** Files that contain the paths of many screens but don't open them: the app frame and the lists of screens. */
const COMMON = /^src\/(shell\/|.*screens\.ts$)/

const sources = new Map<string, string>()
/** Returns a file's code without comments, and without calls such as `useScreen('/path')`, whose paths aren't links. */
function sourceOf(file: string): string {
  const known = sources.get(file)
  const source =
    known ?? readFileSync(file, 'utf8').replace(/\/\*.*?\*\/|^\s*\/\/.*?$|(useScreen|backTo)\([^)]*\)/gms, '')
  sources.set(file, source)
  return source
}

/** Returns the files that a file imports, statically or on demand. */
const importsOf = (file: string): string[] =>
  [...sourceOf(file).matchAll(/(?:from|import) ?\(?'(\.[^']+)'/g)]
    .flatMap(([, path]) => ['', '.ts'].map((end) => join(dirname(file), path + end)))
    .filter((path) => /\.(ts|vue)$/.test(path) && existsSync(path))

/** The file of every screen, keyed by the screen's path. */
const screens = new Map(
  readdirSync('src').flatMap((feature) => {
    const table = `src/${feature}/screens.ts`
    if (!existsSync(table)) return []
    return readFileSync(table, 'utf8')
      .split(/(?='\/[^']*':)/)
      .slice(1)
      .map((entry) => [
        /'(.*?)'/.exec(entry)![1]!,
        `src/${feature}/${/import\('(.*?)'\)/.exec(entry)?.[1] ?? 'agent.vue'}`,
      ])
  }) as [string, string][],
)

const pathsByFile = new Map<string, string[]>()
/**
 * Returns the screens whose paths a file names: in one piece, or as a folder such as '/moduleIC/pages/list/' with the
 * last part of the path elsewhere in the file.
 */
function pathsIn(file: string): string[] {
  const source = sourceOf(file)
  const texts = [...source.matchAll(/['"`](\/(?:\w+\/)+)(\w*)(\$?)/g)]
  const isNamed = (path: string) => {
    const [, folder, name] = /(.*\/)(.*)/.exec(path)!
    return texts.some(([, start, first, isTemplate]) => {
      if (start !== folder) return false
      if (first) return isTemplate ? name!.startsWith(first) : name === first
      return new RegExp(`['/}]${name}['\`]`).test(source)
    })
  }
  const paths = pathsByFile.get(file) ?? [...screens.keys()].filter(isNamed)
  pathsByFile.set(file, paths)
  return paths
}

/** Returns the screens that a file, or anything that it imports, leads to. */
function pathsFrom(file: string): string[] {
  const files = new Set([file])
  for (const one of files) for (const part of importsOf(one)) if (!COMMON.test(part)) files.add(part)
  return [...files].flatMap(pathsIn)
}

function reachedFrom(starts: string[]): Set<string> {
  const reached = new Set(starts)
  for (const path of reached)
    for (const next of path === SEARCH ? [] : pathsFrom(screens.get(path)!))
      if (!BACK.includes(`${path} ${next}`)) reached.add(next)
  return reached
}

// ---- The links on the sandbox's page with the test users ----

const linksOf = async (world: World) =>
  [...String(await guidePage(world)).matchAll(/href="\/\?as=(\w*)#([^"?]+)([^"]*)"/g)].map(([, as, path, query]) => ({
    as: as!,
    path: path!,
    address: path! + query!.replaceAll('&amp;', '&'),
  }))

test('a screen that no button or message leads to needs a link in sandbox/guide/links.ts; no other screen may have one', async () => {
  const reachable = reachedFrom([...Object.values(TABS), ...pathsFrom('src/shell/launch.ts')])
  const linked = (await linksOf(phone.world())).map(({ path }) => path)
  expect(linked.filter((path) => reachable.has(path) || !screens.has(path))).toEqual([])

  const all = reachedFrom([...reachable, ...linked])
  expect([...screens.keys()].filter((path) => !all.has(path))).toEqual([])
})

/** In the page: returns whether another screen than `before` is on top and has loaded. */
function hasOpened(before: Element | null): boolean {
  const now = document.querySelector('.screen:not(.under, .screen-leave-active)')
  return !!now && now !== before && !!now.querySelector('.page > *') && !now.querySelector('.bones, .busy')
}

test("each link on the sandbox's guide page opens a screen with data", { timeout: 120_000 }, async () => {
  const links = await linksOf(phone.world())
  const people = [...new Set(links.map(({ as }) => as))]
  const empty: string[] = []
  async function visit(): Promise<void> {
    const person = people.pop()
    if (person === undefined) return
    const page = await phone.open(person, '/gallery', { deviceScaleFactor: 1 })
    for (const { as, address } of links) {
      if (as !== person) continue
      const before = await topScreen(page).elementHandle()
      await page.evaluate((to) => (location.hash = to), address)
      await page.waitForFunction(hasOpened, before)
      if (await topScreen(page).locator('.blank').or(page.locator('.van-dialog')).count())
        empty.push(`${as} ${address}`)
    }
    await page.close()
    await visit()
  }
  // Opens only three windows at a time, because more would slow each other down.
  await Promise.all([visit(), visit(), visit()])
  expect(empty).toEqual([])
})
