import { readFile } from 'node:fs/promises'
import type { Hono } from 'hono'

/**
 * The file host. The picture asked for as `/app/appImg/logoNew.png` lies in `pictures/app/appImg/logoNew.svg`: drawn as
 * a vector picture, whatever the ending says.
 */
export function fileHost(app: Hono): void {
  app.get('/*', async (c, next) => {
    const path = decodeURIComponent(c.req.path).replace(/\/{2,}/g, '/')
    if (!/^[\w/-]+\.(png|jpe?g|gif|svg)$/.test(path)) return next()
    const file = new URL(`./pictures${path.replace(/\.\w+$/, '.svg')}`, import.meta.url)
    const drawn = await readFile(file, 'utf8').catch(() => undefined)
    return drawn ? c.body(drawn, 200, { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=3600' }) : next()
  })
}
