import { readFile } from 'node:fs/promises'
import type { Hono } from 'hono'
import { splitPartNumber, stripMarkup } from './drawings'

/**
 * Adds the route for static pictures. All of them are SVG drawings, whatever extension the app requests:
 * `/app/appImg/logoNew.png` is the file `pictures/app/appImg/logoNew.svg`.
 */
export function fileHostRoutes(app: Hono): void {
  app.get('/*', async (c, next) => {
    const path = decodeURIComponent(c.req.path).replace(/\/{2,}/g, '/')
    if (!/^[\w/-]+\.(png|jpe?g|gif|svg)$/.test(path)) return next()
    const file = new URL(`./pictures${path.replace(/\.\w+$/, '.svg')}`, import.meta.url)
    const drawn = await readFile(file, 'utf8').catch(() => undefined)
    return drawn
      ? c.body(labelled(drawn, c.req.query()), 200, {
          'content-type': 'image/svg+xml',
          'cache-control': 'max-age=3600',
        })
      : next()
  })
}

/** Replaces the part number, quantity and batch in a drawing of goods with those from the query of the request. */
function labelled(drawn: string, { code, quantity, batch }: Record<string, string>): string {
  if (!code) return drawn
  const [family, rest] = splitPartNumber(code)
  const size = Math.min(9.5, 140 / code.length)
  return drawn
    .replace(
      'font-size="9.5" font-weight="700" fill="#1d2129">STM32F103C8T6',
      `font-size="${size}" font-weight="700" fill="#1d2129">${stripMarkup(code)}`,
    )
    .replace('QTY 1500', `QTY ${Number(quantity)}`)
    .replace('D/C 2431', `D/C ${Number(batch)}`)
    .replace('>STM32F103<', `>${stripMarkup(family)}<`)
    .replace('>C8T6<', `>${stripMarkup(rest)}<`)
    .replace('CHN 338', `CHN ${Number(batch) % 1_000}`)
}
