import { readFile } from 'node:fs/promises'
import type { Context } from 'hono'
import type { ViteDevServer } from 'vite'
import { refuseWith, type World } from './world/world'

/**
 * Serves the app's HTML page. `?as=buyer` opens the app signed in as that test user, `?as=` signed out: a script in the page
 * writes the session to `localStorage` before the app starts.
 */
export async function serveAppPage(c: Context, world: World, dist: string, vite?: ViteDevServer): Promise<Response> {
  let html = await readFile(vite ? 'index.html' : `${dist}/index.html`, 'utf8')
  if (vite) html = await vite.transformIndexHtml(c.req.path, html)
  c.header('Cache-Control', 'no-cache')

  const as = c.req.query('as')
  if (as === undefined) return c.html(html)
  const person = world.people.find((user) => user.as === as)
  if (as && !person) return refuseWith(c, `没有叫“${as}”的人，见 /sandbox/people`)

  const { session, userkey } = person ? world.signIn(person) : { session: '', userkey: '' }
  const values = {
    Cookie: session && `zolmek_zolmek=${session}`,
    userkey,
    userId: person ? String(person.user.id) : '',
  }
  const keyPrefix = JSON.stringify(`${as}/`)
  const script = `for (const [key, value] of Object.entries(${JSON.stringify(values)})) localStorage.setItem(${keyPrefix} + key, value)`
  return c.html(html.replace('<head>', `<head><script>${script.replaceAll('<', '\\u003c')}</script>`))
}
